import type { CoreFileSystem, DirectoryEntry } from '@core/native/file-system';
import { nameEncoding } from './page-encoding';
import { addPageScript } from './page-script';

/** What scripts don't read while they stand still. */
const MEDIA = /\.(gif|jpe?g|png|webp|ico|mp[34]|m4[av]|og[agv]|wav|webm|mov|woff2?|[ot]tf|eot|pdf|swf|zip)$/i;

export interface FileQuestion {
    /** As it stands in the address. */
    path: string;
    /** Whether the file is to be shown, and not only read. */
    isPage: boolean;
}

/** The files that a frame's pages can use. */
export class FrameFiles {
    constructor(
        private readonly files: CoreFileSystem,
        private readonly url: string,
        private readonly folder?: string,
    ) {}

    private get root(): string {
        return this.folder ?? this.url.slice(0, this.url.lastIndexOf('/'));
    }

    /** The first page. */
    get path(): string {
        return this.url.slice(this.root.length + 1);
    }

    async read({ path, isPage }: FileQuestion): Promise<Blob | undefined> {
        if (path.startsWith('/')) {
            return readLibrary(path);
        }

        const url = `${this.root}/${path}`;
        if (!this.folder && url !== this.url) {
            return undefined;
        }

        try {
            const entry = await this.files.resolveLocalFilesystemUrl(url);
            const file = entry.isFile ? await entry.file() : undefined;

            return file && (await nameEncoding(isPage ? await addPageScript(file) : file));
        } catch {
            return undefined;
        }
    }

    /** All that scripts may read while they stand still, by its path. */
    async findTexts(): Promise<Map<string, File>> {
        const files = new Map<string, File>();
        const search = async (folder: DirectoryEntry, path: string): Promise<void> => {
            // One after the other takes several times as long.
            await Promise.all(
                (await folder.readEntries()).map(async entry => {
                    if (entry.isDirectory) {
                        await search(entry, `${path}${entry.name}/`);
                    } else if (!MEDIA.test(entry.name)) {
                        files.set(path + entry.name, await entry.file());
                    }
                }),
            );
        };

        if (this.folder) {
            await search(await this.files.resolveDirectoryUrl(this.folder), '').catch(() => undefined);
        }

        return files;
    }
}

/** What pages have asked for already. It doesn't change while the app runs. */
const libraryFiles = new Map<string, Blob>();

/** What the app ships for pages, such as "/lib/pdfjs/build/pdf.min.mjs". */
async function readLibrary(path: string): Promise<Blob | undefined> {
    const libraries = `${location.origin}/assets/lib/`;
    const url = new URL(`/assets${path}`, location.origin).href;
    const known = libraryFiles.get(url);
    if (known || !url.startsWith(libraries)) {
        return known;
    }

    const answer = await fetch(url).catch(() => undefined);
    const file = answer?.ok ? await answer.blob() : undefined;
    if (file) {
        libraryFiles.set(url, file);
    }

    return file;
}

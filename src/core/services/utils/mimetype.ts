import { Injectable } from '@angular/core';
import type { FileEntry } from '@core/native/file-system';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { CoreUrl } from '@core/singletons/url';
import { valueIsFileEntry } from '@core/utils/values';
import tables from '../../../../generated/mimetypes.json';
import { convertFileSrc } from '../file/web-address';
import { getFileUrl } from '../file/remote-file';
import type { RemoteFileInfo } from '../file-helper';
import { describeMimetype } from './mimetype/descriptions';
import { CoreTextUtils } from './text';
import { withFileInPath } from './url/file-scripts';

interface ExtensionInfo {
    type?: string;
    /** Where it doesn't follow from the type. */
    icon?: string;
    groups?: string[];
    /** Names the text that describes files of this kind. */
    string?: string;
}

export interface MimetypeGroupInfo {
    mimetypes: string[];
    extensions: string[];
}

/** A file of the site or of the device, and what is found out about it. */
export type EmbeddableFile = (FileEntry | RemoteFileInfo) & { mimetype?: string; embedType?: string };

const EXTENSION_REGEX = /^[\w-]+$/;

/** Types that have an icon of their own. */
const TYPE_ICONS = ['video', 'text', 'image', 'document', 'audio'];

/** Types that a site sends to make browsers save a file. They tell nothing about it. */
const FORCED_DOWNLOAD = ['application/x-forcedownload', 'application/forcedownload'];

/** Knows the types of files: their extensions, icons, names and groups. */
@Injectable({ providedIn: 'root' })
export class CoreMimetypeUtilsProvider {
    private readonly logger = CoreLogger.getInstance('CoreMimetypeUtilsProvider');
    private readonly extToMime: Record<string, ExtensionInfo | undefined> = JSON.parse(tables.extensions);
    /** The main extension of a type is the first one. */
    private readonly mimeToExt = getExtensionsOfTypes(this.extToMime);
    private readonly groups = new Map<string, MimetypeGroupInfo>();

    // Extensions and types.

    /** Removes what addresses and stored files add to an extension: the dot, parameters, the anchor and the digest. */
    cleanExtension<T extends string | undefined>(extension: T): T;
    cleanExtension(extension?: string): string | undefined {
        return extension
            ?.replace(/[?#].*$/s, '')
            .replace(/_.{32}$/s, '')
            .replace(/^\./, '');
    }

    getMimeType(extension?: string): string | undefined {
        return this.getExtensionInfo(extension)?.type;
    }

    getExtensions(mimetype: string): string[] {
        return this.mimeToExt[removeParameters(mimetype)] ?? [];
    }

    /** The extension of the file's address, if one of this type, or else the type's main one. */
    getExtension(mimetype?: string, url?: string): string | undefined {
        const type = removeParameters(mimetype ?? '');

        if (FORCED_DOWNLOAD.includes(type)) {
            return url ? this.guessExtensionFromUrl(url) : undefined;
        }

        const extensions = this.getExtensions(type);
        const fromUrl = extensions.length > 1 && url ? this.guessExtensionFromUrl(url) : undefined;

        return fromUrl && extensions.includes(fromUrl) ? fromUrl : extensions[0];
    }

    /** The extension of a name or path in lower case, if it is a known one. */
    getFileExtension(filename: string): string | undefined {
        const dot = filename.lastIndexOf('.');
        if (dot < 0) {
            return;
        }

        const extension = this.cleanExtension(filename.slice(dot + 1).toLowerCase());
        if (this.getMimeType(extension)) {
            return extension;
        }

        this.logger.warn(`Get file extension: Not valid extension ${extension}`);

        return undefined;
    }

    guessExtensionFromUrl(fileUrl: string): string | undefined {
        const pieces = CoreUrl.removeUrlAnchor(withFileInPath(fileUrl)).split('.');
        const extension = pieces.length > 1 ? pieces.at(-1)!.toLowerCase().split('?')[0] : '';

        if (!EXTENSION_REGEX.test(extension)) {
            return;
        }
        if (this.getMimeType(extension)) {
            return extension;
        }

        this.logger.warn(`Guess file extension: Not valid extension ${extension}`);

        return undefined;
    }

    /** Leaves an unknown extension in its place. */
    removeExtension(path: string): string {
        const dot = path.lastIndexOf('.');

        return dot >= 0 && this.getMimeType(path.slice(dot + 1)) ? path.slice(0, dot) : path;
    }

    /** The kind of files that a type belongs to, such as "spreadsheet". */
    getMimetypeType(mimetype: string): string | undefined {
        return this.getExtensions(mimetype)
            .map(extension => this.extToMime[extension]?.string)
            .find(Boolean);
    }

    // Icons.

    getExtensionIconName(extension: string): string | undefined {
        const info = this.extToMime[extension];
        const type = info?.type?.split('/')[0] ?? '';

        return info?.icon || (TYPE_ICONS.includes(type) ? type : undefined);
    }

    getFileIconForType(type: string): string {
        return `assets/img/files/${type}.svg`;
    }

    getFileIcon(filename: string): string {
        const extension = this.getFileExtension(filename);

        return this.getFileIconForType((extension && this.getExtensionIconName(extension)) || 'unknown');
    }

    getMimetypeIcon(mimetype: string): string {
        const names = this.getExtensions(mimetype).map(extension => this.getExtensionIconName(extension));

        return this.getFileIconForType(names.find(Boolean) ?? 'unknown');
    }

    getFolderIcon(): string {
        return this.getFileIconForType('folder');
    }

    // Groups, such as "image" or "web_image".

    fillGroupMimeInfo(group: string): void {
        const members = Object.entries(this.extToMime).filter(([, info]) => info?.type && info.groups?.includes(group));

        this.groups.set(group, {
            mimetypes: [...new Set(members.map(([, info]) => info!.type!))],
            extensions: members.map(([extension]) => extension),
        });
    }

    getGroupMimeInfo(group: string): MimetypeGroupInfo;
    getGroupMimeInfo(group: string, field: keyof MimetypeGroupInfo): string[];
    getGroupMimeInfo(group: string, field?: keyof MimetypeGroupInfo): MimetypeGroupInfo | string[] {
        if (!this.groups.has(group)) {
            this.fillGroupMimeInfo(group);
        }

        const info = this.groups.get(group)!;

        return field ? info[field] : info;
    }

    /** Whether the extension belongs to at least one of the groups. */
    isExtensionInGroup(extension: string | undefined, groups: readonly string[]): boolean {
        return !!this.getExtensionInfo(extension)?.groups?.some(group => groups.includes(group));
    }

    getTranslatedGroupName(group: string): string {
        const key = `assets.mimetypes.group_${group}`;
        const name = Translate.instant(key);

        return name === key ? group : name;
    }

    // Texts and HTML for the user.

    /** Describes the type of a file, or a type, in the user's language. */
    getMimetypeDescription(
        file: FileEntry | { filename?: string; mimetype?: string } | string,
        capitalise?: boolean,
    ): string {
        const { filename = '', mimetype = '' } =
            typeof file === 'string' ? { mimetype: file } : valueIsFileEntry(file) ? { filename: file.name } : file;

        const ownExtension = filename ? this.getFileExtension(filename) : undefined;
        const type = mimetype || this.getMimeType(ownExtension);
        if (!type) {
            return '';
        }

        const description = describeMimetype(type, this.getMimetypeType(type), ownExtension ?? this.getExtension(type));

        return capitalise ? CoreTextUtils.ucFirst(description) : description;
    }

    /** Whether a screen can show such files itself. */
    canBeEmbedded(extension?: string): boolean {
        return !!extension && this.getExtensionType(extension) !== undefined;
    }

    /** How a screen shows such files: as "image", "audio" or "video". */
    getExtensionType(extension: string): string | undefined {
        return ['image', 'audio', 'video'].find(type => this.isExtensionInGroup(extension, [`web_${type}`]));
    }

    /**
     * The HTML that shows a picture, or plays a sound or a video. Other files have none.
     *
     * @param file Its type is noted in the record itself.
     * @param path Where the file is, if not at its own address.
     * @param description What a picture shows, for those who don't see it.
     */
    getEmbeddedHtml(file: EmbeddableFile, path?: string, description?: string): string {
        const entry = valueIsFileEntry(file) ? file : undefined;
        const filename = entry?.name ?? (file as RemoteFileInfo).filename ?? '';
        const ownType = entry ? undefined : file.mimetype;
        const extension = ownType ? this.getExtension(ownType) : this.getFileExtension(filename);
        const mimetype = ownType || this.getMimeType(extension) || '';
        file.mimetype = mimetype;

        if (!extension || !this.canBeEmbedded(extension)) {
            return '';
        }

        const type = (file.embedType = this.getExtensionType(extension));
        const url = path ?? entry?.toURL() ?? getFileUrl(file as RemoteFileInfo);
        const src = CoreTextUtils.escapeHTML(convertFileSrc(url));

        if (type === 'image') {
            const alt = description === undefined ? '' : ` alt="${CoreTextUtils.escapeHTML(description)}"`;

            return `<img src="${src}"${alt}>`;
        }

        const title = CoreTextUtils.escapeHTML(filename);

        return (
            `<${type} controls title="${title}" src="${src}" controlsList="nodownload">` +
            `<source src="${src}" type="${CoreTextUtils.escapeHTML(mimetype)}"></${type}>`
        );
    }

    /** Whether such files can start to play before they are here whole. */
    isStreamedMimetype(mimetype?: string): boolean {
        return /^(audio|video)\//.test(mimetype ?? '');
    }

    private getExtensionInfo(extension?: string): ExtensionInfo | undefined {
        return extension ? this.extToMime[this.cleanExtension(extension).toLowerCase()] : undefined;
    }
}

/** Turns the table of extensions round. Where the order counts, or an extension has several types, the other table holds. */
function getExtensionsOfTypes(table: Record<string, ExtensionInfo | undefined>): Record<string, string[] | undefined> {
    const extensions: Record<string, string[]> = {};
    for (const extension of Object.keys(table).sort()) {
        (extensions[table[extension]?.type ?? ''] ??= []).push(extension);
    }

    return { ...extensions, ...JSON.parse(tables.otherTypes) };
}

/** Drops what follows a type, such as its codecs. */
function removeParameters(mimetype: string): string {
    return mimetype.split(';')[0].trim();
}

export const CoreMimetypeUtils = makeSingleton(CoreMimetypeUtilsProvider);

/*
 * Turns the folder of an unpacked package into data that can be saved. The two JSON files of the
 * content and the folders of the libraries are read side by side, and each library is rebuilt with
 * its name, versions, paths and dependency lists normalised. Only then are the dependencies
 * compared with the libraries of the package and with those stored for the site. Nothing is
 * written here, and one unreadable library.json or one refused value rejects the whole call.
 */
import { CoreError } from '@core/classes/errors/error';
import { CoreFile, FileReadFormat } from '@core/services/file';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { isSafeRelativePath } from '@core/utils/safe-path';
import { type CoreH5PFramework, DEPENDENCY_LISTS, INCOMPLETE } from './framework';
import { libraryFromString, libraryToString } from './library-names';
import type { H5PDependencyLists, H5PLibraryReference, H5PPackageData, H5PPackageLibrary } from './types';

/** Reads an unpacked package. Whatever names a place outside of it is refused as a whole. */
export class CoreH5PValidator {
    constructor(private readonly framework: CoreH5PFramework) {}

    async processH5PFiles(packagePath: string, siteId: string): Promise<H5PPackageData> {
        const [mainJsonData, contentJsonData, libraries] = await Promise.all([
            readJson<H5PPackageData['mainJsonData']>(`${packagePath}/h5p.json`),
            readJson<H5PPackageData['contentJsonData']>(`${packagePath}/content/content.json`),
            this.getPackageLibraries(packagePath),
        ]);

        // Needs the complete list, since a library may depend on one whose folder is read after
        // its own.
        await this.checkDependencies(libraries, siteId);

        return { mainJsonData, contentJsonData, libraries };
    }

    private async getPackageLibraries(packagePath: string): Promise<H5PPackageLibrary[]> {
        const entries = await CoreFile.getDirectoryContents(packagePath);

        // Folders that begin with a dot or an underscore are passed over, so they need no
        // library.json.
        return Promise.all(
            entries
                .filter(({ isDirectory, name }) => isDirectory && name !== 'content' && !/^[._]/.test(name))
                .map(({ name }) => readLibrary(`${packagePath}/${name}`)),
        );
    }

    /** Sites leave out of a package what only their editor needs. */
    private async checkDependencies(libraries: H5PPackageLibrary[], siteId: string): Promise<void> {
        const known = new Set(libraries.map(libraryToString));

        for (const library of libraries) {
            for (const dependency of getNeeded(library)) {
                const name = libraryToString(dependency);
                if (known.has(name)) {
                    continue;
                }
                const stored = await this.framework.getLibraryByData(dependency, siteId);
                // Being on record is not enough: a library whose replacement was interrupted may
                // still carry the incomplete mark.
                if (!stored || stored.patchversion === INCOMPLETE) {
                    throw new CoreError(
                        Translate.instant('core.h5p.missingdependency', {
                            $a: { lib: libraryToString(library), dep: name },
                        }),
                    );
                }
                // What was found once is not looked up again for the next library that needs it.
                known.add(name);
            }
        }
    }
}

const getNeeded = (lists: H5PDependencyLists): H5PLibraryReference[] => [
    ...(lists.preloadedDependencies ?? []),
    ...(lists.dynamicDependencies ?? []),
];

async function readLibrary(path: string): Promise<H5PPackageLibrary> {
    const [data, semantics] = await Promise.all([
        readJson<H5PPackageLibrary>(`${path}/library.json`),
        ignoreErrors(readJson<H5PPackageLibrary['semantics']>(`${path}/semantics.json`)),
    ]);
    // The order counts: the raw values come first so that the checked ones replace them. A
    // patchVersion of '3' becomes 3, and a missing one becomes 0.
    const library: H5PPackageLibrary = {
        ...data,
        ...readReference(data),
        patchVersion: Number(data.patchVersion) || 0,
        preloadedJs: readPaths(data.preloadedJs),
        preloadedCss: readPaths(data.preloadedCss),
        semantics,
        uploadDirectory: path,
    };
    // Replaces the raw lists too, cutting each entry down to the fields of a reference. A list
    // that is absent stays undefined.
    for (const list of Object.values(DEPENDENCY_LISTS)) {
        library[list] = data[list]?.map(readReference);
    }

    return library;
}

/** It becomes the name of a folder. */
function readReference({ machineName, majorVersion, minorVersion }: H5PLibraryReference): H5PLibraryReference {
    // Joined to a text and parsed again, so that a name or version which the parser doesn't accept
    // is refused, whatever type the JSON gave it.
    const reference = libraryFromString(`${machineName} ${majorVersion}.${minorVersion}`);

    return reference ?? refuse();
}

/** They become addresses in the page of each content. */
function readPaths(files: { path: string }[] = []): { path: string }[] {
    return files.map(({ path }) => {
        const clean = String(path)
            .trim()
            .replace(/^(\.\/)+/, '');

        // './js/a.js' arrives here as 'js/a.js'. Full web addresses pass as they are, and one
        // refused path rejects the package.
        return /^https?:\/\//i.test(clean) || isSafeRelativePath(clean) ? { path: clean } : refuse();
    });
}

/**
 * The return type never lets it stand where a value is expected, behind ?? or in a conditional.
 */
function refuse(): never {
    throw new CoreError(Translate.instant('core.h5p.invalidpackage'));
}

/**
 * The cast checks nothing at run time, so callers have to check or convert the fields they rely
 * on.
 */
async function readJson<Data>(path: string): Promise<Data> {
    return (await CoreFile.readFile(path, FileReadFormat.FORMATJSON)) as Data;
}

export interface FolderContents<File> {
    /** Names, in the order of the alphabet. */
    folders: string[];
    files: File[];
}

/** What lies in one folder of a tree, of which the site tells only the files with their paths. */
export function readFolder<File extends { filepath: string }>(
    files: readonly File[],
    path: string,
): FolderContents<File> {
    const below = files.filter(({ filepath }) => filepath.startsWith(path) && filepath !== path);
    const folders = new Set(below.map(({ filepath }) => filepath.slice(path.length).split('/')[0]));

    return {
        folders: [...folders].sort((first, second) => first.localeCompare(second)),
        files: files.filter(({ filepath }) => filepath === path),
    };
}

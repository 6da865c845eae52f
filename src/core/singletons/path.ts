/** Joins and rewrites paths of files, addresses and routes. */
export class CorePath {
    /** Joins two parts with exactly one slash. An empty part gives the other one. */
    static concatenatePaths(leftPath: string, rightPath: string): string {
        if (!leftPath || !rightPath) {
            return leftPath || rightPath;
        }

        return `${leftPath.replace(/\/$/, '')}/${rightPath.replace(/^\//, '')}`;
    }

    /**
     * Rewrites a relative URL of a style sheet for another folder.
     *
     * @param folder Where the style sheet was.
     * @param url What it names, such as "../img/star.png?2".
     * @param newFolder Where the style sheet goes. Both folders start at the same place.
     */
    static changeRelativePath(folder: string, url: string, newFolder: string): string {
        const path = url.replace(/[?#].*$/s, '');
        const target = resolve(`${folder}/${path}`);
        const start = resolve(newFolder);

        let shared = 0;
        while (shared < start.length && shared < target.length - 1 && start[shared] === target[shared]) {
            shared++;
        }

        return [...start.slice(shared).map(() => '..'), ...target.slice(shared)].join('/') + url.slice(path.length);
    }
}

/** The names on the way to a file, without the steps back. */
function resolve(path: string): string[] {
    const names: string[] = [];

    for (const name of path.split('/')) {
        if (name === '..' && names.length && names.at(-1) !== '..') {
            names.pop();
        } else if (name && name !== '.') {
            names.push(name);
        }
    }

    return names;
}

import { readFolder } from './read-folder';

describe('a folder', () => {
    const files = ['/', '/b/', '/b/b/', '/b/b/', '/a/deep/er/', '/bird/'].map((filepath, id) => ({ filepath, id }));

    it.each([
        { path: '/', folders: ['a', 'b', 'bird'], ids: [0] },
        { path: '/b/', folders: ['b'], ids: [1] },
        { path: '/b/b/', folders: [], ids: [2, 3] },
        { path: '/a/', folders: ['deep'], ids: [] },
        { path: '/gone/', folders: [], ids: [] },
    ])('$path has its own folders and files only', ({ path, folders, ids }) => {
        const contents = readFolder(files, path);

        expect([contents.folders, contents.files.map(({ id }) => id)]).toEqual([folders, ids]);
    });
});

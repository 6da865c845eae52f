import { type FileEntry, FileErrorCode, FileSystem, type WriteOptions } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import { useApp } from '../../../../testing/unit/app';
import { openFiles } from '../../../../testing/unit/files';

const app = useApp();
let root: string;

beforeAll(async () => {
    await openFiles(app);
    root = CoreFile.getBasePathInstant();
});

/** Older browsers of Apple can't write but in workers. */
const { createWritable } = FileSystemFileHandle.prototype;

describe.each([{ hasWritable: true }, { hasWritable: false }])('where pages can write files: $hasWritable', options => {
    beforeAll(async () => {
        await openFiles(app);
        root = CoreFile.getBasePathInstant();
        if (!options.hasWritable) {
            delete (FileSystemFileHandle.prototype as Partial<FileSystemFileHandle>).createWritable;
        }
    });

    afterAll(() => {
        FileSystemFileHandle.prototype.createWritable = createWritable;
    });

    it.each<[WriteOptions, string]>([
        [{ replace: true }, 'new'],
        [{ append: true }, 'old textnew'],
        [{ append: true, truncate: 4 }, 'old new'],
    ])('writes with the options %j', async (options, expected) => {
        await FileSystem.writeFile(root, 'a.txt', 'old text', { replace: true });
        await FileSystem.writeFile(root, 'a.txt', 'new', options);

        expect(await FileSystem.readAsText(root, 'a.txt')).toBe(expected);
    });

    it('writes over a file, or after the end of a missing one, only when it is told', async () => {
        await FileSystem.writeFile(root, 'kept.txt', 'kept');

        await expect(FileSystem.writeFile(root, 'kept.txt', 'new')).rejects.toMatchObject({
            code: FileErrorCode.PATH_EXISTS,
        });
        await expect(FileSystem.writeFile(root, 'missing.txt', 'new', { append: true })).rejects.toMatchObject({
            code: FileErrorCode.NOT_FOUND,
        });
        expect(await FileSystem.readAsText(root, 'kept.txt')).toBe('kept');
    });

    it('reads what was written, in every form', async () => {
        const bytes = Uint8Array.from({ length: 2.5 * 1024 * 1024 }, (_, index) => index % 251);
        await FileSystem.writeFile(root, 'large.bin', new Blob([bytes]));
        const read = new Uint8Array(await FileSystem.readAsArrayBuffer(root, 'large.bin'));
        expect([read.length, read.every((byte, index) => byte === bytes[index])]).toEqual([bytes.length, true]);

        await FileSystem.writeFile(root, 'small.txt', Uint8Array.of(0xc3, 0xa4).buffer);
        expect(await FileSystem.readAsText(root, 'small.txt')).toBe('ä');
        expect(await FileSystem.readAsBinaryString(root, 'small.txt')).toBe('\xc3\xa4');
        expect(await FileSystem.readAsDataURL(root, 'small.txt')).toMatch(/base64,w6Q=$/);

        await FileSystem.createFile(root, 'empty.txt', false);
        expect(await FileSystem.readAsText(root, 'empty.txt')).toBe('');
    });

    it('copies a large file, and adds pieces to the copy in their order', async () => {
        const piece = new Blob(['0123456789'.repeat(150_000)]);
        await FileSystem.writeFile(root, 'film.webm', piece, { replace: true });
        const copy = (await FileSystem.copyFile(root, 'film.webm', root, 'copy.webm')) as FileEntry;
        await Promise.all(
            [...'abcdef'].map(letter => FileSystem.writeFile(root, 'copy.webm', letter, { append: true })),
        );

        const file = await copy.file();
        expect(file.size).toBe(piece.size + 6);
        expect(await file.slice(-8).text()).toBe('89abcdef');
    });

    it('keeps the old file when the new one cannot be written', async () => {
        await FileSystem.writeFile(root, 'notes.txt', 'old', { replace: true });
        const picked = await FileSystem.writeFile(root, 'picked.txt', 'new', { replace: true });
        const content = await picked.file();
        await picked.remove();

        await expect(FileSystem.writeFile(root, 'notes.txt', content, { replace: true })).rejects.toThrow();
        expect(await FileSystem.readAsText(root, 'notes.txt')).toBe('old');
    });
});

it('tells files from folders', async () => {
    await FileSystem.createDir(root, 'folder', false);
    await FileSystem.createFile(root, 'file', false);
    const code = FileErrorCode.WRONG_KIND;

    await expect(FileSystem.checkDir(root, 'file')).rejects.toMatchObject({
        code,
        message: 'input is not a directory',
    });
    await expect(FileSystem.checkFile(root, 'folder')).rejects.toMatchObject({ code, message: 'input is not a file' });
    await expect(FileSystem.checkDir(root, 'nothing')).rejects.toMatchObject({ code: FileErrorCode.NOT_FOUND });
});

it.each(['a b.txt', 'ä?&#.txt', '100%.txt', 'a%20b.txt', "it's.txt"])('finds "%s" again by its address', async name => {
    const entry = await FileSystem.writeFile(root, name, name);

    expect(await FileSystem.resolveLocalFilesystemUrl(entry.toURL())).toMatchObject({ name, isFile: true });
});

it('copies and moves files and folders into others', async () => {
    await FileSystem.createDir(root, 'from', false);
    await FileSystem.createDir(root, 'to', false);
    await FileSystem.writeFile(`${root}/from`, 'x.txt', 'x');

    await FileSystem.copyFile(root, 'from/x.txt', root, 'to/y%20z.txt');
    await FileSystem.copyDir(root, 'from', root, 'to/copy');
    await FileSystem.moveDir(root, 'from', root, 'to/moved');

    const names = (await FileSystem.listDir(root, 'to')).map(({ name }) => name);
    expect(names.sort()).toEqual(['copy', 'moved', 'y%20z.txt']);
    expect(await FileSystem.readAsText(root, 'to/moved/x.txt')).toBe('x');
    await expect(FileSystem.checkDir(root, 'from')).rejects.toMatchObject({ code: FileErrorCode.NOT_FOUND });
});

it('notices that a folder is gone, and uses it again when it is back', async () => {
    const folder = `${root}/sometimes`;
    await FileSystem.createDir(root, 'sometimes', false);
    await FileSystem.writeFile(folder, 'x.txt', 'old');

    await FileSystem.removeRecursively(root, 'sometimes');
    await expect(FileSystem.checkDir(root, 'sometimes')).rejects.toMatchObject({ code: FileErrorCode.NOT_FOUND });
    await expect(FileSystem.writeFile(folder, 'x.txt', 'lost')).rejects.toMatchObject({
        code: FileErrorCode.NOT_FOUND,
    });

    await FileSystem.createDir(root, 'sometimes', false);
    await FileSystem.writeFile(folder, 'x.txt', 'new');
    expect(await FileSystem.readAsText(root, 'sometimes/x.txt')).toBe('new');
});

it('keeps what is written while the folder is still being emptied', async () => {
    await FileSystem.createDir(root, 'tmp', false);
    await Promise.all([...'abcdefgh'].map(name => FileSystem.writeFile(`${root}/tmp`, name, 'old')));

    const removal = FileSystem.removeRecursively(root, 'tmp');
    await FileSystem.createDir(root, 'tmp', true);
    await FileSystem.writeFile(`${root}/tmp`, 'new', 'new');
    await removal;

    expect((await FileSystem.listDir(root, 'tmp')).map(({ name }) => name)).toEqual(['new']);
});

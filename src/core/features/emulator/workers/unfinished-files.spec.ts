/*
 * Checks, in the browser's own private file system, that a failed attempt to create the temporary
 * folder is not remembered by the instance.
 */
import { findFolder, UnfinishedFiles } from './unfinished-files';

describe('UnfinishedFiles', () => {
    it('keeps files again once the disk, which was full for the first one, has room', async () => {
        const files = new UnfinishedFiles('unfinished-tests');
        const keep = () => files.replace(['whole.txt'], async () => undefined);
        const full = vi
            .spyOn(FileSystemDirectoryHandle.prototype, 'getDirectoryHandle')
            .mockRejectedValue(new DOMException('No room', 'QuotaExceededError'));

        await expect(keep()).rejects.toThrow('No room');
        full.mockRestore();
        // This has to be the same instance: a new one would hold no rejected folder promise that
        // could fail again.
        await keep();

        const root = await findFolder([]);
        await expect(root.getFileHandle('whole.txt')).resolves.toBeDefined();
        await root.removeEntry('whole.txt');
        await root.removeEntry('unfinished-tests', { recursive: true });
    });
});

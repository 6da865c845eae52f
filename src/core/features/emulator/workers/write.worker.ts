import { answerRequests } from './answer-requests.worker';
import type { WriteTask } from './file-tasks';
import { truncateAndWrite } from './open-files.worker';
import { findFolder, UnfinishedFiles } from './unfinished-files';

/** The content is written in chunks of this many bytes, to limit memory use. */
const PIECE_SIZE = 1024 * 1024;

const unfinished = new UnfinishedFiles('unfinished-files');

/** Tasks run one at a time, so that writes to the same file keep their order. */
let lastWrite: Promise<unknown> = Promise.resolve();

answerRequests((task: WriteTask) => {
    const result = lastWrite.then(() => write(task));
    lastWrite = result.catch(() => undefined);

    return result;
});

async function write({ path, content, keep = Infinity }: WriteTask): Promise<void> {
    const writeTo = (file: FileSystemFileHandle): Promise<void> =>
        truncateAndWrite(file, keep, async writePiece => {
            for (let start = 0; start < content.size; start += PIECE_SIZE) {
                writePiece(await content.slice(start, start + PIECE_SIZE).arrayBuffer());
            }
        });

    if (!keep) {
        return unfinished.replace(path, writeTo);
    }

    const folder = await findFolder(path.slice(0, -1));
    await writeTo(await folder.getFileHandle(path.at(-1)!));
}

import { CoreFileUploaderHelper } from '@core/features/fileuploader/services/fileuploader-helper';
import { signIn } from './kit/account';
import type { Benchmark } from './kit/benchmark';

const MEGABYTE = 1024 * 1024;
const SAMPLE_TIME = 20;

/** Chromium's own figure, with what lies beside the heap of the scripts. */
const getUsedMemory = (): number =>
    (performance as unknown as { memory: { usedJSHeapSize: number } }).memory.usedJSHeapSize;

/** How many bytes the page has held at most while some work ran, beyond those that it held before. */
async function measureMemory(work: () => Promise<unknown>): Promise<number> {
    const before = getUsedMemory();
    let highest = before;
    const interval = setInterval(() => (highest = Math.max(highest, getUsedMemory())), SAMPLE_TIME);

    try {
        await work();
    } finally {
        clearInterval(interval);
    }

    return highest - before;
}

const benchmarks: Benchmark[] = [
    {
        name: 'Sending a video of 200 MB: most memory that the page uses for it / 20 MB',
        limit: 1,
        async measure() {
            await signIn();
            // The browser holds the megabyte once.
            const piece = new Blob([new Uint8Array(MEGABYTE)]);
            const video = new File(Array(200).fill(piece), 'video.mp4', { type: 'video/mp4' });

            return (await measureMemory(() => CoreFileUploaderHelper.copyAndUploadFile(video, true))) / (20 * MEGABYTE);
        },
    },
];

export default benchmarks;

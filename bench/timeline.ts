import { AddonBlockTimelineComponent } from '@addons/block/timeline/components/timeline/timeline';
import type { CourseBlock } from '@core/features/course/services/types';
import { dayjs } from '@core/utils/dates';
import { signIn } from './kit/account';
import { type Benchmark, findMedian } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

const PAGE = 20;
const LOOKS = 5;

/** Puts that many events of the next days on the device, page by page, as the user has read them. */
async function store(count: number): Promise<void> {
    const site = await signIn();

    for (let after = 0; after < count; after += PAGE) {
        const events = Array.from({ length: Math.min(PAGE, count - after) }, (_, index) => ({
            id: after + index + 1,
            name: `Task ${after + index + 1}`,
            modulename: 'assign',
            timesort: dayjs()
                .add(1 + (after + index) / 20, 'day')
                .unix(),
            url: site.getURL(),
            course: { id: 1, fullname: 'Botany' },
        }));

        await site.saveToCache(
            'core_calendar_get_action_events_by_timesort',
            { aftereventid: String(after) },
            { events, firstid: after + 1, lastid: after + events.length },
            { cacheKey: `myoverview:bytimesort:${after}:${PAGE}`, uniqueCacheKey: true },
        );
    }
}

/** Resolves with how long the first events took, in milliseconds. */
async function open(): Promise<number> {
    const start = performance.now();
    const block = show(AddonBlockTimelineComponent, { block: { name: 'timeline' } as CourseBlock });

    while (!block.element.querySelector('.core-loading-loaded addon-block-timeline-events ion-item')) {
        if (block.element.querySelector('.core-loading-loaded core-empty-box')) {
            throw new Error('The events were not found on the device.');
        }
        await nextFrame();
    }
    const time = performance.now() - start;
    block.remove();

    return time;
}

/** How long a timeline with that many events takes. It takes few frames, so a single look would count whole ones. */
async function measure(count: number): Promise<number> {
    let time = 0;

    await store(count);
    // The first look after a pause is slow, whatever is stored. Writing takes longer the more there is.
    await open();
    for (let look = 0; look < LOOKS; look++) {
        time += await open();
    }

    return time;
}

const benchmarks: Benchmark[] = [
    {
        name: 'Opening the timeline until its first events show: 500 stored events / 10',
        limit: 1.5,
        measure: () => findMedian(async () => (await measure(500)) / (await measure(10))),
    },
];

export default benchmarks;

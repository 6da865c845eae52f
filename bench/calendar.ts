/*
 * Compares how long the calendar takes to turn from January to February in a crowded year and in a
 * sparse one. A year's twelve monthly responses are first written to the site's cache; then the
 * calendar is mounted, its last navigation button is clicked, and frames are awaited until a
 * second slide shows event dots. The crowded time divided by the sparse one is a round's result,
 * so both years must be stored before the first turn.
 */
import { AddonCalendarCalendarComponent } from '@addons/calendar/components/calendar/calendar';
import { makeFilter } from '@addons/calendar/classes/filter';
import { dayjs } from '@core/utils/dates';
import { signIn } from './kit/account';
import { type Benchmark, findMedian } from './kit/benchmark';
import { nextFrame, show } from './kit/screen';

const MONTHS = 12;

/** Puts the months of a year on the device, each with so many events. */
async function store(year: number, eventsOfMonth: number): Promise<void> {
    const site = await signIn();

    for (let month = 1; month <= MONTHS; month++) {
        // Date counts months from 0, while the loop and the cached parameters count from 1.
        const first = dayjs(new Date(year, month - 1, 1));
        const days = Array.from({ length: first.daysInMonth() }, (_, index) => ({
            mday: index + 1,
            events: [] as object[],
        }));

        for (let index = 0; index < eventsOfMonth; index++) {
            // 28 is the length of the shortest month, so the chosen day exists in each one. With
            // 300 events the first 20 days get 11 and the next 8 get 10; with 10 events the first
            // ten days get one each.
            const day = index % 28;
            // Ids stay unique as long as a month has fewer than 1,000 events: event 5 of February
            // 2030 becomes 203002005.
            days[day].events.push({
                id: year * 100_000 + month * 1000 + index,
                name: `Reading group ${index}`,
                description: '<p>Bring the second chapter.</p>',
                eventtype: 'site',
                timestart: first
                    .add(day, 'day')
                    .hour(index % 24)
                    .unix(),
                timeduration: 3600,
            });
        }

        // All days go into a single week without padding.
        const weeks = [{ prepadding: [], postpadding: [], days }];
        await site.saveToCache(
            'core_calendar_get_calendar_monthly_view',
            // The form in which it travels.
            { year: String(year), month: String(month), mini: '1' },
            { weeks, daynames: [{ dayno: 1 }] },
            {},
        );
    }
}

/** Shows a year's first month and turns to the next. Resolves with how long that took, in milliseconds. */
async function turn(year: number): Promise<number> {
    const { element, remove } = show(AddonCalendarCalendarComponent, {
        initialYear: year,
        initialMonth: 1,
        filter: makeFilter(),
    });
    // A slide counts once it contains dots, so a month without events would keep this waiting. The
    // collection is live and is copied anew on each pass, which lets slides added later be seen.
    const waitForMonths = async (count: number): Promise<void> => {
        const slides = element.getElementsByClassName('core-slide');
        while ([...slides].filter(slide => slide.querySelector('.dots')).length < count) {
            await nextFrame();
        }
    };

    await waitForMonths(1);
    // The clock starts when January is complete, so that mounting and the first month stay out of
    // the result.
    const start = performance.now();
    element.querySelector<HTMLElement>('.addon-calendar-navigation ion-button:last-of-type')?.click();
    await waitForMonths(2);
    const time = performance.now() - start;
    remove();

    return time;
}

const benchmarks: Benchmark[] = [
    {
        name: 'Turning to the next of twelve stored months: 300 events each / 10',
        limit: 1.5,
        async measure() {
            await store(2030, 300);
            await store(2031, 10);

            return findMedian(async () => (await turn(2030)) / (await turn(2031)));
        },
    },
];

export default benchmarks;

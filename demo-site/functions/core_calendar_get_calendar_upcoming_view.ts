/*
 * Lists events that have not ended yet and start within the configured number of days ahead.
 */
import { eventRecord, getEvents } from '../kit/calendar-events';
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { getSiteConfig } from '../kit/site-config';
import { int, list } from '../kit/types';

const SECONDS_DAY = 86_400;

export default defineFunction({
    parameters: { courseid: int().optional(), categoryid: int().optional() },
    answer: { events: list(eventRecord) },
    run(_, call) {
        const config = getSiteConfig(call.site);
        const end = now() + Number(config['calendar_lookahead']) * SECONDS_DAY;

        // Adding the duration keeps an event that is still running. The limit is applied after the
        // filter, so ended events take up no places.
        return {
            events: getEvents(call)
                .filter(({ timestart, timeduration }) => timestart + timeduration >= now() && timestart <= end)
                .slice(0, Number(config['calendar_maxevents'])),
        };
    },
});

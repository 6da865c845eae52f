import type { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import type { CourseSectionRecord } from '../types';

/** How many modules of a course are asked for one by one, within so many milliseconds. With the next one all come together. */
const FEW = 5;
export const WHOLE_COURSE_PERIOD = 10_000;

interface Period {
    moduleIds: Set<number>;
    answer?: Promise<CourseSectionRecord[]>;
    /** When the site was asked for it. */
    time: number;
}

const periods = new Map<string, Period>();

/** All modules of a course with their contents, in one answer: a download asks for hundreds. */
export class WholeCourse {
    private readonly period: Period;

    constructor(
        private readonly site: CoreSite,
        /** What the site is asked for. */
        private readonly request: { courseid: number; options: object[] },
    ) {
        const key = `${site.getId()}:${request.courseid}`;
        let period = periods.get(key);

        if (!period) {
            period = { moduleIds: new Set(), time: 0 };
            periods.set(key, period);
            // The answer for a long course is large.
            setTimeout(() => periods.delete(key), WHOLE_COURSE_PERIOD);
        }
        this.period = period;
    }

    /** Notes that a module is needed. Returns whether so many are that reading the whole course takes less. */
    noteRequest(moduleId: number): boolean {
        return this.period.moduleIds.add(moduleId).size > FEW;
    }

    /** From the site, at most once in a period. What changes after its time, in seconds, isn't in it. */
    async read(): Promise<{ sections: CourseSectionRecord[]; time: number }> {
        const { period } = this;
        if (!period.answer) {
            period.time = Math.floor(this.site.clock.now() / 1000);
            period.answer = this.readWith({ getFromCache: false, emergencyCache: false });
        }

        return { sections: await period.answer, time: period.time };
    }

    /** As the last download has left it. */
    readStored(): Promise<CourseSectionRecord[]> {
        return this.readWith({ omitExpires: true });
    }

    private readWith(preSets: WSPreSets): Promise<CourseSectionRecord[]> {
        const cacheKey = `zqCourse:whole:${this.request.courseid}`;

        return this.site.read(
            'core_course_get_contents',
            { ...this.request },
            { cacheKey, mayBeEmpty: false, ...preSets },
        );
    }
}

import { type SiteClock, SITE_TIME_TOLERANCE } from '@core/utils/site-clock';
import { isTrueOrOne } from '@core/utils/values';

/** Members that hold a time in seconds at which something opens, closes or is due, so that the site answers differently. */
const MOMENTS = new Set([
    'allowsubmissionsfromdate',
    'assessmentend',
    'assessmentstart',
    'available',
    'chattime',
    'closingtime',
    'cutoffdate',
    'deadline',
    'duedate',
    'extensionduedate',
    'openingtime',
    'submissionend',
    'submissionstart',
    'timeavailablefrom',
    'timeavailableto',
    'timeclose',
    'timeopen',
    // The dates of the activities on a course page, and the days of a calendar.
    'timestamp',
    'timeviewfrom',
    'timeviewto',
]);

/** Seconds for which a response is used that says that something is closed. */
const CLOSED_LIFETIME = 20;

/** What a response says about time. */
interface Found {
    moments: number[];
    /** Something is closed to the user. Such responses often don't say until when. */
    isClosed: boolean;
}

/** Knows which cached responses are outdated because time has passed: a quiz has opened since, or a day has ended. */
export class AnswerMoments {
    /**
     * The moments in the responses of each component. An activity's own record names its dates, but other responses depend on
     * them, such as whether the user can start an attempt.
     */
    private readonly known = new Map<string, Set<number>>();

    /** @param site Which clock is the site's follows from its address, and that can change. */
    constructor(private readonly site: { readonly clock: SiteClock }) {}

    /** Remembers the moments in a response of a component. */
    learn(answer: unknown, component?: string | null): Found {
        const found: Found = { moments: [], isClosed: false };
        search(answer, found);

        if (component && found.moments.length) {
            this.known.set(component, new Set([...(this.known.get(component) ?? []), ...found.moments]));
        }

        return found;
    }

    /** @param age Milliseconds since the response was cached. */
    isOutdated(answer: unknown, age: number, component?: string | null): boolean {
        const { moments, isClosed } = this.learn(answer, component);
        const now = this.site.clock.now() / 1000;
        const seconds = age / 1000;
        const since = now - seconds - SITE_TIME_TOLERANCE;

        return (
            (isClosed && seconds > CLOSED_LIFETIME) ||
            [...moments, ...(this.known.get(component ?? '') ?? [])].some(moment => moment > since && moment <= now)
        );
    }
}

/** This runs for each read of a cached response. It takes a tenth of the time that parsing the response takes, or less. */
function search(value: unknown, found: Found): void {
    if (Array.isArray(value)) {
        value.forEach(item => search(item, found));
    } else if (value && typeof value === 'object') {
        const record = value as Record<string, unknown>;

        found.isClosed ||= isClosed(record);
        for (const name in record) {
            const member = record[name];
            if (typeof member === 'object') {
                search(member, found);
            } else if (typeof member === 'number' && member && MOMENTS.has(name)) {
                found.moments.push(member);
            }
        }
    }
}

function isClosed(record: Record<string, unknown>): boolean {
    return (
        // A section or an activity of a course.
        record['uservisible'] === false ||
        // A quiz or a lesson.
        hasItems(record['preventaccessreasons']) ||
        hasItems(record['preventnewattemptreasons']) ||
        // An assignment: a teacher can give a student more time.
        (record['canedit'] === false && 'cansubmit' in record) ||
        // A warning in place of a learning package's settings.
        record['item'] === 'scorm' ||
        // A way to enrol in a course.
        ('courseid' in record && 'type' in record && 'status' in record && !isTrueOrOne(record['status']))
    );
}

const hasItems = (value: unknown): boolean => Array.isArray(value) && value.length > 0;

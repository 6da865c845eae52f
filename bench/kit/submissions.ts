/*
 * Measures how long a submission takes to show in the review page, as a multiple of reading its
 * stored record and drawing an empty page. The answers are put into the site's cache first, and
 * the list that belongs to the page is filled by hand. Both sides of the comparison share one
 * counter: opening raises it, and the baseline reads the record of the number it has reached.
 */
import {
    AddonModAssignSubmissionsSource,
    type AssignListedSubmission,
} from '@addons/mod/assign/classes/submissions-source';
import { AddonModAssignSubmissionReviewPage } from '@addons/mod/assign/pages/submission-review/submission-review';
import { AddonModAssign } from '@addons/mod/assign/services/assign';
import type { AssignRecord } from '@addons/mod/assign/services/types';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import type { CoreSite } from '@core/classes/site/site';
import { CoreNavigator } from '@core/services/navigator';
import { CoreWS } from '@core/services/ws';
import { signIn } from './account';
import { compare } from './benchmark';
import { EmptyPage } from './empty-page';
import { nextFrame, show } from './screen';

const COURSE = 1;
const MODULE = 5;
/**
 * Numbers 1 to 200 are stored, so a comparison must not open more submissions than that.
 */
const COUNT = 200;
const assign = { id: 7, cmid: MODULE, course: COURSE, name: 'Field notes', grade: 100 } as unknown as AssignRecord;

/**
 * The submission has the same id as its user, so a single number leads to the record, the list
 * item and the text that `open` waits for: 7 gives "Notes of student 7."
 */
const getSubmission = (userid: number) => ({
    id: userid,
    userid,
    status: 'submitted',
    attemptnumber: 0,
    timecreated: 1,
    timemodified: userid,
    plugins: [
        {
            type: 'onlinetext',
            name: 'Text',
            editorfields: [{ name: 'onlinetext', text: `<p>Notes of student ${userid}.</p>`, format: 1 }],
        },
    ],
});
/**
 * The service builds the key itself, so the records are stored under the keys by which it looks
 * them up.
 */
const getStatusKey = (userId: number): string => AddonModAssign.instance['getStatusKey'](assign.id, userId);

/** Puts the submissions on the device, as a download does, and opens their list. */
async function store(site: CoreSite): Promise<void> {
    // Without a key of its own, an answer is stored under its method's name. The status answers
    // share one method, so each of them needs its own key.
    const save = (method: string, data: Record<string, unknown>, answer: object, cacheKey = method): Promise<void> =>
        site.saveToCache(method, CoreWS.convertValuesToString(data) ?? {}, answer, { cacheKey });

    await save(
        'mod_assign_get_assignments',
        { courseids: [COURSE], includenotenrolledcourses: true },
        { courses: [{ assignments: [assign] }] },
    );
    await save(
        'core_course_get_course_module',
        { cmid: MODULE },
        { cm: { id: MODULE, course: COURSE, modname: 'assign', grade: 100 }, warnings: [] },
    );
    for (let userid = 1; userid <= COUNT; userid++) {
        const lastattempt = { submission: getSubmission(userid), submissionsenabled: true, gradingstatus: 'notgraded' };
        await save(
            'mod_assign_get_submission_status',
            { assignid: assign.id, userid },
            { lastattempt },
            getStatusKey(userid),
        );
    }

    const source = CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonModAssignSubmissionsSource, [
        COURSE,
        MODULE,
        undefined,
    ]);
    CoreRoutedItemsManagerSourcesTracker.addReference(source, assign);
    source.assign = assign;
    // Repeats the stored submissions in the same order; the index starts at 0 and the ids at 1,
    // hence the added one.
    source.setItems(
        Array.from({ length: COUNT }, (_, index) => ({
            ...getSubmission(index + 1),
            submitid: index + 1,
            userfullname: `Student ${index + 1}`,
            needsGrading: true,
        })) as AssignListedSubmission[],
    );
}

async function open(submitId: number): Promise<void> {
    // Any path will do: only what the page is opened with counts.
    const params = { courseId: COURSE, cmId: MODULE, submitId, groupId: 0 };
    // The parameters have to be in place before the page is created.
    await CoreNavigator.navigate('/reload', { params });

    const page = show(AddonModAssignSubmissionReviewPage);
    // The full stop belongs to the text that is searched for: without it, "student 1" would also
    // be found in the text of student 10.
    while (!page.element.textContent.includes(`Notes of student ${submitId}.`)) {
        await nextFrame();
    }
    page.remove();
}

/**
 * The baseline does what cannot be avoided: the navigation, one reading of the same record by its
 * key, and one frame for a page without content.
 */
async function readAndDrawNothing(site: CoreSite, submitId: number): Promise<void> {
    await CoreNavigator.navigate('/reload', { params: { submitId } });
    await site.read(
        'mod_assign_get_submission_status',
        { assignid: assign.id, userid: submitId },
        { cacheKey: getStatusKey(submitId), getCacheUsingCacheKey: true },
    );

    const page = show(EmptyPage);
    await nextFrame();
    page.remove();
}

/** How many times longer the next submission takes than its record and an empty page. */
export async function compareSubmissions(): Promise<number> {
    const site = await signIn();
    await store(site);

    // Only the first function raises it, and does so before use, so the first submission is number
    // 1 and the second function reads the one opened last.
    let next = 0;

    return compare(
        () => open(++next),
        () => readAndDrawNothing(site, next),
    );
}

/*
 * Decides whether a lesson can be downloaded, adds up its size and fetches its parts. Size and
 * download both go through `getLessonPassword` first and go on with the lesson and password it
 * returns. `prefetchLesson` may then begin an attempt, which has to happen before the rest, and
 * afterwards fetches files, data for playing and reports side by side. Many results are thrown
 * away on purpose: the requests are made for the answers they leave in the store.
 */
import { CoreError } from '@core/classes/errors/error';
import { ReadingStrategy } from '@core/classes/site/types';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreGroups } from '@core/services/groups';
import { CorePluginFileDelegate, type DownloadSizeInfo } from '@core/services/plugin-file-delegate';
import { CoreSites } from '@core/services/sites';
import { LESSON_PAGE_ESSAY, LESSON_RANDOMBRANCH } from '@core/site-protocol/lesson';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { LESSON_COMPONENT } from '../component';
import { AddonModLessonPrefetchHandler } from './handlers/prefetch';
import { AddonModLesson, type LessonOptions } from './lesson';
import { getLessonPassword, LockedLessonError } from './password';
import type { LessonPageListEntry, LessonRecord, LessonRetakesOverview } from './types';

// What a download of a lesson consists of. Everything is read from the site, so that the stored answers are current.

export async function isDownloadable(module: CourseModuleRecord, courseId: number): Promise<boolean> {
    const lesson = await AddonModLesson.getLesson(courseId, module.id);
    const accessInfo = await AddonModLesson.getAccessInformation(lesson.id, { cmId: module.id });
    const reasons = accessInfo.preventaccessreasons;

    // Whoever can view reports may download a lesson that can't be played offline. A password is
    // tolerated as the sole obstacle, since it can be asked for later; together with a second
    // reason, such as a lesson that isn't open yet, it isn't.
    return (
        (accessInfo.canviewreports || AddonModLesson.isLessonOffline(lesson)) &&
        (!reasons.length || (reasons.length === 1 && AddonModLesson.isPasswordProtected(accessInfo)))
    );
}

export async function getDownloadSize(
    module: CourseModuleRecord,
    courseId: number,
    ask: boolean,
): Promise<DownloadSizeInfo> {
    const siteId = CoreSites.getCurrentSiteId();
    const options = { cmId: module.id, siteId, readingStrategy: ReadingStrategy.ONLY_NETWORK };
    const found = await AddonModLesson.getLesson(courseId, module.id, { siteId });
    // A locked lesson leaves `access` undefined if the user can't be asked. Other errors, and a
    // lock that remains after asking, go to the caller.
    const access = await getLessonPassword(found.id, { ...options, ask }).catch((error: unknown) => {
        if (ask || !(error instanceof LockedLessonError)) {
            throw error;
        }
    });
    if (!access) {
        // Nothing of it comes with its course, which isn't held up.
        return { size: 0, total: true };
    }

    // The record that comes with the password is preferred; where there is none, the one found
    // before serves.
    const { lesson = found, password } = access;
    const [{ size, total }, pages] = await Promise.all([
        CorePluginFileDelegate.getFilesDownloadSize(getLessonFiles(module, lesson)),
        AddonModLesson.getPages(lesson.id, { cmId: module.id, siteId, password }),
    ]);

    // Files of 100 bytes and pages of 20 and 30 make 150. Whether the size is complete is judged
    // by the lesson's own files alone.
    return { size: size + pages.reduce((sum, { filessizetotal }) => sum + filessizetotal, 0), total };
}

/** @param ask Whether the user can be asked for the lesson's password. */
export async function prefetchLesson(
    module: CourseModuleRecord,
    courseId: number,
    ask: boolean,
    siteId: string,
): Promise<void> {
    const options = { cmId: module.id, siteId, readingStrategy: ReadingStrategy.ONLY_NETWORK };
    const found = await AddonModLesson.getLesson(courseId, module.id, options);
    // Throws if the lesson stays locked, so nothing below runs without access.
    const access = await getLessonPassword(found.id, { ...options, ask });
    const { lesson = found, password } = access;
    const isOffline = AddonModLesson.isLessonOffline(lesson);
    // Read again below if an attempt is begun, hence not a constant.
    let { accessInfo } = access;

    // Nobody has asked for another attempt when a copy renews itself after the first one.
    const isWanted = ask || !accessInfo.attemptscount;
    // Without `ask`, an attempt is begun at a count of 0 but not at 1; with `ask`, at either. One
    // that the site still holds open is kept and no other is begun beside it.
    if (isOffline && isWanted && !accessInfo.leftduringtimedsession) {
        // Some ways are only known once an attempt has begun on the site.
        await AddonModLesson.launchRetake(lesson.id, { password, siteId });
        // The download goes on even if the time can't be noted.
        await ignoreErrors(CoreFilepool.updatePackageDownloadTime(siteId, LESSON_COMPONENT, module.id));
        // Launching can change the number of attempts, and that number chooses below whose answers
        // and viewed pages are fetched.
        accessInfo = await AddonModLesson.getAccessInformation(lesson.id, options);
    }

    // Parts that don't apply are `false` in this list: play data needs a lesson that works
    // offline, reports need the right to view them.
    await allPromises([
        addFiles(module, getLessonFiles(module, lesson), siteId),
        isOffline && prefetchPlayData(module, lesson, accessInfo.attemptscount, { ...options, password }),
        accessInfo.canviewreports && prefetchReports(module, lesson, options),
    ]);
}

async function prefetchPlayData(
    module: CourseModuleRecord,
    lesson: LessonRecord,
    retake: number,
    options: LessonOptions,
): Promise<void> {
    // The timers are the one part whose failure is ignored; without pages, viewed pages or answers
    // the download fails.
    await allPromises([
        prefetchPages(module, lesson, options),
        ignoreErrors(AddonModLesson.getTimers(lesson.id, options)),
        AddonModLesson.getContentPagesViewedOnline(lesson.id, retake, options),
        AddonModLesson.getQuestionsAttemptsOnline(lesson.id, retake, options),
    ]);
}

async function prefetchPages(module: CourseModuleRecord, lesson: LessonRecord, options: LessonOptions): Promise<void> {
    // Has to come first: the page ids lead to the contents, and the jumps in the list explain a
    // failure in `prefetchJumps`.
    const pages = await AddonModLesson.getPages(lesson.id, options);

    await allPromises([
        prefetchJumps(lesson, pages, options),
        ...pages.map(async ({ page }) => {
            const { answers, contentfiles } = await AddonModLesson.getPageData(lesson.id, page.id, options);
            const files = answers.flatMap(({ answerfiles = [], responsefiles = [] }) => [
                ...answerfiles,
                ...responsefiles,
            ]);

            // The assertion relies on `prefetchLesson`, which puts the site's id into the options
            // that are handed down to here.
            await addFiles(module, [...contentfiles, ...files], options.siteId!);
        }),
    ]);
}

async function prefetchJumps(
    lesson: LessonRecord,
    pages: LessonPageListEntry[],
    options: LessonOptions,
): Promise<void> {
    // A failure ends the download in either case. If a page has a random jump, the learner gets a
    // message that explains it, otherwise the original error.
    try {
        await AddonModLesson.getPagesPossibleJumps(lesson.id, options);
    } catch (error) {
        // The site chooses such a page when the lesson begins.
        throw pages.some(({ jumps }) => jumps.includes(LESSON_RANDOMBRANCH))
            ? new CoreError(Translate.instant('addon.mod_lesson.errorprefetchrandombranch'))
            : error;
    }
}

async function prefetchReports(
    module: CourseModuleRecord,
    lesson: LessonRecord,
    options: LessonOptions,
): Promise<void> {
    const { groups } = await CoreGroups.getActivityGroupInfo(module.id, false, undefined, options.siteId, true);
    // Group 0 is asked for besides the listed groups; the set keeps it from being requested twice
    // if the list has it too.
    const groupIds = new Set([0, ...groups.map(({ id }) => id)]);
    const overviews = await Promise.all(
        [...groupIds].map(groupId => AddonModLesson.getRetakesOverview(lesson.id, { ...options, groupId })),
    );
    // Some teachers see everybody only group by group.
    const students = new Map(
        overviews.flatMap(overview => overview?.students ?? []).map(student => [student.id, student]),
    );

    // The map is keyed by student, so somebody who appears under group 0 and under group 4 is
    // fetched once.
    await allPromises([...students.values()].map(student => prefetchLastRetake(module, lesson, student, options)));
}

async function prefetchLastRetake(
    module: CourseModuleRecord,
    lesson: LessonRecord,
    { id, attempts }: NonNullable<LessonRetakesOverview['students']>[number],
    options: LessonOptions,
): Promise<void> {
    // Takes the last entry of the list as the latest attempt. Students without attempts have
    // nothing to fetch.
    const last = attempts.at(-1);
    if (!last) {
        return;
    }

    const { answerpages } = await AddonModLesson.getUserRetake(lesson.id, last.try, { ...options, userId: id });
    // Essays are the answers whose files are collected, by searching the markup in the first
    // element of each answer. Pages without answer data add nothing.
    const essays = answerpages
        .filter(({ page }) => page?.qtype === LESSON_PAGE_ESSAY)
        .flatMap(({ answerdata }) => answerdata?.answers ?? []);
    const files = essays.flatMap(([html]) => CoreFilepool.extractDownloadableFilesFromHtmlAsFakeFileObjects(html));

    await addFiles(module, files, options.siteId!);
}

/**
 * Shared by the size and the download, so that both count the same files.
 */
const getLessonFiles = (module: CourseModuleRecord, lesson: LessonRecord): RemoteFileInfo[] => [
    ...(lesson.mediafiles ?? []),
    ...AddonModLessonPrefetchHandler.getIntroFilesFromInstance(module, lesson),
];

/**
 * Files the downloads under the lesson's component and module id, the same pair that names the
 * package elsewhere.
 */
const addFiles = (module: CourseModuleRecord, files: RemoteFileInfo[], siteId: string): Promise<void> =>
    CoreFilepool.addFilesToQueue(siteId, files, LESSON_COMPONENT, module.id);

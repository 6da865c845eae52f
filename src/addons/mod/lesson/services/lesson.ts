/*
 * Reads lessons, their pages and people's attempts through the `mod_lesson_*` web services, and
 * sends the user's own steps back through the same family of functions. Reads of a lesson's
 * details mostly pass through `readData`, which names the function and builds a cache key from the
 * lesson id and a kind; that common start of the key lets `invalidateLesson` drop them together.
 * The calls that launch, process and finish an attempt write straight to the site and leave those
 * cached answers as they were. A caller therefore invalidates afterwards, or hands the processed
 * answer to `keepAnswer`, which patches the cached attempts in place.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreActivityPasswords } from '@core/features/attempts/classes/passwords';
import { CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUtils } from '@core/services/utils/utils';
import { LESSON_ACCESS_REASONS } from '@core/site-protocol/lesson';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { readReceipt } from '@core/utils/read-id';
import { LESSON_COMPONENT } from '../component';
import type { LessonStepRow } from './database/offline';
import type {
    LessonAccessInfo,
    LessonAccessReason,
    LessonContentPageViewed,
    LessonFinishResult,
    LessonMessage,
    LessonPageData,
    LessonPageFields,
    LessonPageListEntry,
    LessonPossibleJump,
    LessonPossibleJumps,
    LessonProcessResult,
    LessonQuestionAttempt,
    LessonRecord,
    LessonResultEntry,
    LessonRetakesOverview,
    LessonTimer,
    LessonUserRetake,
} from './types';

export interface LessonOptions extends ActivityWsOptions {
    /**
     * Stays out of the request when undefined. The cache keys built here don't contain it.
     */
    password?: string;

    /** Of the site's own user unless given. */
    userId?: number;

    /** 0 for all participants. */
    groupId?: number;

    /** Somebody looks at a finished attempt. */
    review?: boolean;
}

/** Reads lessons and what people have done in them, and tells the site what the user does. */
@Injectable({ providedIn: 'root' })
export class AddonModLessonProvider extends CoreCourseActivityServiceBase<LessonRecord> {
    /**
     * The reads below don't look in here by themselves: a caller fetches a stored password with
     * `getStoredPassword` and passes it on in the options.
     */
    private readonly passwords = new CoreActivityPasswords('lessonpassword');

    constructor() {
        super({ modName: 'lesson', component: LESSON_COMPONENT });
    }

    // Lessons and their pages.

    getLesson(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<LessonRecord> {
        return this.getActivity(courseId, cmId, options);
    }

    /**
     * Takes the lesson's own id, where `getLesson` takes the course module's. Both are plain
     * numbers, so the compiler doesn't notice when they are mixed up.
     */
    getLessonById(courseId: number, lessonId: number, options?: ActivityWsOptions): Promise<LessonRecord> {
        return this.getActivityByField(courseId, 'id', lessonId, options);
    }

    /**
     * The kind 'access' is repeated in `invalidateAccessInformation`; the two have to change
     * together, or the invalidation misses this entry.
     */
    getAccessInformation(lessonId: number, options?: ActivityWsOptions): Promise<LessonAccessInfo> {
        return this.readData(
            'get_lesson_access_information',
            lessonId,
            'access',
            {},
            options,
            CoreSite.FREQUENCY_OFTEN,
        );
    }

    async getPages(lessonId: number, options?: LessonOptions): Promise<LessonPageListEntry[]> {
        const { pages } = await this.readData<{ pages: LessonPageListEntry[] }>(
            'get_pages',
            lessonId,
            'pages',
            getPassword(options),
            options,
            CoreSite.FREQUENCY_SOMETIMES,
        );

        return pages;
    }

    /** What somebody looks at again is never stored. */
    async getPageData(lessonId: number, pageId: number, options: LessonOptions = {}): Promise<LessonPageData> {
        const { cmId, review = false, readingStrategy, siteId } = options;
        // Both branches send the same parameters, so a review differs from a normal reading just
        // in the `review` flag and in how the answer is cached.
        const parameters = {
            lessonid: lessonId,
            pageid: pageId,
            review,
            returncontents: true,
            ...getPassword(options),
        };
        if (!review) {
            const cacheKey = this.getDataKey(lessonId, 'page', pageId);

            return this.read('mod_lesson_get_page_data', parameters, { cacheKey }, { cmId, readingStrategy, siteId });
        }

        const site = await CoreSites.getSite(siteId);
        // Each flag closes a different way to the cache: the first forces a request, the second
        // keeps the answer from being stored, and the third stops an old copy from standing in
        // when the request fails. A review therefore rejects without a connection.
        const preSets: WSPreSets = { getFromCache: false, saveToCache: false, emergencyCache: false };

        return site.read('mod_lesson_get_page_data', parameters, preSets);
    }

    async getPagesPossibleJumps(lessonId: number, options?: ActivityWsOptions): Promise<LessonPossibleJumps> {
        const { jumps } = await this.readData<{ jumps: LessonPossibleJump[] }>(
            'get_pages_possible_jumps',
            lessonId,
            'jumps',
            {},
            options,
        );
        const index: LessonPossibleJumps = {};
        // Turns the flat list into a lookup by page and then by target: jumps from page 4 to 7 and
        // from 4 to 9 become `index[4][7]` and `index[4][9]`. Of two entries with the same pair
        // the later one stays. A page without jumps has no entry, so `index[page]` can be
        // undefined.
        jumps.forEach(jump => ((index[jump.pageid] ??= {})[jump.jumpto] = jump));

        return index;
    }

    isLessonOffline({ allowofflineattempts }: LessonRecord): boolean {
        return !!allowofflineattempts;
    }

    // Access.

    isPasswordProtected(accessInfo?: LessonAccessInfo): boolean {
        // Missing information or a missing list of reasons gives false, so false can also mean
        // that nothing is known yet.
        return !!accessInfo?.preventaccessreasons?.some(({ reason }) => reason === LESSON_ACCESS_REASONS.PASSWORD);
    }

    /** The reason that the user is told, of several. */
    getPreventAccessReason(
        { preventaccessreasons = [] }: LessonAccessInfo,
        ignorePassword = false,
        isReview = false,
    ): LessonAccessReason | undefined {
        const { CLOSED, NO_RETAKE, NOT_YET_OPEN, PASSWORD } = LESSON_ACCESS_REASONS;
        // Returns the first match in the order of the site's list, not in the order of the
        // arguments.
        const find = (...reasons: string[]): LessonAccessReason | undefined =>
            preventaccessreasons.find(({ reason }) => reasons.includes(reason));

        // Dates come first, since a password doesn't open a lesson outside them. With NO_RETAKE,
        // PASSWORD and CLOSED in the list the result is CLOSED; without CLOSED it is PASSWORD;
        // with `ignorePassword` it is NO_RETAKE; and with `isReview` as well it is undefined. The
        // last search leaves out PASSWORD, or an ignored password would come back through it.
        return (
            find(NOT_YET_OPEN, CLOSED) ??
            (ignorePassword ? undefined : find(PASSWORD)) ??
            preventaccessreasons.find(({ reason }) => reason !== PASSWORD && !(isReview && reason === NO_RETAKE))
        );
    }

    /** Reads the lesson with a password. Rejects when the site doesn't accept it, and forgets it then. */
    async getLessonWithPassword(lessonId: number, options: LessonOptions = {}): Promise<LessonRecord> {
        // Begins like the other data keys of the lesson, so `invalidateLesson` drops this entry
        // too.
        const cacheKey = this.getDataKey(lessonId, 'withpassword');
        const parameters = { lessonid: lessonId, ...getPassword(options) };
        const { lesson } = await this.read<{ lesson: LessonRecord }>(
            'mod_lesson_get_lesson',
            parameters,
            { cacheKey },
            options,
        );

        // Before the site accepts it, it tells but the basics.
        if (lesson.ongoing === undefined) {
            // Both clean-ups are awaited before the error is thrown, so a caller that tries again
            // at once doesn't race with them. Their own failures are swallowed, because they would
            // otherwise replace the message about the login.
            await ignoreErrors(this.removeStoredPassword(lessonId, options.siteId));
            await ignoreErrors(this.invalidate(cacheKey, options.siteId));

            throw new CoreError(Translate.instant('addon.mod_lesson.loginfail'));
        }

        return lesson;
    }

    /**
     * Stores the password without checking it; `getLessonWithPassword` is what finds out whether
     * the site accepts it.
     */
    storePassword(lessonId: number, password: string, siteId?: string): Promise<void> {
        return this.passwords.set(lessonId, password, siteId);
    }

    /** Resolves with nothing when none is known. */
    getStoredPassword(lessonId: number, siteId?: string): Promise<string | undefined> {
        // A failure of the storage also ends up as undefined, so the caller can't tell it from a
        // password that was never stored.
        return ignoreErrors(this.passwords.get(lessonId, siteId));
    }

    /**
     * Passes a failure on to the caller, unlike `getStoredPassword`; `getLessonWithPassword`
     * ignores it on its own account.
     */
    removeStoredPassword(lessonId: number, siteId?: string): Promise<void> {
        return this.passwords.delete(lessonId, siteId);
    }

    // Attempts.

    async getContentPagesViewedOnline(
        lessonId: number,
        retake: number,
        options?: ActivityWsOptions,
    ): Promise<LessonContentPageViewed[]> {
        // Neither the parameters nor the key name a user, unlike in the reads of attempts and
        // timers below.
        const { pages } = await this.readData<{ pages: LessonContentPageViewed[] }>(
            'get_content_pages_viewed',
            lessonId,
            `viewed:${retake}`,
            { lessonattempt: retake },
            options,
        );

        return pages;
    }

    async getQuestionsAttemptsOnline(
        lessonId: number,
        retake: number,
        options: LessonOptions = {},
    ): Promise<LessonQuestionAttempt[]> {
        // Resolved before the read because the id goes into the key as well as the parameters.
        // Retake 2 of user 15 gives `attempts:2:15`, and `keepAnswer` builds the same text to find
        // this entry.
        const userId = await getUserId(options);
        const { attempts } = await this.readData<{ attempts: LessonQuestionAttempt[] }>(
            'get_questions_attempts',
            lessonId,
            `attempts:${retake}:${userId}`,
            { attempt: retake, userid: userId },
            options,
        );

        return attempts;
    }

    /**
     * Isn't limited to one retake: the key and the parameters hold just the user.
     */
    async getTimers(lessonId: number, options: LessonOptions = {}): Promise<LessonTimer[]> {
        const userId = await getUserId(options);
        const { timers } = await this.readData<{ timers: LessonTimer[] }>(
            'get_user_timers',
            lessonId,
            `timers:${userId}`,
            { userid: userId },
            options,
        );

        return timers;
    }

    /** Resolves with nothing before somebody has begun. */
    async getRetakesOverview(
        lessonId: number,
        { groupId = 0, ...options }: LessonOptions = {},
    ): Promise<LessonRetakesOverview | undefined> {
        // The group is part of the key, so the overview of one group doesn't replace that of
        // another or of all participants.
        const { data } = await this.readData<{ data?: LessonRetakesOverview }>(
            'get_attempts_overview',
            lessonId,
            `overview:${groupId}`,
            { groupid: groupId },
            options,
            CoreSite.FREQUENCY_OFTEN,
        );

        return data;
    }

    async getUserRetake(lessonId: number, retake: number, options: LessonOptions = {}): Promise<LessonUserRetake> {
        // The key below puts the user before the retake, the other way round from the key of the
        // question attempts.
        const userId = await getUserId(options);

        return this.readData(
            'get_user_attempt',
            lessonId,
            `userattempt:${userId}:${retake}`,
            { userid: userId, lessonattempt: retake },
            options,
            CoreSite.FREQUENCY_SOMETIMES,
        );
    }

    /** Begins an attempt on the site, or goes on with it from a page. */
    async launchRetake(
        lessonId: number,
        { password, pageId, siteId }: { password?: string; pageId?: number; siteId?: string } = {},
    ): Promise<LessonMessage[]> {
        const site = await CoreSites.getSite(siteId);
        // A `pageId` of 0 counts as none and is left out, like undefined. An answer without
        // messages gives an empty list.
        const { messages = [] } = await site.write<{ messages?: LessonMessage[] }>('mod_lesson_launch_attempt', {
            lessonid: lessonId,
            review: false,
            ...getPassword({ password }),
            ...(pageId ? { pageid: pageId } : {}),
        });

        return messages;
    }

    /**
     * The fields travel as a list of name and value pairs: `{ answerid: 5 }` becomes one entry
     * with the name `answerid`. The cached attempts don't change here; the result is what
     * `keepAnswer` needs to bring them up to date.
     */
    async processPageOnline(
        lessonId: number,
        pageId: number,
        fields: LessonPageFields,
        options: LessonOptions = {},
    ): Promise<LessonProcessResult> {
        const site = await CoreSites.getSite(options.siteId);
        const answer = await site.write<LessonProcessResult>('mod_lesson_process_page', {
            lessonid: lessonId,
            pageid: pageId,
            data: CoreUtils.objectToArrayOfObjects(fields, 'name', 'value', true),
            review: !!options.review,
            ...getPassword(options),
        });

        return readReceipt(answer, 'newpageid');
    }

    async finishRetakeOnline(
        lessonId: number,
        outOfTime: boolean,
        options: LessonOptions = {},
    ): Promise<LessonFinishResult> {
        const site = await CoreSites.getSite(options.siteId);
        const { data, ...answer } = await site.write<{ data: LessonResultEntry[]; messages: LessonMessage[] }>(
            'mod_lesson_finish_attempt',
            {
                lessonid: lessonId,
                outoftime: outOfTime,
                review: !!options.review,
                ...getPassword(options),
            },
        );

        // Turns the list of results into a record by name, so a later entry replaces an earlier
        // one with the same name. Each entry stays whole, with just its value decoded; the
        // messages pass through unchanged.
        return { ...answer, data: Object.fromEntries(data.map(entry => [entry.name, decode(entry)])) };
    }

    /** A password stays secret while the report waits. */
    logViewLesson(lessonId: number, password?: string, siteId?: string): Promise<void> {
        return CoreCourseLogHelper.log(
            'mod_lesson_view_lesson',
            { lessonid: lessonId },
            LESSON_COMPONENT,
            lessonId,
            siteId,
            password === undefined ? undefined : { password },
        );
    }

    // Forgetting.

    /** All but the record of the lesson itself. */
    async invalidateLesson(lessonId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // Works by the start of the key, so a new kind of read is covered as long as its key comes
        // from `getDataKey`.
        await site.invalidateWsCacheForKeyStartingWith(this.getDataKey(lessonId, ''));
    }

    invalidateAccessInformation(lessonId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getDataKey(lessonId, 'access'), siteId);
    }

    /**
     * Passes on the record's `id`, the number that the data keys are built from, and not a course
     * module id.
     */
    protected override invalidateDetails({ id }: LessonRecord, siteId: string): Promise<void> {
        return this.invalidateLesson(id, siteId);
    }

    /** Counts an answer that the site has just taken: the connection may end before it is read again. */
    async keepAnswer(
        { lessonid, retake, pageid, answerid, useranswer, tries }: LessonStepRow,
        { correctanswer }: LessonProcessResult,
        siteId: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // Has to match the key in `getQuestionsAttemptsOnline` to the letter. It names the site's
        // own user, so attempts read for somebody else stay as they are.
        const key = this.getDataKey(lessonid, `attempts:${retake}:${site.getUserId()}`);
        // Divided by 1000 and not rounded, so the value can have a fraction.
        const timeseen = site.clock.now() / 1000;

        await site.editWsCacheForKey<{ attempts: LessonQuestionAttempt[] }>(key, ({ attempts }) => {
            // `tries` acts as the number of earlier answers on this page, and guards against
            // counting one twice. With `tries` 1 and one cached attempt, 1 <= 1 holds and the
            // answer is added; if the list has been read again and already holds two, 2 <= 1 fails
            // and nothing happens.
            if (attempts.filter(known => known.pageid === pageid).length <= tries) {
                attempts.push({ pageid, answerid, useranswer, timeseen, correct: Number(correctanswer) });
            }
        });
    }

    /** Has on the device what the next page depends on when the connection is lost. */
    async readRetake(lessonId: number, retake: number, options: ActivityWsOptions): Promise<void> {
        // These options carry no user, so the attempts land under the site's own user, where
        // `keepAnswer` looks for them. The reads run side by side, and the failure of either
        // rejects the whole.
        await Promise.all([
            this.getQuestionsAttemptsOnline(lessonId, retake, options),
            this.getContentPagesViewedOnline(lessonId, retake, options),
        ]);
    }

    /**
     * Callers put the retake, user or group that they ask for into `kind` as well as `parameters`,
     * which keeps the keys of different answers apart. `parameters` is spread after the lesson id,
     * so a `lessonid` in it would win.
     */
    private readData<Answer>(
        functionName: string,
        lessonId: number,
        kind: string,
        parameters: Record<string, unknown>,
        options?: ActivityWsOptions,
        updateFrequency?: number,
    ): Promise<Answer> {
        return this.read(
            `mod_lesson_${functionName}`,
            { lessonid: lessonId, ...parameters },
            { cacheKey: this.getDataKey(lessonId, kind), updateFrequency, typeExpected: 'record' },
            options,
        );
    }

    /**
     * The one place where these keys are built; reading, invalidating and `keepAnswer` find the
     * same entries because they all come through here.
     */
    private getDataKey(lessonId: number, ...kind: (number | string)[]): string {
        return this.getCacheKey('data', lessonId, ...kind);
    }
}

export const AddonModLesson = makeSingleton(AddonModLessonProvider);

/** An empty password is one, too. */
const getPassword = ({ password }: LessonOptions = {}): { password?: string } =>
    password === undefined ? {} : { password };

/**
 * A user id of 0 also falls back to the site's own user. The site is looked up just in that case,
 * and `siteId` decides whose user it is.
 */
const getUserId = async ({ userId, siteId }: LessonOptions): Promise<number> =>
    userId || (await CoreSites.getSite(siteId)).getUserId();

/** Some values are JSON, and some are texts. */
function decode(entry: LessonResultEntry): LessonResultEntry {
    // A text that isn't JSON comes back unchanged through the second argument of `parseJSON`:
    // 'true' becomes the boolean, while 'Well done' stays a text. Empty texts and values of other
    // types skip the parsing. A decoded entry is a copy, so the one from the site isn't altered.
    const { value } = entry;

    return typeof value === 'string' && value ? { ...entry, value: CoreTextUtils.parseJSON(value, value) } : entry;
}

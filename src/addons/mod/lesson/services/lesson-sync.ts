import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import type { CoreWSError } from '@core/classes/errors/wserror';
import {
    CoreOutdatedWorkError,
    type NewerWork,
    type Outbox,
    type OutboxItem,
    type SyncResult,
} from '@core/classes/outbox/outbox';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import type { RefusedRow } from '@core/services/refused-work';
import { CoreSync } from '@core/services/sync';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUrlUtils } from '@core/services/utils/url';
import { LESSON_ACCESS_REASONS, LESSON_RESULTS, TYPE_QUESTION, TYPE_STRUCTURE } from '@core/site-protocol/lesson';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { isGoneFromSite, isRefusedBySite } from '@core/utils/site-refusals';
import { LESSON_COMPONENT } from '../component';
import { checkAnswer } from '../judge/answers';
import {
    FINISHED_TABLE,
    type LessonFinishedRow,
    type LessonPlaceRow,
    type LessonStepRow,
    STEPS_TABLE,
} from './database/offline';
import { AddonModLesson } from './lesson';
import { AddonModLessonOffline } from './lesson-offline';
import { getLessonPassword } from './password';
import type { LessonAccessInfo, LessonFinishResult, LessonPageFields, LessonProcessResult } from './types';

/** What stands half-written, by page. */
export type LessonDrafts = Record<number, LessonPageFields | undefined>;

export interface LessonSyncResult extends SyncResult {
    /** What the site has said to the page that was sent last, and to the end of the attempt. */
    step?: LessonProcessResult;
    end?: LessonFinishResult;
}

export const LESSON_STEPS: Outbox<LessonStepRow, LessonSyncResult> = {
    table: STEPS_TABLE,
    isOrdered: true,
    order: 'timecreated',
    // Who is told at once still has the answer on the page.
    hasDraft: true,
    getItem: row => ({ ...getItem(row), text: siteId => describe(row, siteId) }),

    async send(row, siteId) {
        const { lessonid, retake, pageid, data, type } = row;
        if (await isOver(lessonid, retake, siteId)) {
            if (type === TYPE_STRUCTURE) {
                // Nobody misses that a text was seen.
                return {};
            }

            throw new CoreOutdatedWorkError(
                Translate.instant(
                    retake < 0 ? 'addon.mod_lesson.warningansweredanew' : 'addon.mod_lesson.warningretakefinished',
                ),
            );
        }

        const password = await AddonModLesson.getStoredPassword(lessonid, siteId);
        const fields = CoreTextUtils.parseJSON<LessonPageFields>(data, {});
        const isPlayed = CoreSync.isBlocked(LESSON_COMPONENT, lessonid, siteId);
        const step = await AddonModLesson.processPageOnline(lessonid, pageid, fields, { password, siteId })
            .catch(waitForPassword)
            .catch((error: unknown) => {
                if (type === TYPE_STRUCTURE && !isPlayed && isRefusedBySite(error)) {
                    return undefined;
                }

                throw error;
            });
        if (step && type === TYPE_QUESTION && !step.noanswer) {
            await ignoreErrors(AddonModLesson.keepAnswer(row, step, siteId));
        }
        // It travels with what the screen reads next.
        void ignoreErrors(
            AddonModLesson.readRetake(lessonid, retake, { siteId, readingStrategy: ReadingStrategy.ONLY_NETWORK }),
        );

        return { step };
    },

    /** A text may be seen twice. An answer counts each time. */
    async isOnSite({ lessonid, retake, pageid, type, tries }, siteId) {
        if (type !== TYPE_QUESTION) {
            return false;
        }

        const options = { siteId, readingStrategy: ReadingStrategy.ONLY_NETWORK };
        const attempts = await AddonModLesson.getQuestionsAttemptsOnline(lessonid, retake, options);

        return attempts.filter(attempt => attempt.pageid === pageid).length > tries;
    },
};

export const FINISHED_LESSONS: Outbox<LessonFinishedRow, LessonSyncResult> = {
    table: FINISHED_TABLE,
    isOrdered: true,
    getItem: row => ({ ...getItem(row), text: Translate.instant('addon.mod_lesson.congratulations') }),

    async send(row, siteId) {
        return (await hasEnd(row, siteId)) ? {} : { end: await finish(row, false, siteId).catch(waitForPassword) };
    },

    isOnSite: hasEnd,

    /** The next attempt may begin without a connection. With the number of this one, the site would refuse all of it. */
    async whenSent({ lessonid, retake }, siteId) {
        const options = { siteId, readingStrategy: ReadingStrategy.ONLY_NETWORK };
        void ignoreErrors(AddonModLesson.getAccessInformation(lessonid, options));
        void ignoreErrors(AddonModLesson.readRetake(lessonid, retake + 1, options));
    },
};

/** Sends what people do in lessons: page by page, and then the end of the attempt. */
@Injectable({ providedIn: 'root' })
export class AddonModLessonSyncProvider extends CoreCourseActivitySyncBaseProvider<LessonSyncResult> {
    static readonly AUTO_SYNCED = 'addon_mod_lesson_autom_synced';

    protected override readonly componentTranslatableString = 'lesson';
    override readonly syncedEvent = AddonModLessonSyncProvider.AUTO_SYNCED;
    protected override readonly blockedComponent = LESSON_COMPONENT;
    protected override readonly outboxes = [LESSON_STEPS, FINISHED_LESSONS];

    constructor() {
        super('AddonModLessonSyncProvider');
    }

    /** @param ask Whether the user can be asked for the lesson's password. */
    async syncLesson(lessonId: number, ask = false, siteId?: string): Promise<LessonSyncResult> {
        if (ask && (await this.hasWork(lessonId, siteId))) {
            await getLessonPassword(lessonId, { ask, siteId, readingStrategy: ReadingStrategy.ONLY_NETWORK });
        }

        return this.syncItem(lessonId, siteId);
    }

    override async syncSite(siteId: string, force = false): Promise<void> {
        const places = (await AddonModLessonOffline.getWritten(siteId)).filter(
            ({ lessonid }) => !CoreSync.isBlocked(LESSON_COMPONENT, lessonid, siteId),
        );
        // All at once: on a dead network each takes half a minute, and other work waits for its next try.
        await Promise.all(places.map(place => ignoreErrors(this.handInIfGone(place, siteId))));

        await super.syncSite(siteId, force);
    }

    override async discard(table: string, row: object, siteId: string): Promise<void> {
        if (table === STEPS_TABLE) {
            // The stored page comes after this step: continuing there would skip the step's question.
            const { lessonid, retake } = row as LessonStepRow;
            await AddonModLessonOffline.resetPlace(lessonid, retake, siteId);
        }

        await super.discard(table, row, siteId);
    }

    override async sendAgain(refused: RefusedRow[], siteId: string, confirmed?: NewerWork): Promise<boolean> {
        const { lessonid, retake } = JSON.parse(refused[0].row) as LessonStepRow;
        const options = { siteId, readingStrategy: ReadingStrategy.PREFER_NETWORK };
        const { attemptscount } = await AddonModLesson.getAccessInformation(lessonid, options);
        let rows = refused;

        if (retake > attemptscount) {
            // A teacher has deleted an attempt.
            rows = await AddonModLessonOffline.moveRefused(rows, attemptscount, siteId);
        }
        if (await this.isAnsweredAgain(rows, siteId)) {
            rows = await AddonModLessonOffline.leaveBehind(rows, siteId);
        }

        return super.sendAgain(rows, siteId, confirmed);
    }

    /** Whether the learner has answered a question of refused steps again. The older answer must not count as the last try. */
    async isAnsweredAgain(refused: RefusedRow[], siteId: string): Promise<boolean> {
        const steps = refused
            .filter(({ source }) => source === STEPS_TABLE)
            .map(({ row }) => JSON.parse(row) as LessonStepRow);
        const { lessonid, retake } = steps[0] ?? { retake: -1 };
        if (retake < 0) {
            return false;
        }

        const options = { siteId, readingStrategy: ReadingStrategy.PREFER_NETWORK };
        const [sent, waiting] = await Promise.all([
            ignoreErrors(AddonModLesson.getQuestionsAttemptsOnline(lessonid, retake, options), []),
            AddonModLessonOffline.getRetakeAttempts(lessonid, retake, siteId),
        ]);
        const countTries = (pageId: number): number =>
            [...sent, ...waiting].filter(({ pageid }) => pageid === pageId).length;

        return steps.some(({ pageid, tries, type }) => type === TYPE_QUESTION && countTries(pageid) > tries);
    }

    protected override async performSync(syncId: string | number, siteId: string): Promise<LessonSyncResult> {
        const isPlayed = CoreSync.isBlocked(LESSON_COMPONENT, syncId, siteId);
        if (!isPlayed && (await this.hasWork(syncId, siteId))) {
            await this.prepare(Number(syncId), siteId).catch(error => {
                // Then the site refuses the steps, and they can be read.
                if (!isGoneFromSite(error)) {
                    throw error;
                }
            });
        }

        return super.performSync(syncId, siteId);
    }

    protected override async afterSync(item: OutboxItem, siteId: string): Promise<void> {
        const lessonId = Number(item.syncId);

        // While somebody plays it, all that follows when they leave.
        if (!CoreSync.isBlocked(LESSON_COMPONENT, lessonId, siteId)) {
            await ignoreErrors(AddonModLesson.invalidateLesson(lessonId, siteId));
            await super.afterSync(item, siteId);
            await ignoreErrors(this.updateDownload(lessonId, siteId));
        }
    }

    /** What stands half-written in a lesson that was deleted has no page any more. As refused answers people can read it. */
    private async handInIfGone({ lessonid, drafts }: LessonPlaceRow, siteId: string): Promise<void> {
        const written = Object.entries(pickWritten(CoreTextUtils.parseJSON<LessonDrafts>(drafts ?? '', {})));
        const read = (readingStrategy: ReadingStrategy): Promise<LessonAccessInfo> =>
            AddonModLesson.getAccessInformation(lessonid, { siteId, readingStrategy });
        if (!written.length || !(await read(ReadingStrategy.ONLY_NETWORK).then(() => false, isGoneFromSite))) {
            return;
        }

        const retake = (await ignoreErrors(read(ReadingStrategy.ONLY_CACHE)))?.attemptscount ?? 0;
        for (const [pageId, fields] of written) {
            await AddonModLessonOffline.processPage(
                {
                    ...{ lessonid, retake, pageid: Number(pageId), courseid: 0, type: TYPE_QUESTION, tries: 0 },
                    ...{ data: JSON.stringify(fields), newpageid: null, correct: 0, answerid: 0, useranswer: null },
                },
                siteId,
            );
        }
        await AddonModLessonOffline.deletePlace(lessonid, siteId);
    }

    /** The site takes the steps of an attempt that has begun there. What else is in the way, it says itself. */
    private async prepare(lessonId: number, siteId: string): Promise<void> {
        const options = { siteId, readingStrategy: ReadingStrategy.ONLY_NETWORK };
        const access = await AddonModLesson.getAccessInformation(lessonId, options);
        const { attemptscount, firstpageid, preventaccessreasons } = access;
        const isLocked = preventaccessreasons.some(({ reason }) => reason !== LESSON_ACCESS_REASONS.PASSWORD);
        await AddonModLessonOffline.moveWaiting(lessonId, attemptscount, siteId);
        const [first] = await AddonModLessonOffline.getRetakeAttempts(lessonId, attemptscount, siteId);
        const finished = await AddonModLessonOffline.getFinishedRetake(lessonId, siteId);
        const pageId = first?.pageid ?? (finished?.retake === attemptscount ? firstpageid : 0);

        if (!isLocked) {
            const { password } = await getLessonPassword(lessonId, options);
            await (pageId && AddonModLesson.launchRetake(lessonId, { password, pageId, siteId }));
        }
    }
}

export const AddonModLessonSync = makeSingleton(AddonModLessonSyncProvider);

/** The page from which a finished attempt can be looked at again, if the teacher allows it. */
export function getReviewPage({ data }: LessonFinishResult): number {
    const { value } = data[LESSON_RESULTS.REVIEW] ?? {};

    return typeof value === 'string' ? Number(CoreUrlUtils.extractUrlParams(value).pageid) || 0 : 0;
}

function getItem({ lessonid, courseid, retake }: Pick<LessonStepRow, 'lessonid' | 'courseid' | 'retake'>): OutboxItem {
    return {
        syncId: lessonid,
        instanceId: lessonid,
        courseId: courseid,
        whole: retake,
        name: async siteId => (await AddonModLesson.getLessonById(courseid, lessonid, { siteId })).name,
        event: { lessonId: lessonid },
    };
}

/** Whether the attempt has come to its end, here or on another device. */
async function isOver(
    lessonId: number,
    retake: number,
    siteId: string,
    // It was read just before, by the player or for the synchronisation.
    readingStrategy = ReadingStrategy.PREFER_CACHE,
): Promise<boolean> {
    return (await AddonModLesson.getAccessInformation(lessonId, { siteId, readingStrategy })).attemptscount > retake;
}

/** Whether the site knows of the end. What it said to it may have got lost, and it says the same to who looks at it again. */
async function hasEnd(row: LessonFinishedRow, siteId: string): Promise<boolean> {
    const isThere = await isOver(row.lessonid, row.retake, siteId, ReadingStrategy.ONLY_NETWORK);
    // Steps that were refused before it belong to an attempt that another device has finished.
    if (isThere && !(await AddonModLessonOffline.hasSteps(row.lessonid, row.retake, siteId))) {
        await ignoreErrors(finish(row, true, siteId));
    }

    return isThere;
}

/** Ends the attempt, and remembers whether it can be looked at again. */
async function finish(
    { lessonid, retake, outoftime }: LessonFinishedRow,
    review: boolean,
    siteId: string,
): Promise<LessonFinishResult> {
    const password = await AddonModLesson.getStoredPassword(lessonid, siteId);
    const end = await AddonModLesson.finishRetakeOnline(lessonid, !!outoftime, { password, review, siteId });
    const pageid = getReviewPage(end);
    if (pageid) {
        await ignoreErrors(AddonModLessonOffline.setRetakeFinishedInSync({ lessonid, retake, pageid }, siteId));
    }

    return end;
}

/** The question and what was answered, for who wants to read them where the lesson can't open any more. */
async function describe(
    { lessonid, pageid, type, data }: Pick<LessonStepRow, 'lessonid' | 'pageid' | 'type' | 'data'>,
    siteId: string,
): Promise<string> {
    if (type !== TYPE_QUESTION) {
        return '';
    }

    const password = await AddonModLesson.getStoredPassword(lessonid, siteId);
    const options = { password, siteId, readingStrategy: ReadingStrategy.PREFER_CACHE };
    const fields = CoreTextUtils.parseJSON<LessonPageFields>(data, {});
    const shown = await ignoreErrors(AddonModLesson.getPageData(lessonid, pageid, options));
    if (!shown?.page) {
        return Object.values(fields)
            .map(value => `<p>${CoreTextUtils.escapeHTML(String(value))}</p>`)
            .join('');
    }

    const { answers, page } = shown;
    // With points, nothing but the page is needed. Whether it was right doesn't matter here.
    const { isTyped, studentanswer } = checkAnswer(
        { lesson: { custom: true }, page, answers, pages: new Map() },
        fields,
    );

    // What is no number yet is no answer to a question for one.
    const typed = studentanswer || String(fields.answer ?? '');
    const answer = isTyped || !studentanswer ? CoreTextUtils.escapeHTML(typed) : studentanswer;
    const label = Translate.instant('addon.mod_lesson.youranswer');

    return `<p><strong>${page.title}</strong></p>${page.contents ?? ''}<p>${label}: ${answer}</p>`;
}

/** Leaves out pages on which nothing was written: choices are quickly made again. */
export const pickWritten = (drafts: LessonDrafts): LessonDrafts =>
    Object.fromEntries(
        Object.entries(drafts).filter(([, fields]) => String(fields?.['answer[text]'] ?? fields?.answer ?? '').trim()),
    );

/** What was written on pages and never sent, with its questions: for who can't open them any more. */
export async function describeDrafts({ lessonid, drafts }: LessonPlaceRow, siteId: string): Promise<string> {
    const pages = pickWritten(CoreTextUtils.parseJSON<LessonDrafts>(drafts ?? '', {}));
    const texts = Object.entries(pages).map(([pageId, fields]) =>
        describe({ lessonid, pageid: Number(pageId), type: TYPE_QUESTION, data: JSON.stringify(fields) }, siteId),
    );

    return (await Promise.all(texts)).join('');
}

/** Without the password, the site says nothing about the work itself. */
function waitForPassword(error: unknown): never {
    const { errorcode, message } = error as CoreWSError;

    throw errorcode === LESSON_ACCESS_REASONS.PASSWORD ? new CoreError(message) : error;
}

import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreAttemptSession } from '@core/features/attempts/classes/session';
import { CoreNetwork } from '@core/services/network';
import { CoreRefusedWork, type RefusedRow } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { TYPE_QUESTION, TYPE_STRUCTURE } from '@core/site-protocol/lesson';
import { ignoreErrors } from '@core/utils/promises';
import type { SiteClock } from '@core/utils/site-clock';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { waitBriefly } from '@core/utils/wait-briefly';
import { LESSON_COMPONENT } from '../component';
import type { JudgedAnswer } from '../judge/tries';
import type { LessonPlaceRow, LessonStepRow } from '../services/database/offline';
import { describeEnd, describeJudgement, getOngoingScoreMessage, getPageViewMessages } from '../services/device-texts';
import { findLastPage } from '../services/last-page';
import { AddonModLesson, type LessonOptions } from '../services/lesson';
import { AddonModLessonOffline } from '../services/lesson-offline';
import {
    AddonModLessonSync,
    FINISHED_LESSONS,
    LESSON_STEPS,
    type LessonSyncResult,
    pickWritten,
} from '../services/lesson-sync';
import { LessonRetakeState } from '../services/retake-state';
import type {
    LessonAccessInfo,
    LessonFinishResult,
    LessonMessage,
    LessonPageData,
    LessonPageFields,
    LessonProcessResult,
    LessonRecord,
    LessonTimer,
} from '../services/types';

/** Milliseconds after which the learner may have gone on elsewhere. */
const PAUSE = 60_000;

/** Of a place that belongs to no attempt any more. */
const NO_RETAKE = -1;

/** A page where somebody has written something, and what stands in its form. */
export interface WrittenPage {
    data: LessonPageData;
    fields: LessonPageFields;
}

/**
 * An attempt at a lesson while somebody makes it. Each page is on the device first, and then goes to the site, which says what
 * comes next. Where it can't be reached, the device does, if the lesson allows it: from then on everything stays here until
 * the learner leaves.
 */
export class PlayedLesson extends CoreAttemptSession {
    lesson!: LessonRecord;
    access!: LessonAccessInfo;

    /** Whether the attempt is made on the device. */
    offline = false;

    /** An answer that the site doesn't have yet, in a lesson that only the site can play. */
    unsent?: LessonStepRow;

    private state?: LessonRetakeState;

    /** What was done elsewhere counts, too. */
    private reading?: Promise<unknown>;

    /** When the site was last asked whether the attempt is still open. */
    private lookedAt = 0;

    /** Refused steps of an earlier walk through the same attempt. They belong to it until the learner answers anew. */
    private leftBehind?: RefusedRow[];

    /** When the attempt began, in seconds. */
    private timestart = 0;

    /** What stands half-written, by page. */
    private drafts: Record<number, LessonPageFields | undefined> = {};

    /** @param isReview Whether somebody looks at a finished attempt. Nothing of that is kept. */
    constructor(
        private readonly courseId: number,
        private readonly cmId: number,
        siteId: string,
        readonly isReview = false,
        private password?: string,
    ) {
        super(siteId);
    }

    /** Finds out where the learner stands. From then on nothing of the lesson is sent beside what they do. */
    async fetchData(): Promise<void> {
        const { cmId, siteId } = this;
        const lesson = (this.lesson = await this.whileOpen(AddonModLesson.getLesson(this.courseId, cmId, { siteId })));

        this.password ??= await AddonModLesson.getStoredPassword(lesson.id, siteId);
        if (!this.isReview) {
            const retried = await this.retryRefused();
            await this.sendWaiting();
            await this.begin(LESSON_COMPONENT, lesson.id, AddonModLessonSync.instance);
            if (retried && (await AddonModLessonOffline.getRefusedSteps(lesson.id, retried.retake, siteId)).length) {
                // The site has refused steps again, so it hasn't come as far as the stored page.
                await AddonModLessonOffline.resetPlace(lesson.id, retried.retake, siteId);
            }
            this.offline = this.canGoOffline && (!CoreNetwork.isOnline() || (await this.hasWaiting()));
        }
        this.access = await this.ask(options => AddonModLesson.getAccessInformation(lesson.id, options));
        this.lookedAt = Date.now();
        if (AddonModLesson.isPasswordProtected(this.access) && this.password !== undefined) {
            // Only those who know it see how the lesson works.
            this.lesson = await this.ask(options => AddonModLesson.getLessonWithPassword(lesson.id, options));
        }
    }

    /**
     * Begins the attempt, or goes on where it was left. Resolves with the page to show and what the site says to it, and with
     * nothing when the attempt has come to its end: then the learner decides whether there is another one.
     */
    async launch(): Promise<{ pageId: number; messages: LessonMessage[] } | undefined> {
        const { access, lesson, password, siteId } = this;
        const place = await AddonModLessonOffline.getPlace(lesson.id, siteId);
        if (place?.retake !== access.attemptscount) {
            return undefined;
        }

        this.drafts = CoreTextUtils.parseJSON(place.drafts ?? '', {});
        const steps = await AddonModLessonOffline.getRetakeAttempts(lesson.id, access.attemptscount, siteId);
        if (!this.canGoOffline) {
            [this.unsent] = steps;
        }

        const seen = access.lastpageseen > 0 ? access.lastpageseen : access.firstpageid;
        const pageId = this.unsent?.pageid ?? place.pageid ?? (findLastPage(lesson, access, steps, place) || seen);
        let messages: LessonMessage[] = [];

        if (!this.offline) {
            await this.ask(async options => {
                if (!this.offline) {
                    // Who goes on keeps the time, also behind the last page.
                    const from = pageId < 0 ? seen : pageId;
                    messages = await AddonModLesson.launchRetake(lesson.id, { password, pageId: from, siteId });
                    // Travels with the page.
                    this.reading = ignoreErrors(AddonModLesson.readRetake(lesson.id, access.attemptscount, options));
                }

                return true;
            });
        }

        // Time that has passed since a download is nobody's.
        const now = Math.floor((await CoreSites.getSite(siteId)).clock.now() / 1000);
        this.timestart = (this.offline ? place.timestart : await this.readStart()) || now;

        return { pageId: pageId || access.firstpageid, messages };
    }

    /** When the time is up, in seconds. 0 without a limit: teachers have none. */
    get endTime(): number {
        const { access, isReview, lesson, timestart } = this;

        return lesson.timelimit && !access.canmanage && !isReview ? timestart + lesson.timelimit : 0;
    }

    async readPage(pageId: number): Promise<LessonPageData> {
        const { lesson, isReview: review } = this;
        const data = await this.ask(options => AddonModLesson.getPageData(lesson.id, pageId, { ...options, review }));
        if (!this.offline || !data.page) {
            return data;
        }

        const state = await this.getState();

        return {
            ...data,
            newpageid: 0,
            progress: state.getProgress(),
            ongoingscore: getOngoingScoreMessage(state),
            messages: getPageViewMessages(state, data.page),
        };
    }

    /** Asks the site what time it is there. */
    async hearClock(pageId: number, clock: SiteClock): Promise<void> {
        const { cmId, lesson, password, siteId } = this;
        const options = { cmId, password, siteId, readingStrategy: ReadingStrategy.ONLY_NETWORK };
        const sentAt = Date.now();

        // It notes when somebody looks at a page.
        await AddonModLesson.getPageData(lesson.id, pageId, options);
        const { lessontime } = (await AddonModLesson.getTimers(lesson.id, options)).at(-1) ?? {};
        if (lessontime && !clock.isSure) {
            clock.hear(lessontime * 1000, sentAt);
        }
    }

    async readMenu(): Promise<{ id: number; title: string }[]> {
        const pages = await this.ask(options => AddonModLesson.getPages(this.lesson.id, options));

        return pages.map(({ page }) => page).filter(({ displayinmenublock }) => displayinmenublock);
    }

    /** What stood half-written on the page when it was left. */
    getDraft(pageId: number): LessonPageFields | undefined {
        const { drafts, unsent } = this;

        return unsent?.pageid === pageId ? CoreTextUtils.parseJSON(unsent.data, {}) : drafts[pageId];
    }

    async keepDraft(pageId: number, draft: LessonPageFields): Promise<void> {
        this.drafts[pageId] = draft;
        await this.keepPlace(pageId);
    }

    /** Remembers where the learner is, for when the app ends. */
    async keepPlace(pageId: number | null): Promise<void> {
        if (this.isReview) {
            return;
        }

        await AddonModLessonOffline.setPlace(
            {
                lessonid: this.lesson.id,
                retake: this.access.attemptscount,
                timestart: this.timestart,
                pageid: pageId,
                drafts: JSON.stringify(this.drafts),
            },
            this.siteId,
        );
    }

    /**
     * Takes what was answered on a page, or the button that was chosen there. Rejects with a `CoreNetworkError` when the site
     * has to say what comes next: the answer is on the device then, and `process` tries again to send it.
     */
    async process(data: LessonPageData, fields: LessonPageFields): Promise<LessonProcessResult> {
        const { lesson, password, siteId } = this;
        const page = data.page!;
        if (this.isReview) {
            return AddonModLesson.processPageOnline(lesson.id, page.id, fields, { password, siteId, review: true });
        }

        if (!this.offline && Math.abs(Date.now() - this.lookedAt) > PAUSE) {
            // The site would take the answer for the first one of another attempt. Whoever sends it reads this.
            await ignoreErrors(this.ask(options => AddonModLesson.getAccessInformation(lesson.id, options)));
        }
        this.lookedAt = Date.now();

        if (this.unsent?.type === TYPE_STRUCTURE) {
            // Another button may have been chosen.
            await AddonModLessonSync.discard(LESSON_STEPS.table, this.unsent, siteId);
            this.unsent = undefined;
        } else if (this.unsent?.pageid !== page.id) {
            // The answer to another page waits by itself.
            this.unsent = undefined;
        }

        const { state, judged } = await this.judge(data, fields);
        if (state && judged?.noanswer) {
            return this.describe(state, judged);
        }
        if (!this.offline || judged?.isRecorded) {
            const step = (this.unsent ??= await this.store(data, fields, state, judged));
            const sent = this.offline ? undefined : await this.deliver(step);

            if (judged?.isRecorded) {
                state?.add(data, judged);
            }
            if (sent) {
                return sent.step ?? this.recall(data, fields, step);
            }
        }
        if (!state || !judged) {
            throw new CoreNetworkError();
        }

        this.offline = true;
        this.unsent = undefined;

        return this.describe(state, judged, page.type === TYPE_QUESTION);
    }

    /** @param written What stands there when the time is up: it isn't lost because nobody has tapped the button. */
    async finish(outOfTime = false, written?: WrittenPage): Promise<LessonFinishResult> {
        const { access, lesson, password, siteId } = this;
        if (this.isReview) {
            return AddonModLesson.finishRetakeOnline(lesson.id, false, { password, siteId, review: true });
        }

        if (written) {
            const { state, judged } = await this.judge(written.data, written.fields);
            if (!judged || judged.isRecorded) {
                await this.store(written.data, written.fields, state, judged);
            }
            if (judged?.isRecorded) {
                state?.add(written.data, judged);
            }
        }

        const row = await AddonModLessonOffline.finishRetake(
            {
                lessonid: lesson.id,
                retake: access.attemptscount,
                courseid: this.courseId,
                outoftime: Number(outOfTime),
            },
            siteId,
        );
        await this.leavePlace();
        if ((await AddonModLessonOffline.getRetakeAttempts(lesson.id, access.attemptscount, siteId)).length) {
            // What waits goes first.
            this.close();
        }

        const sent = this.offline
            ? undefined
            : await AddonModLessonSync.deliverForAnswer(FINISHED_LESSONS, row, siteId);
        if (sent?.end) {
            // It is offered here.
            await ignoreErrors(AddonModLessonOffline.deleteRetakeFinishedInSync(lesson.id, siteId));
        }

        const state = sent?.end || !this.canGoOffline ? undefined : await ignoreErrors(this.getState());
        const end = sent?.end ?? (state ? describeEnd(state, outOfTime) : { data: {}, messages: [] });

        return { ...end, offline: !sent };
    }

    /** What stands half-written on other pages is there again in the next attempt, and can be read where there is none. */
    private async leavePlace(): Promise<void> {
        const { lesson, siteId } = this;
        const drafts = pickWritten(this.drafts);

        await (Object.keys(drafts).length
            ? AddonModLessonOffline.setPlace(
                  { lessonid: lesson.id, retake: NO_RETAKE, timestart: 0, pageid: 0, drafts: JSON.stringify(drafts) },
                  siteId,
              )
            : AddonModLessonOffline.deletePlace(lesson.id, siteId));
    }

    private get canGoOffline(): boolean {
        return !this.isReview && AddonModLesson.isLessonOffline(this.lesson);
    }

    private get readOptions(): LessonOptions {
        const { cmId, password, siteId } = this;
        const readingStrategy = this.offline ? ReadingStrategy.PREFER_CACHE : ReadingStrategy.ONLY_NETWORK;

        return { cmId, password, siteId, readingStrategy };
    }

    /** Goes on without the site when it can't be reached. Nobody waits for a dead network. */
    private async ask<Answer>(read: (options: LessonOptions) => Promise<Answer>): Promise<Answer> {
        const answer = read(this.readOptions);
        if (this.offline || !this.canGoOffline) {
            return this.whileOpen(answer);
        }

        try {
            const inTime = await this.whileOpen(waitBriefly(answer, await CoreSites.getSite(this.siteId)));
            if (inTime !== undefined) {
                return inTime;
            }
        } catch (error) {
            if (this.isClosed || isRefusedBySite(error)) {
                throw error;
            }
        }

        this.offline = true;

        return this.whileOpen(read(this.readOptions));
    }

    /** Gives nothing when only the site can do it, as long as it can be reached. */
    private async judge(
        data: LessonPageData,
        fields: LessonPageFields,
    ): Promise<{ state?: LessonRetakeState; judged?: JudgedAnswer }> {
        if (!this.canGoOffline) {
            return {};
        }

        try {
            const state = await this.getState();

            return { state, judged: state.judge(data, fields) };
        } catch (error) {
            if (this.offline) {
                throw error;
            }

            return {};
        }
    }

    private async getState(): Promise<LessonRetakeState> {
        return (this.state ??= await this.readState());
    }

    private async readState(): Promise<LessonRetakeState> {
        const { access, cmId, lesson, password, reading, siteId } = this;
        await (reading && waitBriefly(reading, await CoreSites.getSite(siteId)));

        return LessonRetakeState.read(lesson, access, { cmId, password, siteId });
    }

    private async store(
        { page }: LessonPageData,
        fields: LessonPageFields,
        state?: LessonRetakeState,
        judged?: JudgedAnswer,
    ): Promise<LessonStepRow> {
        const { access, courseId, leftBehind, lesson, siteId } = this;
        const { id, type } = page!;
        if (leftBehind && type === TYPE_QUESTION) {
            this.leftBehind = undefined;
            await AddonModLessonOffline.leaveBehind(leftBehind, siteId);
        }
        const step = await AddonModLessonOffline.processPage(
            {
                lessonid: lesson.id,
                retake: access.attemptscount,
                pageid: id,
                courseid: courseId,
                type,
                data: JSON.stringify(fields),
                tries: state?.countTries(id) ?? (await this.countTriesOnSite(id)),
                newpageid: judged?.newpageid ?? null,
                correct: Number(judged?.correctanswer ?? false),
                answerid: judged?.answerid ?? 0,
                useranswer: judged ? JSON.stringify(judged.userresponse) : null,
            },
            siteId,
        );

        // When the app ends now, nobody answers it twice.
        delete this.drafts[id];
        await this.keepPlace(judged ? judged.newpageid || id : null);

        return step;
    }

    private async countTriesOnSite(pageId: number): Promise<number> {
        await this.reading;
        const options = { siteId: this.siteId, readingStrategy: ReadingStrategy.PREFER_CACHE };
        const { attemptscount } = this.access;
        const attempts = await ignoreErrors(
            AddonModLesson.getQuestionsAttemptsOnline(this.lesson.id, attemptscount, options),
            [],
        );

        return attempts.filter(({ pageid }) => pageid === pageId).length;
    }

    /** Resolves with what the site says, or nothing when it can't be reached. */
    private async deliver(step: LessonStepRow): Promise<Partial<LessonSyncResult> | undefined> {
        try {
            const sent = await AddonModLessonSync.deliverForAnswer(LESSON_STEPS, step, this.siteId);
            if (sent) {
                this.unsent = undefined;
            }

            return sent;
        } catch (error) {
            // It still stands on the page.
            this.unsent = undefined;
            await this.keepDraft(step.pageid, CoreTextUtils.parseJSON(step.data, {}));

            throw error;
        }
    }

    /** The site had the answer already, and its words to it got lost: they are found out here, with all that was known then. */
    private async recall(
        data: LessonPageData,
        fields: LessonPageFields,
        { tries }: LessonStepRow,
    ): Promise<LessonProcessResult> {
        const state = await this.readState();

        return this.describe(state, state.judge(data, fields, tries));
    }

    private describe(state: LessonRetakeState, judged: JudgedAnswer, isQuestion = true): LessonProcessResult {
        const { feedback, hasNoResponse, messages } = isQuestion
            ? describeJudgement(state, judged)
            : { feedback: '', hasNoResponse: true, messages: [] };

        return {
            newpageid: judged.newpageid,
            inmediatejump: !feedback,
            nodefaultresponse: hasNoResponse,
            feedback,
            messages,
            attemptsremaining: judged.attemptsremaining,
            correctanswer: judged.correctanswer,
            noanswer: judged.noanswer,
            isessayquestion: judged.isessayquestion,
            maxattemptsreached: judged.maxattemptsreached,
            ongoingscore: getOngoingScoreMessage(state),
            progress: state.getProgress(),
            displaymenu: false,
        };
    }

    private async readStart(): Promise<number> {
        const { access, lesson } = this;
        if (!lesson.timelimit || access.canmanage) {
            return 0;
        }

        const timers = await this.ask<LessonTimer[]>(options => AddonModLesson.getTimers(lesson.id, options));

        return timers.at(-1)?.starttime ?? 0;
    }

    /**
     * Queues the refused steps of the attempt again when the learner continues after them: otherwise only the remaining
     * questions would be graded. If the attempt had come to its end, that is sent too. Resolves with the stored place if any
     * steps were queued.
     */
    private async retryRefused(): Promise<LessonPlaceRow | undefined> {
        const { lesson, siteId } = this;
        const place = await AddonModLessonOffline.getPlace(lesson.id, siteId);
        if (!place || place.retake === NO_RETAKE) {
            return undefined;
        }

        const ofLesson = { component: AddonModLessonSync.component, syncid: String(lesson.id) };
        const refused = (await CoreRefusedWork.getAll(siteId, ofLesson)).find(
            // After a teacher has deleted an attempt, the steps have a higher number than the one that is made now.
            ({ rows, whole }) =>
                Number(whole) >= place.retake && rows.some(({ source }) => source === LESSON_STEPS.table),
        );
        if (!refused) {
            return undefined;
        }
        if (place.pageid === 0 || (await AddonModLessonSync.isAnsweredAgain(refused.rows, siteId))) {
            // The learner starts from the beginning.
            this.leftBehind = refused.rows;

            return undefined;
        }
        for (const { source, row } of refused.rows) {
            await CoreRefusedWork.allow(source, JSON.parse(row) as object, siteId);
        }

        return place;
    }

    /** What waits from an earlier visit goes first. */
    private async sendWaiting(): Promise<void> {
        if (CoreNetwork.isOnline() && (await this.hasWaiting())) {
            const sending = AddonModLessonSync.syncLesson(this.lesson.id, false, this.siteId);
            await ignoreErrors(waitBriefly(sending, await CoreSites.getSite(this.siteId)));
        }
    }

    private hasWaiting(): Promise<boolean> {
        return this.whileOpen(AddonModLessonSync.hasWork(this.lesson.id, this.siteId));
    }
}

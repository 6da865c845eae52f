import { Injectable } from '@angular/core';
import { CoreFile } from '@core/services/file';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CorePath } from '@core/singletons/path';
import { makeSingleton } from '@core/singletons/singletons';
import { parseQuestionFieldName } from '@core/site-protocol/question';
import { sameAtKeyMissingIsBlank } from '@core/utils/compare';
import { isTrueOrOne } from '@core/utils/values';
import { QUESTION_ANSWERS_TABLE_NAME, QUESTION_TABLE_NAME } from './database/question';
import { getState } from './states';
import type { AttemptQuestion, QuestionAnswersMap, QuestionStateInfo } from './types';

/** The state of a question with the answers that wait on the device. */
export type StoredQuestion = {
    component: string;
    componentid: number;
    attemptid: number;
    slot: number;
    state: string;
};

/** An answer that waits on the device. */
export type StoredAnswer = {
    component: string;
    componentid: number;
    attemptid: number;
    userid: number;
    questionslot: number;

    /** With the question's prefix. */
    name: string;
    value: string;

    /** Seconds. */
    timemodified: number;
};

/** Reads what the site says about questions, and keeps their answers until the site has them. */
@Injectable({ providedIn: 'root' })
export class CoreQuestionProvider {
    /** What the files of questions belong to when nobody says otherwise. */
    static readonly COMPONENT = 'CoreQuestion';

    /** Prepares questions as the site sent them, in place. */
    parseQuestions(questions: AttemptQuestion[]): AttemptQuestion[] {
        for (const question of questions) {
            if (!question.questionnumber && typeof question.number === 'number') {
                question.questionnumber = String(question.number);
            }
            if (question.settings) {
                question.parsedSettings = CoreTextUtils.parseJSON<AttemptQuestion['parsedSettings']>(
                    question.settings,
                    null,
                );
            }
        }

        return questions;
    }

    /** There is a record for every name. */
    getState(name: string): QuestionStateInfo {
        return getState(name);
    }

    /** -1 for fields that belong to no question. */
    getQuestionSlotFromName(name: string): number {
        return parseQuestionFieldName(name)?.slot ?? -1;
    }

    removeQuestionPrefix(name: string): string {
        return parseQuestionFieldName(name)?.name ?? name;
    }

    /** Whether a name without prefix tells something about the question, and not what the answer is. */
    isExtraAnswer(name: string): boolean {
        return /^[:-]/.test(name);
    }

    /** Names without prefix. */
    getBasicAnswers<Answers extends QuestionAnswersMap>(answers: Answers): Answers {
        return Object.fromEntries(Object.entries(answers).filter(([name]) => !this.isExtraAnswer(name))) as Answers;
    }

    getBasicAnswersFromArray(answers: StoredAnswer[]): StoredAnswer[] {
        return answers.filter(({ name }) => !this.isExtraAnswer(this.removeQuestionPrefix(name)));
    }

    /** Whether both hold the same answers, whatever else they hold. */
    compareAllAnswers(previous: QuestionAnswersMap, next: QuestionAnswersMap): boolean {
        return Object.keys({ ...previous, ...next }).every(
            name =>
                this.isExtraAnswer(name) ||
                sameAtKeyMissingIsBlank(previous, next, name) ||
                isSameTick(previous[name], next[name]),
        );
    }

    convertAnswersArrayToObject(answers: StoredAnswer[], removePrefix = false): Record<string, string> {
        return Object.fromEntries(
            answers.map(({ name, value }) => [removePrefix ? this.removeQuestionPrefix(name) : name, value]),
        );
    }

    /** Names a question among all questions of the component, now and when its answers are sent. */
    getQuestionComponentId(question: Pick<AttemptQuestion, 'slot'>, componentId: string | number): string {
        return `${componentId}_${question.slot}`;
    }

    /** Where the files of an answer wait. */
    getQuestionFolder(
        type: string,
        component: string,
        questionComponentId: string | number,
        siteId = CoreSites.getCurrentSiteId(),
    ): string {
        return CorePath.concatenatePaths(
            CoreFile.getUnsentFolder(siteId),
            this.getQuestionFolderName(type, component, questionComponentId),
        );
    }

    /** The same below `CoreFile.getUnsentFolder`. */
    getQuestionFolderName(type: string, component: string, questionComponentId: string | number): string {
        return `offlinequestion/${type}/${component}/${questionComponentId}`;
    }

    async saveQuestion(
        component: string,
        componentId: number,
        attemptId: number,
        _userId: number,
        question: Pick<AttemptQuestion, 'slot'>,
        state: string,
        siteId?: string,
    ): Promise<void> {
        const row: StoredQuestion = {
            component,
            componentid: componentId,
            attemptid: attemptId,
            slot: question.slot,
            state,
        };

        await (await CoreSites.getSiteDb(siteId)).insertRecord(QUESTION_TABLE_NAME, row);
    }

    /** Keeps all of them or none. Names have their prefixes, the time is in seconds. */
    async saveAnswers(
        component: string,
        componentId: number,
        attemptId: number,
        userId: number,
        answers: QuestionAnswersMap,
        timeModified = CoreTimeUtils.timestamp(),
        siteId?: string,
    ): Promise<void> {
        const rows = Object.entries(answers).map(([name, value]): StoredAnswer => ({
            component,
            componentid: componentId,
            attemptid: attemptId,
            userid: userId,
            questionslot: this.getQuestionSlotFromName(name),
            name,
            // As the site reads them: it takes "false" for a box that is ticked.
            value: String(typeof value === 'boolean' ? Number(value) : value),
            timemodified: timeModified,
        }));

        if (rows.length) {
            await (await CoreSites.getSiteDb(siteId)).insertRecords(QUESTION_ANSWERS_TABLE_NAME, rows);
        }
    }

    /** Rejects when there is none. */
    async getQuestion(component: string, attemptId: number, slot: number, siteId?: string): Promise<StoredQuestion> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecord<StoredQuestion>(QUESTION_TABLE_NAME, { component, attemptid: attemptId, slot });
    }

    async getAttemptQuestions(component: string, attemptId: number, siteId?: string): Promise<StoredQuestion[]> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecords<StoredQuestion>(QUESTION_TABLE_NAME, { component, attemptid: attemptId });
    }

    /** Rejects when there is none. */
    async getAnswer(component: string, attemptId: number, name: string, siteId?: string): Promise<StoredAnswer> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecord<StoredAnswer>(QUESTION_ANSWERS_TABLE_NAME, { component, attemptid: attemptId, name });
    }

    async getAttemptAnswers(component: string, attemptId: number, siteId?: string): Promise<StoredAnswer[]> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecords<StoredAnswer>(QUESTION_ANSWERS_TABLE_NAME, { component, attemptid: attemptId });
    }

    /** @param filter Leaves out what is no answer, see `isExtraAnswer`. */
    async getQuestionAnswers(
        component: string,
        attemptId: number,
        slot: number,
        filter = false,
        siteId?: string,
    ): Promise<StoredAnswer[]> {
        const db = await CoreSites.getSiteDb(siteId);
        const answers = await db.getRecords<StoredAnswer>(QUESTION_ANSWERS_TABLE_NAME, {
            component,
            attemptid: attemptId,
            questionslot: slot,
        });

        return filter ? this.getBasicAnswersFromArray(answers) : answers;
    }

    async removeQuestion(component: string, attemptId: number, slot: number, siteId?: string): Promise<void> {
        await this.remove(QUESTION_TABLE_NAME, { component, attemptid: attemptId, slot }, siteId);
    }

    async removeQuestionAnswers(component: string, attemptId: number, slot: number, siteId?: string): Promise<void> {
        const conditions = { component, attemptid: attemptId, questionslot: slot };

        await this.remove(QUESTION_ANSWERS_TABLE_NAME, conditions, siteId);
    }

    /** @param name With its prefix. */
    async removeAnswer(component: string, attemptId: number, name: string, siteId?: string): Promise<void> {
        await this.remove(QUESTION_ANSWERS_TABLE_NAME, { component, attemptid: attemptId, name }, siteId);
    }

    async removeAttemptQuestions(component: string, attemptId: number, siteId?: string): Promise<void> {
        await this.remove(QUESTION_TABLE_NAME, { component, attemptid: attemptId }, siteId);
    }

    async removeAttemptAnswers(component: string, attemptId: number, siteId?: string): Promise<void> {
        await this.remove(QUESTION_ANSWERS_TABLE_NAME, { component, attemptid: attemptId }, siteId);
    }

    private async remove(table: string, conditions: object, siteId?: string): Promise<void> {
        await (await CoreSites.getSiteDb(siteId)).deleteRecords(table, conditions);
    }
}

export const CoreQuestion = makeSingleton(CoreQuestionProvider);

/** What one side holds as true or false is 1 or 0 once it was stored. */
function isSameTick(previous: unknown, next: unknown): boolean {
    return (
        previous !== undefined &&
        next !== undefined &&
        (typeof previous === 'boolean' || typeof next === 'boolean') &&
        isTrueOrOne(previous) === isTrueOrOne(next)
    );
}

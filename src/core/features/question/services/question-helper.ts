import { type EventEmitter, Injectable } from '@angular/core';
import type { FileEntry } from '@core/native/file-system';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreDomUtils } from '@core/services/utils/dom';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreQuestion } from './question';
import { CoreQuestionDelegate } from './question-delegate';
import * as answers from './question-helper/answers';
import * as parts from './question-helper/behaviour-parts';
import * as correctness from './question-helper/correctness';
import * as files from './question-helper/files';
import { extractQuestionScripts } from './question-helper/scripts';
import type { AttemptQuestion, QuestionAnswersMap, QuestionAttachment, QuestionHiddenInput } from './types';

/** In milliseconds. A page whose questions all fail tells it once. */
const TIME_BETWEEN_ERRORS = 500;

/**
 * Takes the site's HTML of questions apart, reads the answers from a page's form, and looks after the files of both.
 *
 * What the app shows with its own controls moves from a question's `html` into its record.
 */
@Injectable({ providedIn: 'root' })
export class CoreQuestionHelperProvider {
    private lastErrorShown = 0;

    // What behaviours add to a question.

    addBehaviourButton(question?: AttemptQuestion, button?: HTMLInputElement | null): void {
        parts.addBehaviourButton(question, button);
    }

    /** Collects buttons, unless the app can't send the answer. They stay in the HTML. */
    extractQbehaviourButtons(question: AttemptQuestion, selector = '.im-controls input[type="submit"]'): void {
        parts.extractQbehaviourButtons(question, selector);
    }

    /** Collects how sure of the answer one can be. False when the question doesn't ask. They stay in the HTML. */
    extractQbehaviourCBM(question: AttemptQuestion): boolean {
        return parts.extractQbehaviourCBM(question);
    }

    /** Takes out the button that begins another try. It stands in the feedback or the info box. */
    extractQbehaviourRedoButton(question: AttemptQuestion): void {
        parts.extractQbehaviourRedoButton(question);
    }

    /** Takes a button out of one of the question's texts. False when there is none. */
    searchBehaviourButton(question: AttemptQuestion, field: parts.QuestionHtmlField, selector: string): boolean {
        return parts.searchBehaviourButton(question, field, selector);
    }

    /** Takes out the field that tells the site that the learner had the question on the screen. */
    extractQbehaviourSeenInput(question: AttemptQuestion): boolean {
        return parts.extractQbehaviourSeenInput(question);
    }

    /** Moves the last match outside of the question's content into a field of the record. */
    extractQuestionLastElementNotInContent(
        question: AttemptQuestion,
        selector: string,
        field: parts.QuestionHtmlField,
    ): void {
        parts.extractQuestionLastElementNotInContent(question, selector, field);
    }

    /** Moves number, state and mark into `infoHtml`. */
    extractQuestionInfoBox(question: AttemptQuestion, selector: string): void {
        parts.extractQuestionLastElementNotInContent(question, selector, 'infoHtml');
    }

    /** Takes out the scripts, but formulas, and reads what they start the question with. */
    extractQuestionScripts(question: AttemptQuestion, usageId?: number): void {
        extractQuestionScripts(question, usageId);
    }

    // Right and wrong.

    replaceCorrectnessClasses(element: HTMLElement): void {
        correctness.replaceCorrectnessClasses(element);
    }

    replaceFeedbackClasses(element: HTMLElement): void {
        correctness.replaceFeedbackClasses(element);
    }

    treatCorrectnessIcons(element: HTMLElement): void {
        correctness.treatCorrectnessIcons(element);
    }

    /** Lets the icons of a question that is shown open their feedback. Call it once. */
    treatCorrectnessIconsClicks(
        element: HTMLElement,
        component?: string,
        componentId?: string | number,
        contextLevel?: string,
        contextInstanceId?: number,
        courseId?: number,
    ): void {
        correctness.treatCorrectnessIconsClicks(element, {
            component,
            componentId,
            filter: true,
            contextLevel,
            instanceId: contextInstanceId,
            courseId,
        });
    }

    /** Marks a question's state in lists. */
    getQuestionStateClass(name: string): string {
        return name && CoreQuestion.getState(name).class;
    }

    /**
     * Tells that a question can't be shown.
     *
     * @param error A language key.
     */
    showComponentError(onAbort?: EventEmitter<void>, error?: string): void {
        const now = Date.now();
        if (now - this.lastErrorShown > TIME_BETWEEN_ERRORS) {
            this.lastErrorShown = now;
            void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_quiz.errorparsequestions', true);
        }

        onAbort?.emit();
    }

    // Answers.

    /** All answers of a page by their full names, from the fields themselves, but for questions that aren't ready yet. */
    getAnswersFromForm(form?: HTMLFormElement | null): QuestionAnswersMap {
        return answers.getAnswersFromForm(form);
    }

    /** The names of all fields, without prefix. */
    getAllInputNamesFromHtml(html: string): Record<string, true> {
        return answers.getAllInputNamesFromHtml(html);
    }

    /** Reads the answers that wait on the device into `localAnswers`. */
    loadLocalAnswers(question: AttemptQuestion, component: string, attemptId: number): Promise<void> {
        return answers.loadLocalAnswers(question, component, attemptId);
    }

    /** Fills the fields of the question's HTML with `localAnswers`. */
    loadLocalAnswersInHtml(question: AttemptQuestion): void {
        answers.loadLocalAnswersInHtml(question);
    }

    /** Lets the types change a page's answers in place before they are sent or, with `offline`, kept on the device. */
    prepareAnswers(
        questions: AttemptQuestion[],
        answersMap: QuestionAnswersMap,
        offline: boolean,
        component: string,
        componentId: string | number,
        siteId?: string,
    ): Promise<QuestionAnswersMap> {
        return answers.prepareAnswers(questions, answersMap, offline, component, componentId, siteId);
    }

    getQuestionSequenceCheckFromHtml(html?: string): QuestionHiddenInput | undefined {
        return answers.getQuestionSequenceCheckFromHtml(html);
    }

    /** Lets go of what the form held. Call it when a page has been saved. */
    async clearTmpData(
        questions: AttemptQuestion[] | undefined,
        component: string,
        componentId: string | number,
    ): Promise<void> {
        await Promise.all(
            (questions ?? []).map(question => CoreQuestionDelegate.clearTmpData(question, component, componentId)),
        );
    }

    // Files.

    /** @param html The list of an answer's files, and nothing else. */
    getQuestionAttachmentsFromHtml(html: string): QuestionAttachment[] {
        return files.getQuestionAttachmentsFromHtml(html);
    }

    /** Whether a text has files of a draft area of the current site. */
    hasDraftFileUrls(html: string): boolean {
        return files.hasDraftFileUrls(html);
    }

    /** The files of an answer that the site has. */
    getResponseFileAreaFiles(question: AttemptQuestion, areaName: string): RemoteFileInfo[] {
        return question.responsefileareas?.find(({ area }) => area === areaName)?.files ?? [];
    }

    /** The files of an answer that wait on the device. Rejects when there never were any. */
    getStoredQuestionFiles(
        question: AttemptQuestion,
        component: string,
        componentId: string | number,
        siteId?: string,
    ): Promise<FileEntry[]> {
        return files.getStoredQuestionFiles(question, component, componentId, siteId);
    }

    async deleteStoredQuestionFiles(
        question: AttemptQuestion,
        component: string,
        componentId: string | number,
        siteId?: string,
    ): Promise<void> {
        await files.deleteStoredQuestionFiles(question, component, componentId, siteId);
    }

    /** Downloads what a question needs without a connection. Rejects as soon as a file fails. */
    async prefetchQuestionFiles(
        question: AttemptQuestion,
        component?: string,
        componentId?: string | number,
        siteId?: string,
        usageId?: number,
    ): Promise<void> {
        await files.prefetchQuestionFiles(question, component, componentId, siteId, usageId);
    }
}

export const CoreQuestionHelper = makeSingleton(CoreQuestionHelperProvider);

import { Injectable, type Type } from '@angular/core';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreQuestionDefaultHandler } from '../classes/base-question-handler';
import type { AttemptQuestion, QuestionAnswersMap } from './types';

/**
 * Teaches the app one type of question. What is left out is answered as `CoreQuestionBaseHandler` does.
 *
 * `answers` have no prefix unless it says so. Responses are judged with 1 for yes, 0 for no, and -1 where the app can't tell.
 */
export interface QuestionTypeHandler extends DelegateHandler {
    /** "qtype_" and the site's name of the type. */
    type: string;

    /** Made from `CoreQuestionBaseComponent`. Without one the type can't be shown. */
    getComponent?(question: AttemptQuestion): Type<unknown> | undefined | Promise<Type<unknown> | undefined>;

    /** The behaviour that questions of this type have, whatever the activity prefers. */
    getBehaviour?(question: AttemptQuestion, preferredBehaviour: string): string;

    /** A language key that says why the app can't send an answer to the question. */
    getPreventSubmitMessage?(question: AttemptQuestion): string | undefined;

    /** What is wrong with the answers. `onlineError` is what the site said of those that it had. */
    getValidationError?(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        onlineError?: string,
    ): string | undefined;

    isCompleteResponse?(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        component: string,
        componentId: string | number,
    ): number;

    isGradableResponse?(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        component: string,
        componentId: string | number,
    ): number;

    isSameResponse?(
        question: AttemptQuestion,
        previousAnswers: QuestionAnswersMap,
        newAnswers: QuestionAnswersMap,
        component: string,
        componentId: string | number,
    ): boolean;

    /**
     * Changes the answers in place before they are sent or, with `offline`, kept on the device.
     *
     * @param answers Those of the whole page, with their prefixes.
     */
    prepareAnswers?(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        offline: boolean,
        component: string,
        componentId: string | number,
        siteId?: string,
    ): void | Promise<void>;

    /** Changes answers that were kept on the device in place before they are sent. */
    prepareSyncData?(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        component: string,
        componentId: string | number,
        siteId?: string,
    ): void | Promise<void>;

    /** Deletes what the type itself has kept on the device for the answer, such as files. */
    deleteOfflineData?(
        question: AttemptQuestion,
        component: string,
        componentId: string | number,
        siteId?: string,
    ): void | Promise<void>;

    /** Lets go of what the form held. The answers have been saved. */
    clearTmpData?(question: AttemptQuestion, component: string, componentId: string | number): void | Promise<void>;

    /** Whether answers to a question that had this sequence check can still be sent. */
    validateSequenceCheck?(question: AttemptQuestion, offlineSequenceCheck?: string): boolean;

    /** Files that the question needs without a connection, besides those in its HTML. */
    getAdditionalDownloadableFiles?(question: AttemptQuestion, usageId?: number): RemoteFileInfo[] | undefined;
}

/** Knows the types of questions that the app can show. Types without a handler are answered by the default one. */
@Injectable({ providedIn: 'root' })
export class CoreQuestionDelegateService extends CoreDelegate<QuestionTypeHandler> {
    protected override readonly handlerNameProperty = 'type';
    protected override readonly featurePrefix = 'CoreQuestionDelegate_';
    protected override readonly defaultHandler: QuestionTypeHandler = CoreQuestionDefaultHandler.instance;

    constructor() {
        super('CoreQuestionDelegate');
    }

    getTypeName(question: Pick<AttemptQuestion, 'type'>): string {
        return `qtype_${question.type}`;
    }

    /** @param type Without prefix. */
    isQuestionSupported(type: string): boolean {
        return this.hasHandler(this.getTypeName({ type }), true);
    }

    /** Resolves with nothing when the question can't be shown. */
    async getComponent(question: AttemptQuestion): Promise<Type<unknown> | undefined> {
        if (!this.hasHandler(this.getTypeName(question))) {
            await untilSitePluginsLoaded();
        }

        return this.ask(question, 'getComponent', []);
    }

    getBehaviour(question: AttemptQuestion, preferredBehaviour: string): string {
        return this.ask<string>(question, 'getBehaviour', [preferredBehaviour]) || preferredBehaviour;
    }

    getPreventSubmitMessage(question: AttemptQuestion): string | undefined {
        return this.ask(question, 'getPreventSubmitMessage', []);
    }

    getValidationError(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        onlineError?: string,
    ): string | undefined {
        return this.ask(question, 'getValidationError', [answers, onlineError]);
    }

    isCompleteResponse(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        component: string,
        componentId: string | number,
    ): number {
        return this.ask(question, 'isCompleteResponse', [answers, component, componentId]) ?? -1;
    }

    isGradableResponse(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        component: string,
        componentId: string | number,
    ): number {
        return this.ask(question, 'isGradableResponse', [answers, component, componentId]) ?? -1;
    }

    isSameResponse(
        question: AttemptQuestion,
        previousAnswers: QuestionAnswersMap,
        newAnswers: QuestionAnswersMap,
        component: string,
        componentId: string | number,
    ): boolean {
        return !!this.ask(question, 'isSameResponse', [previousAnswers, newAnswers, component, componentId]);
    }

    /** @param answers Those of the whole page, with their prefixes. They are changed in place. */
    async prepareAnswersForQuestion(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        offline: boolean,
        component: string,
        componentId: string | number,
        siteId?: string,
    ): Promise<void> {
        await this.ask(question, 'prepareAnswers', [answers, offline, component, componentId, siteId]);
    }

    /** @param answers Changed in place. */
    async prepareSyncData(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        component: string,
        componentId: string | number,
        siteId?: string,
    ): Promise<void> {
        await this.ask(question, 'prepareSyncData', [answers, component, componentId, siteId]);
    }

    async deleteOfflineData(
        question: AttemptQuestion,
        component: string,
        componentId: string | number,
        siteId?: string,
    ): Promise<void> {
        await this.ask(question, 'deleteOfflineData', [component, componentId, siteId]);
    }

    async clearTmpData(question: AttemptQuestion, component: string, componentId: string | number): Promise<void> {
        await this.ask(question, 'clearTmpData', [component, componentId]);
    }

    /** Whether answers to a question that had this sequence check can still be sent. */
    validateSequenceCheck(question: AttemptQuestion, offlineSequenceCheck?: string): boolean {
        return !!this.ask(question, 'validateSequenceCheck', [offlineSequenceCheck]);
    }

    getAdditionalDownloadableFiles(question: AttemptQuestion, usageId?: number): RemoteFileInfo[] {
        return this.ask<RemoteFileInfo[]>(question, 'getAdditionalDownloadableFiles', [usageId]) ?? [];
    }

    private ask<Result>(
        question: AttemptQuestion,
        name: keyof QuestionTypeHandler & string,
        params: unknown[],
    ): Result | undefined {
        return this.executeFunctionOnEnabled<Result>(this.getTypeName(question), name, [question, ...params]);
    }
}

export const CoreQuestionDelegate = makeSingleton(CoreQuestionDelegateService);

/*
 * Gives neutral answers to the whole QuestionTypeHandler contract: no component, the preferred
 * behaviour unchanged, no messages of its own, and answers left as they are. Required makes the
 * compiler ask for the optional members too, so a method added to the contract has to be added
 * here. No method depends on what another did before, so the order of calls doesn't matter. The
 * default handler inherits these answers and changes just the name and type.
 */
import { Injectable, type Type } from '@angular/core';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreQuestion } from '../services/question';
import type { QuestionTypeHandler } from '../services/question-delegate';
import type { AttemptQuestion, QuestionAnswersMap } from '../services/types';

/** Answers everything a question type is asked as if nothing were known of it. Site plug-ins replace what they know better. */
export class CoreQuestionBaseHandler implements Required<QuestionTypeHandler> {
    name = 'CoreQuestionBase';
    type = 'base';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    getComponent(_question: AttemptQuestion): ReturnType<NonNullable<QuestionTypeHandler['getComponent']>> {
        return undefined as Type<unknown> | undefined;
    }

    getBehaviour(_question: AttemptQuestion, preferredBehaviour: string): string {
        return preferredBehaviour;
    }

    getPreventSubmitMessage(_question: AttemptQuestion): string | undefined {
        return undefined;
    }

    getValidationError(
        _question: AttemptQuestion,
        _answers: QuestionAnswersMap,
        onlineError?: string,
    ): string | undefined {
        // Nothing is checked here, so the one error that can come out is the one passed in;
        // without it the result is undefined.
        return onlineError;
    }

    isCompleteResponse(
        _question: AttemptQuestion,
        _answers: QuestionAnswersMap,
        _component: string,
        _componentId: string | number,
    ): number {
        // The same number comes back even for an empty map. It is truthy, so callers have to
        // compare it instead of testing it as a boolean.
        return -1;
    }

    isGradableResponse(
        _question: AttemptQuestion,
        _answers: QuestionAnswersMap,
        _component: string,
        _componentId: string | number,
    ): number {
        return -1;
    }

    isSameResponse(
        _question: AttemptQuestion,
        previousAnswers: QuestionAnswersMap,
        newAnswers: QuestionAnswersMap,
        _component: string,
        _componentId: string | number,
    ): boolean {
        return CoreQuestion.compareAllAnswers(previousAnswers, newAnswers);
    }

    /**
     * No map is returned, so an override that changes answers has to do it in the map it is given.
     */
    prepareAnswers(
        _question: AttemptQuestion,
        _answers: QuestionAnswersMap,
        _offline: boolean,
        _component: string,
        _componentId: string | number,
        _siteId?: string,
    ): void | Promise<void> {
        // They go as they are.
    }

    prepareSyncData(
        _question: AttemptQuestion,
        _answers: QuestionAnswersMap,
        _component: string,
        _componentId: string | number,
        _siteId?: string,
    ): void | Promise<void> {
        // They go as they are.
    }

    deleteOfflineData(
        _question: AttemptQuestion,
        _component: string,
        _componentId: string | number,
        _siteId?: string,
    ): void | Promise<void> {
        // There is nothing besides the answers.
    }

    clearTmpData(_question: AttemptQuestion, _component: string, _componentId: string | number): void | Promise<void> {
        // There is nothing besides the answers.
    }

    /**
     * The offline check is text and the question's is a number: '3' matches 3. When the text is
     * missing, Number gives NaN, which equals nothing, so the result is false.
     */
    validateSequenceCheck(question: AttemptQuestion, offlineSequenceCheck?: string): boolean {
        return Number(offlineSequenceCheck) === question.sequencecheck;
    }

    getAdditionalDownloadableFiles(_question: AttemptQuestion, _usageId?: number): RemoteFileInfo[] | undefined {
        return undefined;
    }
}

/** Answers for types that the app doesn't know, and what the handlers of others leave out. */
@Injectable({ providedIn: 'root' })
export class CoreQuestionDefaultHandlerService extends CoreQuestionBaseHandler {
    override name = 'CoreQuestionDefault';
    override type = 'default';
}

export const CoreQuestionDefaultHandler = makeSingleton(CoreQuestionDefaultHandlerService);

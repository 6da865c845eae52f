import { Injectable, type Type } from '@angular/core';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreQuestionBehaviourDefaultHandler } from '../classes/base-behaviour-handler';
import { getStateOnDevice } from './state-on-device';
import type { AttemptQuestion, QuestionStateInfo } from './types';

type QuestionParts = Type<unknown>[] | undefined | void;

/** Teaches the app one behaviour of questions. */
export interface QuestionBehaviourHandler extends DelegateHandler {
    /** The site's name of the behaviour. */
    type: string;

    /** What a question comes to with the answers in its `localAnswers`, which are kept on the device. */
    determineNewState?(
        component: string,
        attemptId: number,
        question: AttemptQuestion,
        componentId: string | number,
        siteId?: string,
    ): QuestionStateInfo | Promise<QuestionStateInfo>;

    /**
     * Adds the behaviour's buttons to the question's `behaviourButtons`, and gives the components that show the rest. They
     * get the inputs of `CoreQuestionBaseComponent`.
     */
    handleQuestion?(question: AttemptQuestion): QuestionParts | Promise<QuestionParts>;
}

/** Knows the behaviours of questions. Questions with a behaviour that the app doesn't know keep their state. */
@Injectable({ providedIn: 'root' })
export class CoreQuestionBehaviourDelegateService extends CoreDelegate<QuestionBehaviourHandler> {
    protected override readonly handlerNameProperty = 'type';
    protected override readonly featurePrefix = 'CoreQuestionBehaviourDelegate_';
    protected override readonly defaultHandler: QuestionBehaviourHandler = CoreQuestionBehaviourDefaultHandler.instance;

    constructor() {
        super('CoreQuestionBehaviourDelegate');
    }

    /**
     * Finds out what a question comes to with answers that are kept on the device.
     *
     * @param behaviour From `CoreQuestionDelegate.getBehaviour`.
     * @param question With the new answers in `localAnswers`.
     */
    async determineNewState(
        behaviour: string,
        component: string,
        attemptId: number,
        question: AttemptQuestion,
        componentId: string | number,
        siteId?: string,
    ): Promise<QuestionStateInfo> {
        const handler = this.getHandler(behaviour, true) ?? this.defaultHandler;

        // Behaviours with buttons leave it to the site what follows from these. Other answers to their questions are saved.
        return handler.determineNewState
            ? handler.determineNewState(component, attemptId, question, componentId, siteId)
            : getStateOnDevice(component, attemptId, question, componentId, siteId);
    }

    /** Prepares a question to be shown. Resolves with the components that show what the behaviour adds. */
    async handleQuestion(behaviour: string, question: AttemptQuestion): Promise<Type<unknown>[] | undefined> {
        if (!this.hasHandler(behaviour)) {
            await untilSitePluginsLoaded();
        }

        return (
            (await this.executeFunctionOnEnabled<QuestionParts | Promise<QuestionParts>>(behaviour, 'handleQuestion', [
                question,
            ])) ?? undefined
        );
    }
}

export const CoreQuestionBehaviourDelegate = makeSingleton(CoreQuestionBehaviourDelegateService);

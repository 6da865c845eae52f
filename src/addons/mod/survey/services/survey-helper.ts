import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { getSurveyAnswerName, SURVEY_FREE_TEXT } from '@core/site-protocol/survey';
import type { SurveyQuestionRecord } from './survey';

/** A question as the form shows it. */
export interface SurveyFormQuestion extends SurveyQuestionRecord {
    /** Of the answer. Without one, the question is only the heading of those that belong to it. */
    name?: string;
    required: boolean;
    multiArray: string[];
    optionsArray: string[];
}

/** Prepares the questions of surveys. */
@Injectable({ providedIn: 'root' })
export class AddonModSurveyHelperProvider {
    /** Each question is followed by those that belong to it, which have its options. */
    formatQuestions(questions: SurveyQuestionRecord[]): SurveyFormQuestion[] {
        return questions
            .filter(({ parent }) => !parent)
            .flatMap(question => {
                const heading = this.formatQuestion(question);
                const parts = questions.filter(({ parent }) => parent === question.id);

                return [heading, ...parts.map(part => this.formatQuestion(part, heading.optionsArray))];
            });
    }

    private formatQuestion(question: SurveyQuestionRecord, parentOptions: string[] = []): SurveyFormQuestion {
        const multiArray = split(question.multi);
        const optionsArray = split(question.options);

        return {
            ...question,
            name: multiArray.length ? undefined : getSurveyAnswerName(question.id),
            // Words can't be demanded, and questions of their own can be left out.
            required: question.parent > 0 && question.type !== SURVEY_FREE_TEXT,
            multiArray,
            optionsArray: optionsArray.length ? optionsArray : parentOptions,
        };
    }
}

export const AddonModSurveyHelper = makeSingleton(AddonModSurveyHelperProvider);

function split(list: string): string[] {
    return list ? list.split(',').map(item => item.trim()) : [];
}

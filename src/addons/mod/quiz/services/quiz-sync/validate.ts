import { OFFLINE_ATTACHMENTS } from '@core/features/question/constants';
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import { CoreTextUtils } from '@core/services/utils/text';
import { QUESTION_FIELDS } from '@core/site-protocol/question';
import type { SlotAnswers } from '../quiz-offline';

/** Fields that hold another number each time: where the files of an answer lie, before and after they are sent. */
const FILE_FIELDS = /^attachments|:itemid$/;

/**
 * Leaves of the waiting answers those that the site can take, and gives them the sequence checks that it has now.
 *
 * @param questions As the site has them now, by slot.
 * @param answers By slot. Changed in place.
 * @param unconfirmed What was sent before without a reply, by slot.
 * @returns Those that it can't, by slot.
 */
export function validateQuestions(
    questions: Record<number, AttemptQuestion>,
    answers: Record<number, SlotAnswers>,
    unconfirmed: Record<number, SlotAnswers> = {},
): Record<number, SlotAnswers> {
    const rest: Record<number, SlotAnswers> = {};

    for (const [slot, { answers: own }] of Object.entries(answers).map(
        ([key, value]) => [Number(key), value] as const,
    )) {
        const question = questions[slot];
        const sent = unconfirmed[slot]?.answers;
        const check = own[QUESTION_FIELDS.SEQUENCE_CHECK];

        if (
            question &&
            CoreQuestionDelegate.validateSequenceCheck(question, check === undefined ? check : String(check))
        ) {
            own[QUESTION_FIELDS.SEQUENCE_CHECK] = String(question.sequencecheck);
        } else if (question ? isOnSite(question, own) : sent && hasSameWords(sent, own)) {
            // Of a page that can't be seen again, only the device knows that it was sent.
            delete answers[slot];
        } else if (question && sent && isOnSite(question, sent)) {
            // The last thing that has happened to the question was our own answer. The user has changed it since.
            own[QUESTION_FIELDS.SEQUENCE_CHECK] = String(question.sequencecheck);
        } else {
            rest[slot] = answers[slot];
            delete answers[slot];
        }
    }

    return rest;
}

/**
 * Whether the question, as the site shows it, holds the answers. These have no prefix.
 *
 * @param areFilesSent Whether files that wait on the device have been sent before.
 */
export function isOnSite({ html }: AttemptQuestion, answers: QuestionAnswersMap, areFilesSent = false): boolean {
    const files = CoreTextUtils.parseJSON<{ offline?: number }>(String(answers[OFFLINE_ATTACHMENTS] ?? '{}'), {});
    if (files.offline && !areFilesSent) {
        return false;
    }

    const form = CoreTextUtils.convertToElement(`<form>${html}</form>`).querySelector('form');
    const fields = CoreQuestionHelper.getAllInputNamesFromHtml(html);
    const shown = Object.entries(CoreQuestionHelper.getAnswersFromForm(form)).map(([name, value]) => [
        CoreQuestion.removeQuestionPrefix(name),
        value,
    ]);
    const own = Object.entries(toComparable(answers)).filter(
        // A review shows texts without their fields.
        ([name, value]) => name in fields || !value || !getWords(html).includes(String(value)),
    );

    return CoreQuestion.compareAllAnswers(toComparable(Object.fromEntries(shown)), Object.fromEntries(own));
}

const hasSameWords = (sent: QuestionAnswersMap, own: QuestionAnswersMap): boolean =>
    CoreQuestion.compareAllAnswers(toComparable(sent), toComparable(own));

function toComparable(answers: QuestionAnswersMap): QuestionAnswersMap {
    return Object.fromEntries(
        Object.entries(answers)
            .filter(([name]) => !FILE_FIELDS.test(name))
            .map(([name, value]) => [
                name,
                typeof value === 'boolean' ? String(Number(value)) : getWords(String(value)),
            ]),
    );
}

/** The site may have added markup, and other breaks. */
const getWords = (html: string): string => CoreTextUtils.cleanTags(html, { singleLine: true }).replace(/\s+/g, '');

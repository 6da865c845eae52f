import { CoreError } from '@core/classes/errors/error';
import { Translate } from '@core/singletons/translate';

/**
 * The id that the site has given to something new. Without one the answer means nothing: it may come from somewhere else, and
 * what was sent stays on the device until the site is asked whether it has it.
 */
export function readId(id: unknown): number {
    if (!(Number(id) > 0)) {
        throw createUnclearAnswerError();
    }

    return Number(id);
}

/** The same for an answer without an id. @param member What the site always tells. */
export function readReceipt<Answer extends object>(answer: Answer, member: keyof Answer): Answer {
    if (answer[member] === undefined) {
        throw createUnclearAnswerError();
    }

    return answer;
}

const createUnclearAnswerError = (): CoreError => new CoreError(Translate.instant('core.errorunreadableanswer'));

/*
 * Renders a lesson page as HTML, to be answered or, with an attempt given, to be looked at again
 * with its answer filled in. A question gets one form with the fields of its kind, any other page
 * a small form for each of its buttons. The judges in answers.ts read the inputs by the names
 * given here, and the stored answers are taken apart here as those judges put them together, so
 * both sides have to change together.
 */
import type { Lesson, LessonAnswer, LessonAttempt, LessonPage } from '../../content/activities/lesson';
import { getModuleId } from '../activities';
import { escapeHtml } from '../html';
import { getAnswerId, getJump, getPageId, isQuestion } from './pages';

/** A page as the site shows it. @param attempt What was answered, for who looks at it again. */
export function renderPage(lesson: Lesson, page: LessonPage, attempt?: LessonAttempt): string {
    // Every form on the page repeats these, since a browser sends only the form whose button was
    // pressed.
    const hidden = [
        ['id', getModuleId('lesson', lesson.id)],
        ['pageid', getPageId(lesson, page)],
        ['sesskey', 'k3y'],
    ]
        .map(([name, value]) => `<input type="hidden" name="${name}" value="${value}">`)
        .join('');
    const contents = `<div class="box contents"><div class="no-overflow">${page.contents ?? ''}</div></div>`;
    const answers = page.answers ?? [];

    if (isQuestion(page)) {
        const fields = renderFields(lesson, page, answers, attempt);
        const button = `<input type="submit" name="submitbutton" value="${attempt ? 'Next page' : 'Submit'}">`;

        return `${contents}<form method="post">${hidden}<fieldset><div class="fcontainer">${fields}</div></fieldset>
            ${button}</form>`;
    }

    // One form for each answer, so that the pressed button alone decides which jumpto is sent.
    const buttons = answers.map(
        answer => `<form method="post">${hidden}<input type="hidden" name="jumpto" value="${getJump(lesson, answer)}">
            <button type="submit">${answer.text}</button></form>`,
    );

    return `${contents}<div class="branchbuttoncontainer vertical">${buttons.join('')}</div>`;
}

function renderFields(lesson: Lesson, page: LessonPage, answers: LessonAnswer[], attempt?: LessonAttempt): string {
    // Browsers do not send disabled fields, so boxes and lists shown for review add nothing to the
    // form.
    const state = attempt ? ' disabled' : '';
    const given = attempt?.useranswer ?? '';

    switch (page.kind) {
        case 'truefalse':
        case 'multichoice':
            return answers
                .map(answer => {
                    const id = getAnswerId(lesson, page, answer);
                    // Several boxes are stored as ids joined by commas, so '12,14' ticks two of
                    // them. A single choice stores the answer's text, so there the id of the
                    // attempt decides.
                    const isChosen = page.option ? given.split(',').includes(String(id)) : attempt?.answerid === id;
                    const field = page.option
                        ? `type="checkbox" name="answer[${id}]" value="1"`
                        : `type="radio" name="answerid" value="${id}"`;

                    return `<div class="answeroption"><label><input id="id_${id}" ${field}${state}${isChosen ? ' checked' : ''}>
                        ${answer.text}</label></div>`;
                })
                .join('');
        case 'matching': {
            // The first two entries are the replies for right and wrong, not pairs to match.
            const [, , ...pairs] = answers;
            // Sorted, so that the place of an option does not tell which pair it belongs to. All
            // lists of the page offer the same choices.
            const choices = pairs.map(({ response = '' }) => response).sort();

            return pairs
                .map((pair, index) => {
                    const id = getAnswerId(lesson, page, pair);
                    // The stored choices stand in the order of the pairs, so the index finds the
                    // one for this list. This needs responses without commas, as the comma
                    // separates them.
                    const options = choices.map(
                        choice =>
                            `<option value="${escapeHtml(choice)}"${given.split(',')[index] === choice ? ' selected' : ''}>
                            ${escapeHtml(choice)}</option>`,
                    );

                    return `<div class="answeroption"><label for="id_${id}">${pair.text}</label>
                        <select id="id_${id}" name="response[${id}]"${state}><option value="">Choose...</option>
                        ${options.join('')}</select></div>`;
                })
                .join('');
        }
        // The record of an essay is JSON, from which only the text is shown.
        case 'essay':
            return attempt
                ? `<div class="reviewessay">${(JSON.parse(given) as { answer: string }).answer}</div>`
                : '<textarea id="id_answer" name="answer[text]" rows="15"></textarea>';
        // Short and numerical answers share this field. It is readonly in a review, not disabled,
        // and empty when nothing has been answered.
        default:
            return `<input type="text" id="id_answer" name="answer" maxlength="200" value="${escapeHtml(given)}"
                ${attempt ? ' readonly' : ''}>`;
    }
}

/*
 * Turns the markup of lesson pages and reports into plain objects, so that a screen can draw them
 * with its own elements. For a question, `getQuestionFromPageData` fills the caller's form with
 * controls and returns a description that refers to them by name. `prepareQuestionData` needs that
 * same description to turn the form's values back into what the site expects. The methods for
 * buttons, feedback and reports stand alone: they parse the markup they are given, and the
 * provider keeps no state between calls.
 */
import { Injectable } from '@angular/core';
import { FormControl, type FormGroup } from '@angular/forms';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreUtils } from '@core/services/utils/utils';
import {
    LESSON_PAGE_BRANCHTABLE,
    LESSON_PAGE_ESSAY,
    LESSON_PAGE_MATCHING,
    LESSON_PAGE_MULTICHOICE,
    LESSON_PAGE_NUMERICAL,
    LESSON_PAGE_SHORTANSWER,
    LESSON_PAGE_TRUEFALSE,
    TYPE_QUESTION,
} from '@core/site-protocol/lesson';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { round } from '../judge/grade';
import type { LessonAnswerPage, LessonPageData, LessonPageFields, LessonRetake } from './types';

/** A button of a text page. */
export interface LessonPageButton {
    /**
     * Empty if the button has none in the markup.
     */
    id: string;
    title: string;

    /** Markup. */
    content: string;

    /** What is sent when it is chosen. */
    data: LessonPageFields;
}

/**
 * One radio button or checkbox. A checkbox has a control under its own `name`; radio buttons share
 * the one under `controlName`, which holds the `value` of the chosen one.
 */
export interface LessonChoice {
    id: string;
    name: string;
    value: string;
    disabled: boolean;

    /** Markup. */
    text: string;
}

/**
 * One row of a matching question. `text` is markup, but the labels of the options are plain text.
 * `name` is the key of the row's control.
 */
export interface LessonPair {
    text: string;
    id: string;
    name: string;
    options: { value: string; label: string }[];
}

/** What a question page asks for. The values are in the controls of its form. */
export interface LessonQuestion {
    /** Missing for what the app doesn't know, and for pages without fields. */
    template?: 'multichoice' | 'shortanswer' | 'essay' | 'matching';
    submitLabel: string;

    /** Choices: whether several can be right. If not, `controlName` has the chosen one. */
    multi?: boolean;
    options?: LessonChoice[];
    /**
     * Missing for checkboxes, and when no choices were found.
     */
    controlName?: string;

    input?: { id: string; name: string; maxlength?: number; isNumber: boolean };

    /** Of an essay: its field, or what was written when it is looked at again. */
    textarea?: { id: string; name: string };
    /**
     * The same object that is added to the form under `textarea.name`, so what is typed into it
     * reaches the form's values.
     */
    control?: FormControl<string | null>;
    /**
     * Markup. It is set only when the page has no textarea.
     */
    useranswer?: string;

    rows?: LessonPair[];
}

/** An answer in the report of an attempt. */
export type LessonReportedAnswer =
    | { kind: 'button'; text: string; content: string }
    /** The site highlights the right ones. */
    | { kind: 'checkbox'; checked: boolean; isHighlighted: boolean; content: string }
    | { kind: 'text'; content: string }
    | { kind: 'pair'; text: string; content: string }
    | { kind: 'markup'; content: string };

/** Reads what the site has made for its own pages, and gives the screens what they draw. */
@Injectable({ providedIn: 'root' })
export class AddonModLessonHelperProvider {
    /** The text of a page, without its form. */
    getPageContentsFromPageData({ page, pagecontent = '' }: LessonPageData): string {
        const contents = parse(pagecontent).querySelector('.contents');

        if (contents) {
            return contents.innerHTML.trim();
        }

        // Without a `.contents` element, questions and branch tables fall back to the stored text
        // of the page. For other pages, the whole markup is the text.
        return page?.type === TYPE_QUESTION || page?.qtype === LESSON_PAGE_BRANCHTABLE
            ? (page.contents ?? '')
            : pagecontent;
    }

    /**
     * The buttons come from the container if there is one, otherwise from the whole markup,
     * provided that a form in it has a submit input. With neither, the list is empty.
     */
    getPageButtonsFromHtml(html = ''): LessonPageButton[] {
        const element = parse(html);
        const container = element.querySelector('.branchbuttoncontainer');
        // Old sites have no container.
        const area = container ?? (element.querySelector('form input[type="submit"]') ? element : undefined);

        return [...(area?.querySelectorAll('form') ?? [])].flatMap(form => {
            const button = form.querySelector<HTMLInputElement | HTMLButtonElement>(
                'input[type="submit"], button[type="submit"]',
            );
            const inputs = [...form.querySelectorAll('input')];
            // A submit input is itself among `inputs`, so the second check matters for a
            // `<button>` alone in its form: there would be nothing to send.
            if (!button || !inputs.length) {
                return [];
            }

            // The value of an input is plain text and must be escaped to serve as markup: "On &
            // on" becomes "On &amp; on". What is inside a `<button>` is markup already.
            const isInput = button instanceof HTMLInputElement;

            return {
                id: button.id,
                title: button.title || button.value,
                content: isInput ? CoreTextUtils.escapeHTML(button.value) : button.innerHTML.trim(),
                data: Object.fromEntries(
                    inputs.filter(({ type }) => type !== 'submit').map(({ name, value }) => [name, value]),
                ),
            };
        });
    }

    /** Finds out what a question asks for, and gives the form a control for each of its fields. */
    getQuestionFromPageData(form: FormGroup, { page, pagecontent }: LessonPageData): LessonQuestion {
        const element = parse(pagecontent ?? '');
        const area = element.querySelector<HTMLElement>('.fcontainer');

        // These are sought in the whole markup, not only in `area`, because fields such as
        // `sesskey` stand outside it and have to be sent with the answer.
        for (const { name, value } of element.querySelectorAll<HTMLInputElement>('input[type="hidden"]')) {
            addControl(form, name, value);
        }

        const question: LessonQuestion = {
            submitLabel:
                element.querySelector<HTMLInputElement>('input[type="submit"]')?.value ||
                Translate.instant('addon.mod_lesson.submit'),
        };

        // Without an area there are no fields to read, whatever the type, so this ends in the
        // default case. That is why the other cases can rely on `area!` and `page!`.
        switch (area ? page?.qtype : undefined) {
            case LESSON_PAGE_TRUEFALSE:
            case LESSON_PAGE_MULTICHOICE:
                return { ...question, ...this.getMultiChoiceQuestionData(form, area!) };
            case LESSON_PAGE_NUMERICAL:
            case LESSON_PAGE_SHORTANSWER:
                return { ...question, ...this.getInputQuestionData(form, area!, page!.qtype) };
            case LESSON_PAGE_ESSAY:
                return { ...question, ...this.getEssayQuestionData(form, area!) };
            case LESSON_PAGE_MATCHING:
                return { ...question, ...this.getMatchingQuestionData(form, area!) };
            default:
                return question;
        }
    }

    /** What is sent, from the values of the form. */
    prepareQuestionData(question: LessonQuestion, values: LessonPageFields): LessonPageFields {
        const { input, multi, template, textarea } = question;

        // Blank text is sent as an empty string and not as an empty paragraph. "One\nTwo" becomes
        // `<p>One<br>Two</p>`. An essay that is only looked at has no `textarea`, and its values
        // pass unchanged.
        if (template === 'essay' && textarea) {
            const text = String(values[textarea.name] ?? '');

            return { ...values, [textarea.name]: text.trim() ? CoreTextUtils.formatHtmlLines(text) : '' };
        }
        // Browsers don't send boxes that aren't ticked, so their `false` is dropped: of
        // `answer[7]: false` and `answer[8]: true`, only the second is left. Other fields stay,
        // even if they are `false`.
        if (template === 'multichoice' && multi) {
            return Object.fromEntries(
                Object.entries(values).filter(([name, value]) => value !== false || !/answer\[\d+\]/.test(name)),
            );
        }
        if (input?.isNumber) {
            // Undoes the formatting from `getInputQuestionData`: with a decimal comma, "1,5" is
            // sent as "1.5". The strict comparison with `false` below keeps 0 a number, while a
            // text like "one" is sent as it was typed.
            const number = CoreUtils.unformatFloat(values[input.name], true);

            // The site, and the device in its place, read decimal points.
            return { ...values, [input.name]: number === false ? values[input.name] : String(number) };
        }

        return values;
    }

    /**
     * Whether the form holds essay text, which is handed in when the time is up. Other answers are graded automatically, so an
     * unfinished one would count as wrong.
     */
    hasEssayText({ textarea }: LessonQuestion, values: LessonPageFields): boolean {
        return !!textarea && !!String(values[textarea.name] ?? '').trim();
    }

    /** Leaves out the question, which still stands above. */
    removeQuestionFromFeedback(html: string): string {
        const element = parse(html);
        // The list doesn't change while boxes are removed, so none is skipped. Feedback inside a
        // removed box would go with it.
        element.querySelectorAll('.generalbox:not(.feedback):not(.correctanswer)').forEach(box => box.remove());

        return element.innerHTML.trim();
    }

    // Reports.

    answerPageIsQuestion({ answerdata }: LessonAnswerPage): boolean {
        // A score other than zero is enough, and so is a statistic on one of the answers. A page
        // with no score and no statistics doesn't count as a question.
        return !!answerdata && (!!Number(answerdata.score) || !!answerdata.answers?.some(([, statistic]) => statistic));
    }

    answerPageIsContent(page: LessonAnswerPage): boolean {
        const { answerdata, qtype } = page;
        const [first] = answerdata?.answers ?? [];

        // `qtype` is a displayed name here, not a number, so the comparison fails if site and app
        // word it differently. Then a button in the first answer decides, unless the page counts
        // as a question.
        return (
            qtype === Translate.instant('addon.mod_lesson.branchtable') ||
            (!!first && !this.answerPageIsQuestion(page) && !!parse(first[0]).querySelector('input[type="button"]'))
        );
    }

    getContentPageAnswerDataFromHtml(html: string): LessonReportedAnswer {
        const element = parse(html);
        const button = element.querySelector<HTMLInputElement>('input[type="button"]');
        // Removed before the content is read, or its label would appear twice. Its value can still
        // be read afterwards.
        button?.remove();

        return { kind: 'button', text: button?.value ?? '', content: element.innerHTML.trim() };
    }

    /**
     * The first field that is found decides, in the order checkbox, text or number input, select.
     * Markup without any of them is returned as it is.
     */
    getQuestionPageAnswerDataFromHtml(html: string): LessonReportedAnswer {
        const element = parse(html);
        const checkbox = element.querySelector<HTMLInputElement>('input[type="checkbox"][name*="answer"]');
        const input = element.querySelector<HTMLInputElement>('input[type="text"], input[type="number"]');
        const select = element.querySelector('select');

        if (checkbox) {
            const isHighlighted = !!element.querySelector('.highlight');
            checkbox.remove();

            return { kind: 'checkbox', checked: checkbox.checked, isHighlighted, content: element.innerHTML.trim() };
        }
        if (input) {
            // Only what was entered is kept, not the markup around it. It is plain text, so it is
            // escaped to serve as `content`.
            return { kind: 'text', content: CoreTextUtils.escapeHTML(input.value) };
        }
        if (select) {
            // The attribute is asked for because a select without a chosen option reports its
            // first one as the value. Here the text stays empty instead.
            const text = select.querySelector('option[selected]')?.textContent ?? '';
            select.remove();

            return { kind: 'pair', text, content: element.innerHTML.trim() };
        }

        return { kind: 'markup', content: html };
    }

    /** Such as "2: 75% Monday, 4 May 2026, 10:15 AM (3 minutes)". */
    getRetakeLabel(retake: LessonRetake, includeDuration = false): string {
        // Compared with null because a grade of 0 also means that the attempt is over.
        const isOver = retake.grade !== null || !!retake.end;
        // Attempts count from 0, so `try` 1 is shown as 2. An attempt that ended without a grade
        // gets an empty one. Times are in seconds, while `userDate` takes milliseconds; a start of
        // 0 gives no date.
        const $a = {
            retake: retake.try + 1,
            grade: isOver
                ? retake.grade === null
                    ? ''
                    : Translate.instant('core.percentagenumber', { $a: CoreUtils.formatFloat(round(retake.grade, 2)) })
                : Translate.instant('addon.mod_lesson.notcompleted'),
            timestart: retake.timestart ? CoreTimeUtils.userDate(retake.timestart * 1000) : '',
            duration: isOver && includeDuration ? CoreTime.formatTime(retake.timeend - retake.timestart) : '',
        };

        return Translate.instant(
            $a.duration ? 'addon.mod_lesson.retakelabelfull' : 'addon.mod_lesson.retakelabelshort',
            $a,
        );
    }

    private getMultiChoiceQuestionData(form: FormGroup, area: HTMLElement): Partial<LessonQuestion> {
        const radios = [...area.querySelectorAll<HTMLInputElement>('input[type="radio"]')];
        // A single radio button makes it a question with one choice. Without any, it counts as one
        // with several, even if there are no checkboxes either.
        const multi = !radios.length;
        const inputs = multi ? [...area.querySelectorAll<HTMLInputElement>('input[type="checkbox"]')] : radios;
        const options = inputs.map(input => {
            const { checked, disabled, id, name, parentElement, value } = input;

            // The input goes first so that the label's markup is left alone:
            // `<label><input>Fish</label>` gives "Fish". `parentElement` was read above because it
            // is null once the input is removed.
            input.remove();
            if (multi) {
                addControl(form, name, checked, disabled);
            }

            return { id, name, value, disabled, text: parentElement?.innerHTML.trim() ?? '' };
        });
        const controlName = multi ? undefined : options[0]?.name;
        if (controlName) {
            // Removed inputs still know whether they were checked. If none was, the control starts
            // with an empty string.
            const chosen = inputs.find(({ checked }) => checked)?.value ?? '';
            // One control stands for all radio buttons, so it is disabled only if every one of
            // them is. Single disabled choices are marked in `options`.
            addControl(
                form,
                controlName,
                chosen,
                options.every(({ disabled }) => disabled),
            );
        }

        return { template: 'multichoice', multi, options, controlName };
    }

    private getInputQuestionData(form: FormGroup, area: HTMLElement, type: number): Partial<LessonQuestion> {
        const input = area.querySelector<HTMLInputElement>('input[type="text"], input[type="number"]');
        // Without a field no control is added, and `prepareQuestionData` passes the values
        // through.
        if (!input) {
            return { template: 'shortanswer' };
        }

        const { id, maxLength, name, readOnly, value } = input;
        const isNumber = type === LESSON_PAGE_NUMERICAL;
        // Numbers are shown with the user's decimal separator: 3.5 becomes 3,5 where that is a
        // comma. A read-only field gets a disabled control, which `form.value` leaves out and
        // `getRawValue()` includes.
        addControl(form, name, isNumber ? CoreUtils.formatFloat(value) : value, readOnly);

        // The DOM reports -1 for a field without a limit, which becomes undefined here.
        return {
            template: 'shortanswer',
            input: { id, name, isNumber, maxlength: maxLength > 0 ? maxLength : undefined },
        };
    }

    private getEssayQuestionData(form: FormGroup, area: HTMLElement): Partial<LessonQuestion> {
        const textarea = area.querySelector('textarea');
        if (!textarea) {
            return { template: 'essay', useranswer: area.querySelector('.reviewessay')?.innerHTML };
        }

        const { id } = textarea;
        const name = textarea.name || 'answer[text]';
        // Made here and not with `addControl()` because the control is also returned.
        const control = new FormControl<string | null>('');
        form.addControl(name, control);

        return { template: 'essay', textarea: { id, name }, control };
    }

    private getMatchingQuestionData(form: FormGroup, area: HTMLElement): Partial<LessonQuestion> {
        const rows = [...area.querySelectorAll('.answeroption')].flatMap((row): LessonPair[] => {
            const label = row.querySelector('label');
            const select = row.querySelector('select');
            // A row without a label or without options is left out, and the form gets no control
            // for it.
            if (!label || !select?.options.length) {
                return [];
            }

            const { disabled, id, name } = select;
            // Like in the reports, a row in which nothing was chosen must not pass for its first
            // option.
            const chosen = select.querySelector<HTMLOptionElement>('option[selected]')?.value ?? '';
            addControl(form, name, chosen, disabled);

            return [
                {
                    text: label.innerHTML.trim(),
                    id,
                    name,
                    options: [...select.options].map(option => ({ value: option.value, label: option.text.trim() })),
                },
            ];
        });

        return { template: 'matching', rows };
    }
}

export const AddonModLessonHelper = makeSingleton(AddonModLessonHelperProvider);

/**
 * Callers take nodes out of the result, so they rely on getting an element of their own.
 */
const parse = (html: string): HTMLElement => CoreTextUtils.convertToElement(html);

/**
 * Angular keeps a control that already has this name, so the first value stays. For another page,
 * the caller needs a form without the old controls.
 */
function addControl(form: FormGroup, name: string, value: unknown, disabled = false): void {
    form.addControl(name, new FormControl({ value, disabled }));
}

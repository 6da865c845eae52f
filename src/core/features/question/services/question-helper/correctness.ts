/*
 * Turns the site's marks for right, partly right and wrong into the app's classes and icons, and
 * lets icons open their feedback. `readIcon` decides what an icon means, both for looking up a
 * mark and for replacing the icon. `treatCorrectnessIcons` has to run before
 * `treatCorrectnessIconsClicks`, which looks only for the `ion-icon` elements and the `tappable`
 * attribute that the first one leaves behind. `getCorrectness` goes by the site's classes, so it
 * must read an element before `replaceCorrectnessClasses` changes them.
 */
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils, type ViewTextOptions } from '@core/services/utils/text';
import { CoreDom } from '@core/singletons/dom';
import { CoreIcons } from '@core/singletons/icons';
import { Translate } from '@core/singletons/translate';
import type { SiteHtmlKind } from '@core/utils/clean-html';
import type { QuestionCorrectness } from '../types';

export type CorrectnessName = 'incorrect' | 'correct' | 'partiallycorrect';

/** How the app shows the site's marks, by the site's classes. */
export const CORRECTNESS: Record<CorrectnessName, QuestionCorrectness> = {
    incorrect: {
        correctClass: 'core-question-incorrect',
        correctIcon: 'fas-xmark',
        correctIconColor: 'danger',
    },
    correct: {
        correctClass: 'core-question-correct',
        correctIcon: 'fas-check',
        correctIconColor: 'success',
    },
    partiallycorrect: {
        correctClass: 'core-question-partiallycorrect',
        correctIcon: 'fas-square-check',
        correctIconColor: 'warning',
    },
};

/**
 * Asks for `img` and `i` by tag, so an `ion-icon` that has already been put in place isn't read
 * again.
 */
const ICONS = 'img.icon, img.questioncorrectnessicon, i.icon';
const ICON_CLASS = 'questioncorrectnessicon';

/** The mark that an element carries, such as the field of an answer. */
export function getCorrectness(element: Element): QuestionCorrectness | undefined {
    // Compares whole class names, so "incorrect" is not taken for "correct" here, whatever the
    // order.
    const name = Object.keys(CORRECTNESS).find(candidate => element.classList.contains(candidate));

    return name ? CORRECTNESS[name as CorrectnessName] : undefined;
}

/** The mark that the site's icon inside of an element stands for. */
export function getCorrectnessOfIcon(element: Element): QuestionCorrectness | undefined {
    // Icons that mean nothing here are passed over, and the first one that can be read decides.
    const name = [...element.querySelectorAll(ICONS)].map(readIcon).find(found => found);

    return name && CORRECTNESS[name];
}

export function replaceCorrectnessClasses(element: HTMLElement): void {
    for (const [name, { correctClass }] of Object.entries(CORRECTNESS)) {
        // Reaches only descendants: the classes of `element` itself stay.
        element.querySelectorAll(`.${name}`).forEach(match => match.classList.replace(name, correctClass));
    }
}

export function replaceFeedbackClasses(element: HTMLElement): void {
    CoreDomUtils.replaceClassesInElement(element, {
        outcome: 'core-question-feedback-container core-question-feedback-padding',
        specificfeedback: 'core-question-feedback-container core-question-feedback-inline',
    });
}

export function treatCorrectnessIcons(element: HTMLElement): void {
    for (const icon of element.querySelectorAll<HTMLElement>(ICONS)) {
        const name = readIcon(icon);
        // An icon that can't be read stays as the site sent it.
        if (name) {
            icon.replaceWith(createIcon(name, icon.title));
        }
    }

    // Older sites hide an icon's feedback right behind it.
    for (const feedback of element.querySelectorAll('.feedbackspan.accesshide')) {
        // Must come after the loop above, so that the class and attribute land on the new icon and
        // not on the one it replaces. Any text between icon and feedback, even a space, makes the
        // sibling a text node, and the pair is left alone.
        const icon = feedback.previousSibling;
        if (icon instanceof Element && icon.matches(`.icon, .${ICON_CLASS}`)) {
            icon.classList.add(ICON_CLASS);
            // Without a text there is nothing to open, and `findFeedback` then finds no target.
            if (feedback.innerHTML) {
                icon.setAttribute('tappable', '');
            }
        }
    }
}

/** Lets icons open the feedback that they stand for. */
export function treatCorrectnessIconsClicks(element: HTMLElement, options: ViewTextOptions): void {
    const title = Translate.instant('core.question.feedback');

    for (const icon of element.querySelectorAll<HTMLElement>(`ion-icon.${ICON_CLASS}`)) {
        const { target, feedback, kind } = findFeedback(icon);
        if (!target || !feedback) {
            continue;
        }

        CoreDom.initializeClickableElementA11y(target, event => {
            // The target can be a button or a link of the form. Its own action must not run, nor
            // that of an element around it.
            event.preventDefault();
            event.stopPropagation();
            void CoreTextUtils.viewText(title, feedback, { ...options, kind });
        });
    }
}

function readIcon(icon: Element): CorrectnessName | undefined {
    if (icon.matches('img')) {
        const address = icon.getAttribute('src') ?? '';

        // The order of the words matters, since "incorrect" and "partiallycorrect" both contain
        // "correct". An address with "grade_incorrect" matches two words, and the first,
        // "incorrect", is taken. An address with none of them gives undefined.
        return (['partially', 'incorrect', 'correct'] as const)
            .filter(word => address.includes(word))
            .map(word => (word === 'partially' ? 'partiallycorrect' : word))[0];
    }

    const classes = [...icon.classList];
    // Has to come before the pattern below, which would match a plain "fa-check" as well and call
    // it partly right.
    if (classes.includes('fa-check')) {
        return 'correct';
    }
    // "fa-check-square", "fa-square-check".
    if (classes.some(name => /^fa-.*\bcheck\b/.test(name))) {
        return 'partiallycorrect';
    }

    return classes.some(name => /^fa-(xmark|remove)/.test(name)) ? 'incorrect' : undefined;
}

function createIcon(name: CorrectnessName, title: string): HTMLElement {
    // Partly right has its own colour. Its icon stays the one for right, as on the site.
    const { correctIconColor } = CORRECTNESS[name];
    const library = name === 'incorrect' ? 'xmark' : 'check';
    const icon = document.createElement('ion-icon') as HTMLElement;

    icon.setAttribute('name', `fas-${library}`);
    icon.setAttribute('src', CoreIcons.getIconSrc('font-awesome', 'solid', library));
    icon.className = `core-correct-icon ion-color ion-color-${correctIconColor} ${ICON_CLASS}`;
    icon.title = title;
    icon.setAttribute('aria-label', title);

    return icon;
}

function findFeedback(icon: HTMLElement): { target?: HTMLElement; feedback?: string; kind?: SiteHtmlKind } {
    const parent = icon.parentElement;
    // Here the feedback sits in an attribute of the button around the icon, so the button becomes
    // the target, not the icon.
    if (parent?.matches('button, a') && parent.dataset['toggle'] === 'popover') {
        // Sites don't clean what attributes hold, and the button can be part of somebody's answer.
        return { target: parent, feedback: parent.dataset['content'], kind: 'notice' };
    }

    // Otherwise the text is in a hidden element beside the icon. The empty object makes the caller
    // skip icons without feedback.
    return icon.hasAttribute('tappable')
        ? { target: icon, feedback: parent?.querySelector('.feedbackspan.accesshide')?.innerHTML }
        : {};
}

import { escapeHtml } from '../html';
import type { QuestionView } from './question';

/** How right an answer is, as the site's classes and words say it. */
export function getCorrectness(fraction: number): { name: string; label: string; icon: string } {
    if (fraction >= 0.999) {
        return { name: 'correct', label: 'Correct', icon: 'fa-check text-success' };
    }
    if (fraction > 0.0001) {
        return { name: 'partiallycorrect', label: 'Partially correct', icon: 'fa-check-square text-warning' };
    }

    return { name: 'incorrect', label: 'Incorrect', icon: 'fa-xmark text-danger' };
}

/** The class that marks a field as right or wrong, if the learner may know. */
export const markClass = (view: QuestionView, fraction: number): string =>
    view.showsCorrectness ? getCorrectness(fraction).name : '';

/** The icon beside an answer, if the learner may know. It opens the feedback, if there is some. */
export function markIcon(view: QuestionView, fraction: number, feedback = ''): string {
    if (!view.showsCorrectness) {
        return '';
    }

    const { name, label, icon } = getCorrectness(fraction);

    if (view.isOld) {
        return (
            `<img class="icon questioncorrectnessicon" src="/theme/image.php/harbour/core/1/i/grade_${name}" alt="${label}" title="${label}">` +
            (feedback && `<span class="feedbackspan accesshide">${feedback}</span>`)
        );
    }

    const image = `<i class="icon fa ${icon} fa-fw" title="${label}" role="img" aria-label="${label}"></i>`;

    return feedback
        ? `<a role="button" tabindex="0" class="feedbacktrigger btn btn-link p-0" data-toggle="popover" data-container="body" data-content="${escapeHtml(feedback)}" data-placement="right" data-html="true">${image}</a>`
        : image;
}

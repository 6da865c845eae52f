import { CoreIcons } from '@core/singletons/icons';
import { Translate } from '@core/singletons/translate';

/** What the site says of an answer, by the classes of its field. */
const MARKS = [
    { site: 'incorrect', color: 'danger', icon: 'xmark' },
    { site: 'partiallycorrect', color: 'warning', icon: 'check' },
    { site: 'correct', color: 'success', icon: 'check' },
];

/** Colours the element of an answer as the site has marked its field, and gives it a sign. */
export function showMark(element: HTMLElement, field: HTMLElement): void {
    const mark = MARKS.find(({ site }) => field.classList.contains(site));
    if (!mark) {
        return;
    }

    const icon = document.createElement('ion-icon');
    icon.setAttribute('src', CoreIcons.getIconSrc('font-awesome', 'solid', mark.icon));
    icon.setAttribute('role', 'img');
    icon.setAttribute('aria-label', Translate.instant(`core.question.${mark.site}`));
    icon.className = `ion-color ion-color-${mark.color}`;

    element.classList.add(`core-question-${mark.site}`);
    element.append(icon);
}

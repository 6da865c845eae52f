import { CORRECTNESS } from '@core/features/question/services/question-helper/correctness';
import { CoreIcons } from '@core/singletons/icons';
import { Translate } from '@core/singletons/translate';

/** Colours the element of an answer as the site has marked its field, and gives it a sign. */
export function showMark(element: HTMLElement, field: HTMLElement): void {
    const [name, mark] =
        Object.entries(CORRECTNESS).find(([, { correctClass }]) => field.classList.contains(correctClass)) ?? [];
    if (!mark) {
        return;
    }

    const icon = document.createElement('ion-icon');
    icon.setAttribute('src', CoreIcons.getIconSrc('font-awesome', 'solid', mark.correctIcon.replace('fas-', '')));
    icon.setAttribute('role', 'img');
    icon.setAttribute('aria-label', Translate.instant(`core.question.${name}`));
    icon.className = `ion-color ion-color-${mark.correctIconColor}`;

    element.classList.add(mark.correctClass);
    element.append(icon);
}

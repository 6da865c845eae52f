import { Translate } from '@core/singletons/translate';
import { createPlace, type DropPlace, ItemsInPlaces } from '../../dragging/places';

/** Where the parts of a question are in its rendered text. */
export class AddonQtypeDdwtosQuestionCSSSelectors {
    readonly gaps = '.drop';
    readonly items = '.qtype-drag';
}

const SELECTORS = new AddonQtypeDdwtosQuestionCSSSelectors();

/** Words that are dragged into the gaps of a text. */
export class AddonQtypeDdwtosQuestion extends ItemsInPlaces {
    /**
     * @param root The rendered text.
     * @param fields The site's hidden fields: what is in the gaps.
     */
    constructor(root: HTMLElement, fields: HTMLInputElement[], isReadOnly: boolean) {
        super(root, createGaps(root, fields, isReadOnly), isReadOnly);
        this.watchWidths(root);
    }

    /** All gaps of a group are as wide as its longest word, so that none gives its word away. */
    private watchWidths(root: HTMLElement): void {
        const items = [...root.querySelectorAll<HTMLElement>(SELECTORS.items)];
        const observer = new ResizeObserver(() => {
            for (const { element, group } of this.places) {
                const widths = items.filter(item => item.dataset['group'] === group).map(item => item.offsetWidth);
                element.style.setProperty('--gap-width', `${Math.max(0, ...widths)}px`);
            }
        });

        items.forEach(item => observer.observe(item));
        this.signal.addEventListener('abort', () => observer.disconnect());
    }
}

function createGaps(root: HTMLElement, fields: HTMLInputElement[], isReadOnly: boolean): DropPlace[] {
    return [...root.querySelectorAll<HTMLElement>(SELECTORS.gaps)].flatMap(source => {
        const { place, group } = source.dataset;
        const label = Translate.instant('addon.qtype_ddwtos.gap', { $a: place });
        const gap = createPlace({ place: Number(place), group, label }, fields, isReadOnly);
        if (gap) {
            source.replaceWith(gap.element);
        }

        return gap ?? [];
    });
}

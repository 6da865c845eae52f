import type { QuestionDraggingData, QuestionDropPlace } from '@core/site-protocol/question-dragging';
import { Translate } from '@core/singletons/translate';
import { QuestionPicture } from '../../dragging/picture';
import { createPlace, type DropPlace, ItemsInPlaces } from '../../dragging/places';

/** The picture of a question and the places on it. */
export class AddonQtypeDdImageOrTextQuestionDocStructure {
    readonly places: DropPlace[];

    constructor(
        root: HTMLElement,
        fields: HTMLInputElement[],
        { places = [], readonly = false }: QuestionDraggingData,
        signal: AbortSignal,
    ) {
        const extent = {
            x: Math.max(1, ...places.map(({ x, width }) => x + width)),
            y: Math.max(1, ...places.map(({ y, height }) => y + height)),
        };
        const picture = new QuestionPicture(root, extent, signal);

        this.places = places.flatMap(data => {
            const place = createPlace({ ...data, label: getLabel(data) }, fields, readonly);
            if (place) {
                picture.put(place.element, data.x, data.y);
                place.element.style.setProperty('--width', String(data.width));
                place.element.style.setProperty('--height', String(data.height));
            }

            return place ?? [];
        });
    }
}

/** Words and small pictures that are dragged to their places on a picture. */
export class AddonQtypeDdImageOrTextQuestion extends ItemsInPlaces {
    /**
     * @param root The rendered question.
     * @param fields The site's hidden fields: what is in the places.
     */
    constructor(root: HTMLElement, fields: HTMLInputElement[], data: QuestionDraggingData) {
        const loading = new AbortController();
        const { places } = new AddonQtypeDdImageOrTextQuestionDocStructure(root, fields, data, loading.signal);

        super(root, places, !!data.readonly);
        this.signal.addEventListener('abort', () => loading.abort());
    }
}

function getLabel({ label, place }: QuestionDropPlace): string {
    return label || Translate.instant('addon.qtype_ddimageortext.place', { $a: place });
}

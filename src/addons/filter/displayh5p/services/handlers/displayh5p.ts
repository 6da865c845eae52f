import { Injectable } from '@angular/core';
import { CoreFilterDefaultHandler } from '@core/features/filter/services/handlers/default-filter';
import { CoreUrlUtils } from '@core/services/utils/url';
import { makeSingleton } from '@core/singletons/singletons';

/** In pixels: room for a sign-in page. */
const MIN_HEIGHT = 400;

/** Lets people sign in inside of embedded H5P content when the app can't do it for them. */
@Injectable({ providedIn: 'root' })
export class AddonFilterDisplayH5PHandlerService extends CoreFilterDefaultHandler {
    override name = 'AddonFilterDisplayH5PHandler';
    override filterName = 'displayh5p';

    /** Elements in a template neither load nor run. */
    protected readonly template = document.createElement('template');

    override filter(text: string): string {
        if (!text.includes('h5p-player')) {
            return text;
        }

        this.template.innerHTML = text;

        for (const frame of this.template.content.querySelectorAll<HTMLIFrameElement>('iframe.h5p-player')) {
            const src = frame.getAttribute('src') ?? '';
            frame.setAttribute('src', CoreUrlUtils.addParamsToUrl(src, { preventredirect: false }));

            const heights = [Number(frame.getAttribute('height')), parseFloat(frame.style.height)];
            if (!heights.some(height => height >= MIN_HEIGHT)) {
                frame.style.height = `${MIN_HEIGHT}px`;
            }
        }

        return this.template.innerHTML;
    }
}

export const AddonFilterDisplayH5PHandler = makeSingleton(AddonFilterDisplayH5PHandlerService);

/*
 * Treats two kinds of H5P frame in two steps. The string step turns h5p-iframe frames into
 * placeholders that keep the address, and adjusts the address and height of h5p-player frames. The
 * element step runs on the rendered container, where it makes the h5p-player frames follow their
 * content's height and puts player components where the placeholders stand. The placeholder's
 * class and its data attribute are the only link between the steps, so both must agree on them.
 */
import { Injectable, type ViewContainerRef } from '@angular/core';
import type { CoreFilterFormatTextOptions, FilterData } from '@core/features/filter/services/filter';
import { CoreFilterDefaultHandler } from '@core/features/filter/services/handlers/default-filter';
import { CoreUrlUtils } from '@core/services/utils/url';
import { makeSingleton } from '@core/singletons/singletons';
import { stopEndlessStyles } from '@core/utils/clean-html/endless-styles';

/** In pixels: room for a sign-in page. */
const MIN_HEIGHT = 400;

/** Stands in a text where a content is to be played. */
const PLACEHOLDER = 'core-h5p-tmp-placeholder';

/** Plays the H5P contents of texts, and gives the site's own frames their height. */
@Injectable({ providedIn: 'root' })
export class AddonFilterDisplayH5PHandlerService extends CoreFilterDefaultHandler {
    override name = 'AddonFilterDisplayH5PHandler';
    override filterName = 'displayh5p';

    /** Elements in a template neither load nor run. */
    protected readonly template = document.createElement('template');

    override filter(text: string): string {
        // A cheap test that spares texts without H5P the parsing, and returns them exactly as they
        // came rather than serialized anew.
        if (!/h5p-(player|iframe)/.test(text)) {
            return text;
        }

        // The one template is shared by all calls. That works because this method has no await: no
        // other call can refill it before the result is read.
        this.template.innerHTML = stopEndlessStyles(text);

        // The list from querySelectorAll is static, so replacing frames while looping skips none.
        for (const frame of this.template.content.querySelectorAll<HTMLIFrameElement>('iframe.h5p-iframe')) {
            const placeholder = document.createElement('div');
            placeholder.className = PLACEHOLDER;
            placeholder.dataset.playerSrc = frame.getAttribute('src') ?? '';
            frame.replaceWith(placeholder);
        }
        for (const frame of this.template.content.querySelectorAll<HTMLIFrameElement>('iframe.h5p-player')) {
            const src = frame.getAttribute('src') ?? '';
            // Works on the attribute as written. The src property would give an address already
            // resolved against the app's own page.
            frame.setAttribute('src', CoreUrlUtils.addParamsToUrl(src, { preventredirect: false }));

            // A missing height attribute gives 0 and a missing style gives NaN, and neither
            // reaches 400. So height="300" yields [300, NaN] and the frame gets 400px, while
            // style="height: 600px" yields [0, 600] and stays. Units are not looked at: a style of
            // 50% counts as 50.
            const heights = [Number(frame.getAttribute('height')), parseFloat(frame.style.height)];
            if (!heights.some(height => height >= MIN_HEIGHT)) {
                frame.style.height = `${MIN_HEIGHT}px`;
            }
        }

        return this.template.innerHTML;
    }

    override async handleHtml(
        container: HTMLElement,
        _filter: FilterData,
        _options: CoreFilterFormatTextOptions,
        viewContainerRef: ViewContainerRef,
        component?: string,
        componentId?: string | number,
    ): Promise<void> {
        const frames = container.querySelectorAll<HTMLIFrameElement>('iframe.h5p-player');
        // The resizer is loaded only for texts that have such a frame.
        if (frames.length) {
            const { followHeight } = await import('@core/features/h5p/classes/frame-resizer');
            frames.forEach(followHeight);
        }

        const placeholders = [...container.querySelectorAll<HTMLElement>(`.${PLACEHOLDER}`)].filter(
            // Anybody can write such an element.
            ({ dataset: { playerSrc = '' } }) =>
                CoreUrlUtils.isHttpURL(playerSrc) && !CoreUrlUtils.isLocalFileUrl(playerSrc),
        );
        if (placeholders.length) {
            const { CoreH5PPlayerComponent } = await import('@core/features/h5p/components/h5p-player/h5p-player');

            // The text may have been shown anew meanwhile.
            for (const placeholder of placeholders.filter(element => container.contains(element))) {
                // Creating the player through the container ref ties it to that view, so it is
                // destroyed along with it. Its element is then moved to where the placeholder
                // stood.
                const player = viewContainerRef.createComponent(CoreH5PPlayerComponent);
                player.setInput('src', placeholder.dataset.playerSrc);
                player.setInput('component', component);
                player.setInput('componentId', componentId);
                placeholder.replaceWith(player.location.nativeElement as HTMLElement);
                // Runs after all inputs are set, so the first rendering already has them.
                player.changeDetectorRef.detectChanges();
            }
        }
    }
}

export const AddonFilterDisplayH5PHandler = makeSingleton(AddonFilterDisplayH5PHandlerService);

import { CoreSites } from '@core/services/sites';
import { CorePromisedValue } from '@core/utils/promised-value';

/** Milliseconds after which a frame that never loads no longer holds up the others. */
const LONGEST_WAIT = 15000;

/** Signs the user in through one frame at a time: the site gives few keys, and the session serves all frames. */
export class AutoLoginGate {
    private running?: CorePromisedValue<void>;

    async getUrl(iframe: HTMLIFrameElement, url: string): Promise<string> {
        const site = CoreSites.getCurrentSite();
        if (!site) {
            return url;
        }

        if (this.running) {
            await this.running;

            return url;
        }

        const running = (this.running = new CorePromisedValue<void>());
        const finalUrl = await site.getAutoLoginUrl(url, false);

        const release = (): void => {
            clearTimeout(timer);
            iframe.removeEventListener('load', release);
            this.running = undefined;
            running.resolve();
        };
        const timer = setTimeout(release, LONGEST_WAIT);
        if (finalUrl === url) {
            // There is no page that signs anybody in.
            release();
        } else {
            iframe.addEventListener('load', release);
        }

        return finalUrl;
    }
}

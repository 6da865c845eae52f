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

        this.running = new CorePromisedValue();
        const finalUrl = await site.getAutoLoginUrl(url, false);

        iframe.addEventListener('load', () => this.release());
        setTimeout(() => this.release(), LONGEST_WAIT);

        return finalUrl;
    }

    private release(): void {
        this.running?.resolve();
        this.running = undefined;
    }
}

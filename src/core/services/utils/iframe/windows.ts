import { CoreLogger } from '@core/singletons/logger';
import { CoreWindow } from '@core/singletons/window';
import { CoreDomUtils } from '../dom';
import { CoreUrlUtils } from '../url';

/** A link in a frame, which the app can't reach. */
export interface ClickedLink {
    /** The complete address. */
    href: string;
    target?: string;
}

/** Their code would run where it is opened. */
const UNSAFE_SCHEMES = ['javascript', 'blob', 'data', 'about'];

const logger = CoreLogger.getInstance('CoreIframeUtilsProvider');

export async function openWindow(url: string, name: string): Promise<void> {
    const scheme = CoreUrlUtils.getUrlScheme(url);

    if (!scheme) {
        logger.warn('Cannot get iframe src to open relative url');
    } else if (name === '_self') {
        logger.warn('Cannot load URL in iframe because the element was not supplied');
    } else if (!UNSAFE_SCHEMES.includes(scheme)) {
        try {
            await CoreWindow.open(url, name);
        } catch (error) {
            await CoreDomUtils.showErrorModal(error);
        }
    }
}

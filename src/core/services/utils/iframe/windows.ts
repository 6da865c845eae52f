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

/** Milliseconds for which browsers take what a page does for the result of a tap. */
const TAP_TIME = 5000;

let isWaiting = false;

const logger = CoreLogger.getInstance('CoreIframeUtilsProvider');

export async function openWindow(url: string, name: string): Promise<void> {
    const scheme = CoreUrlUtils.getUrlScheme(url);

    if (!scheme) {
        logger.warn('Cannot get iframe src to open relative url');
    } else if (name === '_self') {
        logger.warn('Cannot load URL in iframe because the element was not supplied');
    } else if (!UNSAFE_SCHEMES.includes(scheme)) {
        await openAfterTap(url, name);
    }
}

/** One window for a tap: a page could bury the app under its questions. */
async function openAfterTap(url: string, name: string): Promise<void> {
    if (isWaiting || navigator.userActivation?.isActive === false) {
        logger.warn('A page in a frame has asked for a window without a tap');

        return;
    }

    let hasAnswered = false;
    const noticeAnswer = (): boolean => (hasAnswered = true);

    isWaiting = true;
    addEventListener('pointerdown', noticeAnswer, true);
    try {
        await CoreWindow.open(url, name);
    } catch (error) {
        await CoreDomUtils.showErrorModal(error);
    } finally {
        removeEventListener('pointerdown', noticeAnswer, true);
        if (hasAnswered) {
            // That tap is none on the page.
            setTimeout(() => (isWaiting = false), TAP_TIME);
        } else {
            isWaiting = false;
        }
    }
}

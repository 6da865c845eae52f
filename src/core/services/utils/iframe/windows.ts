import type { FrameElement } from '@core/classes/element-controllers/frame-element-controller';
import { CoreLogger } from '@core/singletons/logger';
import { CoreWindow } from '@core/singletons/window';
import { CoreDomUtils } from '../dom';
import { CoreUrlUtils } from '../url';
import { getFrameAddress, setFrameAddress } from './elements';

const logger = CoreLogger.getInstance('CoreIframeUtilsProvider');

export async function openWindow(url: string, name: string, frame?: FrameElement): Promise<void> {
    const address = CoreUrlUtils.getUrlScheme(url) ? url : resolve(url, frame);
    if (!address) {
        return;
    }

    if (name === '_self') {
        if (frame) {
            setFrameAddress(frame, address);
        } else {
            logger.warn('Cannot load URL in iframe because the element was not supplied');
        }

        return;
    }

    try {
        await CoreWindow.open(address, name);
    } catch (error) {
        await CoreDomUtils.showErrorModal(error);
    }
}

/** Completes an address that a page in a frame wrote. */
function resolve(url: string, frame?: FrameElement): string | undefined {
    const base = frame && getFrameAddress(frame);
    if (!base) {
        logger.warn('Cannot get iframe src to open relative url');

        return;
    }
    if (url.startsWith('//')) {
        return `https:${url}`;
    }

    try {
        // A package knows no root above its own folder.
        return new URL(url.replace(/^\//, './'), base).href;
    } catch {
        logger.warn('Cannot get iframe dir path to open relative url');

        return;
    }
}

/*
 * Hides frames with an internet address while there is no connection, and puts a warning in front
 * of each. The check decides by address and network; the first time it finds a frame cut off, it
 * starts the warning and a subscription that repeats the check until it returns false. That later
 * check reloads the page, removes the warning and shows the frame again. The class on the frame
 * marks it as hidden, while the map tells which warning still counts, as preparing one is
 * asynchronous.
 */
import { defineCustomElement as defineButton } from '@ionic/core/components/ion-button.js';
import type { FrameElement } from '@core/classes/element-controllers/frame-element-controller';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { NgZone } from '@core/singletons/angular';
import { Translate } from '@core/singletons/translate';
import { CoreDomUtils } from '../dom';
import { CoreUrlUtils } from '../url';
import { getFrameAddress, setFrameAddress } from './elements';

const HIDDEN_CLASS = 'core-iframe-offline-disabled';
const WARNING_CLASS = 'core-iframe-offline-warning';

/** Frames that show pages of the internet, while there is no connection. */
export class OfflineFrames {
    /** The newest warning of each frame. One that took long to prepare may have been overtaken. */
    private readonly warnings = new WeakMap<FrameElement, HTMLElement>();

    check(frame: FrameElement, reload = () => setFrameAddress(frame, getFrameAddress(frame))): boolean {
        const address = getFrameAddress(frame);
        const isHidden = frame.classList.contains(HIDDEN_CLASS);

        if (!frame.parentElement) {
            // Its text is off. The frame comes back here when it loads.
            return false;
        }

        if (address && address !== 'about:blank' && !CoreUrlUtils.isLocalFileUrl(address) && !CoreNetwork.isOnline()) {
            // The class is set before the first await of addWarning, so further checks while
            // offline add no second warning or subscription.
            if (!isHidden) {
                void this.addWarning(frame, address);
                this.checkWhenOnline(frame, reload);
            }

            return true;
        }

        if (isHidden) {
            // Forgetting the warning first keeps one that is still being prepared from being
            // inserted after the page is back.
            this.warnings.delete(frame);
            reload();
            CoreDomUtils.removeElement(frame.parentElement, `div.${WARNING_CLASS}`);
            frame.classList.remove(HIDDEN_CLASS);
        }

        return false;
    }

    async addWarning(frame: FrameElement, address: string): Promise<void> {
        const username = CoreSites.getCurrentSite()?.getInfo()?.username;
        const warning = document.createElement('div');
        warning.classList.add(WARNING_CLASS, 'ion-padding', 'ion-text-center');
        this.warnings.set(frame, warning);

        frame.classList.add(HIDDEN_CLASS);

        if (await canOpenInApp(address, username)) {
            warning.append(createButton(address, username));
        } else {
            warning.append(...createMessage());
        }

        // During the await the frame may have come back, or been hidden anew with another warning.
        // Then the map holds nothing or a different element, and this one is dropped.
        if (this.warnings.get(frame) === warning) {
            frame.parentElement?.insertBefore(warning, frame);
        }
    }

    private checkWhenOnline(frame: FrameElement, reload: () => void): void {
        const subscription = CoreNetwork.onConnectShouldBeStable().subscribe(() =>
            NgZone.run(() => {
                // As long as the check returns true, for example because the connection is gone
                // again, the subscription stays for the next change.
                if (!this.check(frame, reload)) {
                    subscription.unsubscribe();
                }
            }),
        );
    }
}

export async function canOpenInApp(
    address: string,
    username = CoreSites.getCurrentSite()?.getInfo()?.username,
): Promise<boolean> {
    // A failed import or check counts as "no", so addWarning still gets to its message instead of
    // leaving a hidden frame without one.
    try {
        const { CoreContentLinksHelper } = await import('@core/features/contentlinks/services/contentlinks-helper');

        return await CoreContentLinksHelper.canHandleLink(address, undefined, username);
    } catch {
        return false;
    }
}

function createMessage(): HTMLElement[] {
    const message = document.createElement('p');
    message.textContent = Translate.instant('core.networkerroriframemsg');

    const picture = document.createElement('div');
    picture.classList.add('core-iframe-network-error');

    return [picture, message];
}

function createButton(address: string, username: string | undefined): HTMLElement {
    defineButton();
    const button = document.createElement('ion-button');
    button.setAttribute('expand', 'block');
    button.setAttribute('size', 'default');
    button.setAttribute('fill', 'solid');
    button.textContent = Translate.instant('core.viewembeddedcontent');
    button.addEventListener('click', async event => {
        event.preventDefault();

        const { CoreContentLinksHelper } = await import('@core/features/contentlinks/services/contentlinks-helper');
        await CoreContentLinksHelper.handleLink(address, username);
    });

    return button;
}

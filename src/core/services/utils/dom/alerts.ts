import type { AlertButton, AlertOptions } from '@ionic/core';
import { Md5 } from 'ts-md5';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreLang } from '@core/services/lang';
import { Sites } from '@core/services/sites/contract';
import { AlertController } from '@core/singletons/ionic';
import { CoreDom } from '@core/singletons/dom';
import { Translate } from '@core/singletons/translate';
import { cleanHtml } from '@core/utils/clean-html';
import { CoreTextUtils } from '../text';
import { CoreUtils } from '../utils';
import type { LoadingModals } from './loading';
import { supportsInputKeyboard } from './waiting';

export type { AlertButton, AlertOptions };

/** From this version on sites filter their error texts themselves. */
const SITE_FILTERS_TEXTS = '3.7';

/** Opens every alert of the app: one for each text, with the loading modals out of its way. */
export class Alerts {
    private readonly displayedAlerts = new Map<string, Promise<HTMLIonAlertElement>>();

    constructor(private readonly loadingModals: LoadingModals) {}

    async show(options: AlertOptions = {}, autocloseTime?: number): Promise<HTMLIonAlertElement> {
        const message = String(options.message ?? '');
        const usedMessage = CoreTextUtils.hasHTMLTags(message) ? await this.filterText(message) : message;
        const key = Md5.hashStr(`${options.header ?? ''}#${usedMessage}`);

        const displayed = this.displayedAlerts.get(key);
        if (displayed) {
            return displayed;
        }

        const alert = this.open(key, { ...options, message: usedMessage }, autocloseTime);
        this.displayedAlerts.set(key, alert);

        return alert;
    }

    private async open(key: string, options: AlertOptions, autocloseTime = 0): Promise<HTMLIonAlertElement> {
        const alert = await createAlert(options).catch(async error => {
            await this.release(key);
            throw error;
        });

        const field = document.activeElement;
        const isWriting = field instanceof HTMLElement && supportsInputKeyboard(field);
        await this.loadingModals.pause(this);

        let timer: ReturnType<typeof setTimeout> | undefined;
        void alert.onDidDismiss().then(() => {
            clearTimeout(timer);

            return this.release(key);
        });

        void alert.present().then(() => {
            const button = alert.querySelector<HTMLElement>('.alert-button:focus');
            if (!isWriting || !button) {
                return;
            }

            const wrapper = button.closest<HTMLElement>('.alert-wrapper')!;
            // The only button of an alert gets the focus: the next space would close what nobody has read.
            wrapper.focus();
            if (field instanceof HTMLInputElement) {
                // A field of one line is sent with the Enter key: the error answers that, and the same key closes it.
                wrapper.addEventListener('keydown', ({ key, target }) => {
                    if (key === 'Enter' && target === wrapper) {
                        button.click();
                    }
                });
            }
        });

        if (autocloseTime > 0) {
            timer = setTimeout(async () => {
                await alert.dismiss();
                const cancel = options.buttons?.find(
                    (button): button is AlertButton => typeof button !== 'string' && button.role === 'cancel',
                );
                await cancel?.handler?.(null);
            }, autocloseTime);
        }

        return alert;
    }

    private async release(key: string): Promise<void> {
        this.displayedAlerts.delete(key);
        if (!this.displayedAlerts.size) {
            await this.loadingModals.resume(this);
        }
    }

    private async filterText(message: string): Promise<string> {
        const site = Sites.getCurrentSite();

        return site?.isVersionGreaterEqualThan(SITE_FILTERS_TEXTS) ? message : CoreLang.filterMultilang(message);
    }
}

/** Ionic shows text alone. Elements are added here. */
async function createAlert(options: AlertOptions): Promise<HTMLIonAlertElement> {
    const content = await cleanHtml(String(options.message ?? ''), 'notice');
    const isText = !content.childElementCount;
    const alert = await AlertController.create({ ...options, message: isText ? (content.textContent ?? '') : '' });

    const messageElement = alert.querySelector<HTMLElement>('.alert-message');
    if (!isText && messageElement) {
        messageElement.classList.add('core-site-text');
        messageElement.append(content);
        treatAnchors(messageElement);
    }

    return alert;
}

/** Has the links of a text open in the system's browser. */
export function treatAnchors(container: HTMLElement): void {
    const openLink = (event: Event): void => {
        const link = CoreDom.closestLink(event.target);
        if (!link || event.defaultPrevented) {
            return;
        }

        // Also for an empty address, with which the browser would restart the app.
        event.preventDefault();
        event.stopPropagation();
        const href = link.getAttribute('href') || link.getAttribute('xlink:href');
        if (href) {
            void CoreUtils.openInBrowser(href);
        }
    };

    container.addEventListener('click', openLink, { capture: true });
}

/** Asks a question with two answers. Rejects with a `CoreCanceledError` when the user declines. */
export function confirm<T>(
    alerts: Alerts,
    options: AlertOptions,
    accept: { text: string; role?: string },
    cancelText?: string,
): Promise<T> {
    return new Promise((resolve, reject) => {
        const cssClass = [options.cssClass ?? []].flat().join(' ');

        alerts
            .show(
                {
                    ...options,
                    cssClass: options.header ? cssClass : `${cssClass} core-nohead`,
                    buttons: [
                        {
                            text: cancelText || Translate.instant('core.cancel'),
                            role: 'cancel',
                            handler: () => reject(new CoreCanceledError('')),
                        },
                        { ...accept, handler: (data: T) => resolve(data) },
                    ],
                },
                0,
            )
            // It can also go with its page, or stand for a question that was open already.
            .then(alert => alert.onDidDismiss())
            .then(() => reject(new CoreCanceledError('')))
            .catch(reject);
    });
}

import { Injectable, type KeyValueChanges, type SimpleChange, type Type } from '@angular/core';
import type { IonContent } from '@ionic/angular/ion-content';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreErrorWithOptions } from '@core/classes/errors/errorwithoptions';
import { CoreConstants } from '@core/constants';
import { CoreConfig } from '@core/services/config';
import { CoreNetwork } from '@core/services/network';
import { CorePlatform } from '@core/services/platform';
import { AlertController } from '@core/singletons/ionic';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import type { CoreCancellablePromise } from '@core/utils/cancellable-promise';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { isCodeMissing, offerReload } from '@core/utils/missing-code';
import { type AlertButton, type AlertOptions, Alerts, confirm, treatAnchors } from './dom/alerts';
import * as errors from './dom/errors';
import * as html from './dom/html';
import { type CoreIonLoadingElement, LoadingModals } from './dom/loading';
import * as measures from './dom/measures';
import { type ModalOptions, Modals } from './dom/modals';
import { fixIOSPopoverPosition, fixMDPopoverPosition, openPopover, type PopoverOptions } from './dom/popovers';
import { type PromptButtons, type PromptInputType, showPrompt } from './dom/prompts';
import { showToast, ToastDuration, type ToastOptions } from './dom/toasts';
import { handleBootstrapTooltips } from './dom/tooltips';
import * as waiting from './dom/waiting';
import { CoreTextUtils } from './text';
import { getPlainLines } from './text/html';
import { CoreUtils } from './utils';

export { ToastDuration };
export type { AlertButton, AlertOptions, CoreIonLoadingElement, ModalOptions, PopoverOptions, ToastOptions };

/** What the password modal asks for. Texts are language keys. */
export interface PasswordPromptOptions {
    title?: string;
    placeholder?: string;
    submit?: string;

    /** Decides whether the password is right; the modal stays open while it is not. */
    validator?: (password: string) => Promise<PasswordPromptResult>;
}

export interface PasswordPromptResult {
    password?: string;
    validated?: boolean;
    error?: string;

    /** The validator gave up. */
    cancel?: boolean;
}

/** Largest download that needs no question, in bytes. */
const DOWNLOAD_LIMIT = 10 * 1024 * 1024;
const WIFI_DOWNLOAD_LIMIT = 100 * 1024 * 1024;

/** Dialogs, notices, texts of failures, and work on markup and elements. */
@Injectable({ providedIn: 'root' })
export class CoreDomUtilsProvider {
    protected readonly INPUT_SUPPORT_KEYBOARD = waiting.INPUT_SUPPORT_KEYBOARD;
    protected readonly template = document.createElement('template');
    protected readonly loadingModals = new LoadingModals();
    protected readonly alerts = new Alerts(this.loadingModals);
    protected readonly modals = new Modals();
    protected readonly logger = CoreLogger.getInstance('CoreDomUtilsProvider');

    /** Whether texts of failures carry what the site tells its developers. */
    protected debugDisplay = false;

    constructor() {
        void this.readDebugDisplay();
    }

    // Alerts, questions and prompts. Their messages are HTML: callers escape what people typed.

    /** Opens an alert, unless one with the same texts is open. */
    showAlertWithOptions(options: AlertOptions = {}, autocloseTime?: number): Promise<HTMLIonAlertElement> {
        return this.alerts.show(options, autocloseTime);
    }

    showAlert(
        header?: string,
        message?: string,
        buttonText?: string,
        autocloseTime?: number,
    ): Promise<HTMLIonAlertElement> {
        return this.alerts.show(
            { header, message, buttons: [buttonText || Translate.instant('core.ok')] },
            autocloseTime,
        );
    }

    /** Like `showAlert`, with language keys. */
    showAlertTranslated(
        header?: string,
        message?: string,
        buttonText?: string,
        autocloseTime?: number,
    ): Promise<HTMLIonAlertElement> {
        const translate = (key?: string) => (key ? Translate.instant(key) : key);

        return this.showAlert(translate(header), translate(message), translate(buttonText), autocloseTime);
    }

    /** Rejects with a `CoreCanceledError`, which no error alert shows, when the user declines. */
    showConfirm<T = unknown>(
        message: string,
        header?: string,
        okText?: string,
        cancelText?: string,
        options: AlertOptions = {},
    ): Promise<T> {
        return confirm<T>(
            this.alerts,
            { ...options, message, header },
            { text: okText || Translate.instant('core.ok') },
            cancelText,
        );
    }

    /** The arguments are plain text, such as the name of what is deleted. */
    async showDeleteConfirm(
        translateMessage = 'core.areyousure',
        translateArgs: Record<string, unknown> = {},
        options: AlertOptions = {},
    ): Promise<void> {
        await confirm(
            this.alerts,
            { ...options, message: Translate.instant(translateMessage, escapeAll(translateArgs)) },
            { text: Translate.instant('core.delete'), role: 'destructive' },
        );
    }

    /** Asks for one value. Rejects when the user cancels. */
    showPrompt(
        message: string,
        header?: string,
        placeholderOrLabel?: string | null,
        type: PromptInputType = 'password',
        buttons?: PromptButtons,
        options: AlertOptions = {},
    ): Promise<string | boolean | undefined> {
        return showPrompt(this.alerts, message, header, placeholderOrLabel, type, buttons, options);
    }

    /** Resolves with nothing when the user cancels. */
    async showTextareaPrompt(
        title: string,
        message: string,
        buttons: (string | AlertButton)[],
        placeholder?: string,
    ): Promise<string | undefined> {
        const alert = await AlertController.create({
            header: title,
            message,
            inputs: [{ name: 'textarea-prompt', type: 'textarea', placeholder }],
            buttons,
        });
        await alert.present();

        const { data, role } = await alert.onWillDismiss<{ values?: Record<string, string> }>();

        return role === 'cancel' ? undefined : data?.values?.['textarea-prompt'];
    }

    async showDownloadAppNoticeModal(message: string, link?: string): Promise<void> {
        const buttons: AlertButton[] = [{ text: Translate.instant('core.ok'), role: 'cancel' }];
        if (link) {
            buttons.push({
                text: Translate.instant('core.download'),
                handler: () => void CoreUtils.openInBrowser(link, { showBrowserWarning: false }),
            });
        }

        const alert = await this.alerts.show({ message, buttons });
        const messageElement = alert.querySelector<HTMLElement>('.alert-message');
        if (!CorePlatform.isMobile() && messageElement) {
            treatAnchors(messageElement);
        }

        await alert.onDidDismiss();
    }

    /** Asks before a large download. Rejects with a `CoreCanceledError` when the user declines. */
    async confirmDownloadSize(
        { size, total }: { size: number; total: boolean },
        message?: string,
        unknownMessage?: string,
        wifiThreshold = WIFI_DOWNLOAD_LIMIT,
        limitedThreshold = DOWNLOAD_LIMIT,
        alwaysConfirm = false,
    ): Promise<void> {
        const isUnknown = size < 0 || (size === 0 && !total);
        const isLarge = size >= (CoreNetwork.isNetworkAccessLimited() ? limitedThreshold : wifiThreshold);
        if (!isUnknown && !isLarge && !alwaysConfirm) {
            return;
        }

        if (isUnknown) {
            await this.showConfirm(Translate.instant(unknownMessage ?? 'core.confirmdownloadunknown'));
        } else if (!size) {
            await this.showConfirm(Translate.instant('core.confirmdownloadsmall'));
        } else {
            const key = total ? (message ?? 'core.confirmdownloadsize') : 'core.confirmdownloadsizepartial';
            await this.showConfirm(Translate.instant(key, { $a: { size: CoreTextUtils.bytesToSize(size, 2) } }));
        }
    }

    /** Has the links of a text open in the system's browser. */
    treatAnchors(container: HTMLElement): void {
        treatAnchors(container);
    }

    async promptPassword(options: PasswordPromptOptions = {}): Promise<PasswordPromptResult> {
        const { CorePasswordModalComponent } = await import('@core/components/password-modal/password-modal');

        const result = await this.openModal<PasswordPromptResult>({
            cssClass: 'core-password-modal',
            showBackdrop: true,
            backdropDismiss: true,
            component: CorePasswordModalComponent,
            componentProps: { ...options },
        });
        if (!result) {
            throw new CoreCanceledError();
        }

        return result;
    }

    // Loading modals and toasts.

    /** Blocks the screen until the result is dismissed, which must happen whatever comes. */
    showModalLoading(text?: string, needsTranslate?: boolean): Promise<CoreIonLoadingElement> {
        if (!text) {
            return this.loadingModals.open(Translate.instant('core.loading'));
        }

        return this.loadingModals.open(needsTranslate ? Translate.instant(text) : text);
    }

    /** Blocks the screen while something runs. @param text Language key. */
    async whileLoading<T>(run: () => Promise<T>, text = 'core.loading'): Promise<T> {
        const modal = await this.showModalLoading(text, true);

        try {
            return await run();
        } finally {
            await modal.dismiss();
        }
    }

    /** The same, and tells the user when it fails. @param errorText For failures without words of their own. */
    async tryWhileLoading(run: () => Promise<unknown>, errorText: string, text?: string): Promise<void> {
        try {
            await this.whileLoading(run, text);
        } catch (error) {
            void this.showErrorModalDefault(error, errorText, true);
        }
    }

    showToast(
        text: string,
        needsTranslate?: boolean,
        duration: ToastDuration | number = ToastDuration.SHORT,
        cssClass = '',
    ): Promise<HTMLIonToastElement> {
        return showToast({
            message: needsTranslate ? Translate.instant(text) : text,
            duration,
            cssClass,
            position: 'bottom',
        });
    }

    /** Says that what the user did is saved: on the site, or on the device until there is a connection. */
    showSaved(isOnSite = true): Promise<HTMLIonToastElement> {
        return this.showToast(isOnSite ? 'core.saved' : 'core.datastoredoffline', true, ToastDuration.LONG);
    }

    showToastWithOptions(options: ToastOptions): Promise<HTMLIonToastElement> {
        return showToast(options);
    }

    // Failures.

    /** The text to show for a failure, or null when it is to stay silent. */
    getErrorMessage(error: unknown, needsTranslate = false): string | null {
        return errors.getErrorMessage(error, needsTranslate, this.debugDisplay ? this.logger : undefined);
    }

    isNetworkError(message?: string | null, error?: unknown): boolean {
        return errors.isNetworkError(message, error);
    }

    isSiteUnavailableError(message?: string | null): boolean {
        return errors.isSiteUnavailableError(message);
    }

    isCanceledError(error: unknown): boolean {
        return errors.isCanceledError(error);
    }

    isSilentError(error: unknown): boolean {
        return errors.isSilentError(error);
    }

    /** Shows a failure, with the default text when it has none of its own. */
    async showErrorModalDefault(
        error: unknown,
        defaultError: string,
        needsTranslate = false,
        autocloseTime?: number,
    ): Promise<HTMLIonAlertElement | null> {
        if (errors.isSilentError(error)) {
            return null;
        }

        return this.showErrorModal(this.hasWords(error) ? error : defaultError, needsTranslate, autocloseTime);
    }

    /**
     * Why something couldn't be loaded, for the place where it would stand: no dialog has to say it, too. Plain text; the
     * default one when the failure has no words for the user.
     */
    getFailureText(error: unknown, defaultError: string): string {
        const isNewVersion = this.offerNewVersion(error);
        const message = this.getErrorMessage(!isNewVersion && this.hasWords(error) ? error : defaultError, true);

        return getPlainLines(message ?? Translate.instant(defaultError));
    }

    async showErrorModal(
        error: unknown,
        needsTranslate = false,
        autocloseTime?: number,
    ): Promise<HTMLIonAlertElement | null> {
        if (this.offerNewVersion(error)) {
            return null;
        }
        if (this.isHidden(error)) {
            error = Translate.instant('core.unexpectederror');
        }

        const html = errors.getErrorHtml(error, needsTranslate, this.debugDisplay ? this.logger : undefined);
        if (!html || errors.isToldByPage(error)) {
            return null;
        }

        // Failures of every kind can have got a title by `addTitleToError`.
        const { title } = error as { title?: string };
        const buttons = error instanceof CoreErrorWithOptions ? error.buttons : undefined;

        return this.alerts.show(
            {
                header: title,
                message: html.message + html.debugInfo,
                cssClass: title ? undefined : 'core-nohead',
                buttons: buttons?.length ? buttons : [Translate.instant('core.ok')],
            },
            autocloseTime,
        );
    }

    setDebugDisplay(value: boolean): void {
        this.debugDisplay = value;
    }

    // Modals and popovers.

    /** Resolves with the data that the modal was closed with, if any. Loading modals would cover it: they wait meanwhile. */
    async openModal<T = unknown>(options: ModalOptions): Promise<T | undefined> {
        await this.loadingModals.pause(options);
        try {
            return await this.modals.open<T>(options);
        } finally {
            await this.loadingModals.resume(options);
        }
    }

    /** Opens a panel at the side of the screen. */
    async openSideModal<T = unknown>(options: ModalOptions): Promise<T | undefined> {
        const { CoreModalLateralTransitionEnter, CoreModalLateralTransitionLeave } =
            await import('@core/classes/modal-lateral-transition');

        return this.modals.open<T>({
            cssClass: 'core-modal-lateral',
            showBackdrop: true,
            backdropDismiss: true,
            enterAnimation: CoreModalLateralTransitionEnter,
            leaveAnimation: CoreModalLateralTransitionLeave,
            ...options,
        });
    }

    openPopover<T = unknown>(options: PopoverOptions): Promise<T | undefined> {
        return openPopover<T>(options);
    }

    protected fixMDPopoverPosition(popover: HTMLElement, event?: Event): void {
        fixMDPopoverPosition(popover, event);
    }

    protected fixIOSPopoverPosition(popover: HTMLElement, event?: Event): void {
        fixIOSPopoverPosition(popover, event);
    }

    /** Shows a picture in full size. */
    async viewImage(
        image: string,
        title?: string | null,
        component?: string,
        componentId?: string | number,
    ): Promise<void> {
        if (!image) {
            return;
        }

        const { CoreViewerImageComponent } = await import('@core/features/viewer/components/image/image');

        await this.openModal({
            component: CoreViewerImageComponent as Type<unknown>,
            componentProps: { title, image, component, componentId },
            cssClass: 'core-modal-transparent',
        });
    }

    // Markup.

    /** The markup's elements in a container outside the page: no script in it runs and nothing is fetched. */
    convertToElement(text: string): HTMLElement {
        return html.convertToElement(text);
    }

    /** Removes attributes whose names the template compiler can't take. */
    fixHtml(text: string): string {
        return html.fixHtml(this.template, text);
    }

    removeElement(element: HTMLElement, selector: string): void {
        element.querySelectorAll(selector).forEach(match => match.remove());
    }

    removeElementFromHtml(text: string, selector: string, removeAll?: boolean): string {
        return html.removeElementFromHtml(text, selector, removeAll);
    }

    getContentsOfElement(element: HTMLElement, selector: string): string | undefined {
        return element.querySelector(selector)?.innerHTML;
    }

    /** Replaces addresses of the site by those of local files. */
    restoreSourcesInHtml(
        text: string,
        paths: Record<string, string>,
        anchorFn?: (anchor: HTMLElement, href: string) => void,
    ): string {
        return html.restoreSourcesInHtml(text, paths, anchorFn);
    }

    replaceClassesInElement(element: HTMLElement, map: Record<string, string>): void {
        html.replaceClassesInElement(element, map);
    }

    extractUrlsFromCSS(code: string): string[] {
        return html.extractUrlsFromCSS(code);
    }

    moveChildren(oldParent: HTMLElement, newParent: HTMLElement, prepend?: boolean): Node[] {
        return html.moveChildren(oldParent, newParent, prepend);
    }

    wrapElement(element: HTMLElement, wrapper: HTMLElement): void {
        html.wrapElement(element, wrapper);
    }

    /** Makes the tooltips work that texts were given for the site's own theme. */
    handleBootstrapTooltips(element: HTMLElement): void {
        handleBootstrapTooltips(element, options => this.openPopover(options));
    }

    createChangesFromKeyValueDiff(changes: KeyValueChanges<string, unknown>): Record<string, SimpleChange> {
        return html.createChangesFromKeyValueDiff(changes);
    }

    // Classes that tell the styles in what state the whole app is.

    toggleModeClass(className: string, enable = false, options: { includeLegacy?: boolean } = {}): void {
        document.documentElement.classList.toggle(className, enable);
        if (options.includeLegacy) {
            document.body.classList.toggle(className, enable);
        }
    }

    hasModeClass(className: string): boolean {
        return document.documentElement.classList.contains(className);
    }

    getModeClasses(): string[] {
        return [...document.documentElement.classList];
    }

    // Measures.

    formatPixelsSize(size?: string | number): string {
        return measures.formatPixelsSize(size);
    }

    getComputedStyleMeasure(style: CSSStyleDeclaration, property: string): number {
        return measures.getComputedStyleMeasure(style, property);
    }

    getElementMeasure(
        element: HTMLElement,
        getWidth?: boolean,
        usePadding?: boolean,
        useMargin?: boolean,
        useBorder?: boolean,
        innerMeasure?: boolean,
    ): number {
        return measures.getElementMeasure(element, { getWidth, usePadding, useMargin, useBorder, innerMeasure });
    }

    getElementXY(element: HTMLElement, selector?: string, positionParentClass?: string): [number, number] | null {
        return measures.getElementXY(element, selector, positionParentClass);
    }

    isElementOutsideOfScreen(
        scrollElement: HTMLElement,
        element: HTMLElement,
        point?: measures.VerticalPoint,
    ): boolean {
        return measures.isElementOutsideOfScreen(scrollElement, element, point);
    }

    getContentHeight(content?: Pick<IonContent, 'getScrollElement'>): Promise<number> {
        return measures.getScrollFigure(content, 'clientHeight');
    }

    getScrollHeight(content?: Pick<IonContent, 'getScrollElement'>): Promise<number> {
        return measures.getScrollFigure(content, 'scrollHeight');
    }

    getScrollTop(content?: Pick<IonContent, 'getScrollElement'>): Promise<number> {
        return measures.getScrollFigure(content, 'scrollTop');
    }

    // Focus and waiting.

    focusElement(element?: HTMLElement, focused?: Element | null): Promise<void> {
        return waiting.focusElement(element, focused);
    }

    supportsInputKeyboard(element: HTMLElement): boolean {
        return waiting.supportsInputKeyboard(element);
    }

    waitElementToExist(
        findFunction: () => HTMLElement | null,
        retries?: number,
        retryAfter?: number,
    ): Promise<HTMLElement> {
        return waiting.waitElementToExist(findFunction, retries, retryAfter);
    }

    waitForImages(element: HTMLElement): CoreCancellablePromise<boolean> {
        return waiting.waitForImages(element);
    }

    waitForResizeDone(windowWidth?: number, windowHeight?: number, retries?: number): Promise<void> {
        return waiting.waitForResizeDone(windowWidth, windowHeight, retries);
    }

    async isRichTextEditorEnabled(): Promise<boolean> {
        return !!(await CoreConfig.get(CoreConstants.SETTINGS_RICH_TEXT_EDITOR, 1));
    }

    /** Whether what a failure says is only for developers, who find it in the log. */
    private isHidden(error: unknown): boolean {
        const isHidden = errors.isForDevelopers(error) && !this.debugDisplay;
        if (isHidden) {
            this.logger.error('Something went wrong', error);
        }

        return isHidden;
    }

    private hasWords(error: unknown): boolean {
        return !this.isHidden(error) && !!getErrorMessageFromError(error);
    }

    /** Whether the failure is that of a part of the app's code that its newest version has replaced. */
    private offerNewVersion(error: unknown): boolean {
        const isMissing = isCodeMissing(error) && CoreNetwork.isOnline();
        if (isMissing) {
            offerReload(errors.getMissingCodeText());
        }

        return isMissing;
    }

    private async readDebugDisplay(): Promise<void> {
        this.debugDisplay = !!(await CoreConfig.get(CoreConstants.SETTINGS_DEBUG_DISPLAY, 0).catch(() => 0));
    }
}

export const CoreDomUtils = makeSingleton(CoreDomUtilsProvider);

/** Makes the values of a text safe to stand in HTML, also those that it names by "$a.name". */
function escapeAll(values: object): Record<string, unknown> {
    return Object.fromEntries(
        Object.entries(values).map(([name, value]) => [
            name,
            typeof value === 'object' && value ? escapeAll(value) : CoreTextUtils.escapeHTML(value),
        ]),
    );
}

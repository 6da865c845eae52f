import { Directive, ElementRef, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreForms } from '@core/singletons/forms';
import { ModalController } from '@core/singletons/ionic';
import { Translate } from '@core/singletons/translate';
import { nextTick } from '@core/utils/timing';

/** Milliseconds. */
const QUICK = 300;

/**
 * The screen of an attempt. Before it is left, also by closing the browser's tab, what stands on its page is sent, or at least
 * kept on the device. Its route has `CanLeaveGuard`.
 */
@Directive({ host: { '(window:beforeunload)': 'keepTab($event)' } })
export abstract class CoreAttemptPage implements CanLeave {
    /** The attempt is over: nothing on the page has to be sent any more. */
    protected forceLeave = false;
    protected readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly route = inject(ActivatedRoute);

    /** Whose attempt it is. */
    protected abstract readonly siteId: string;

    /** Whether somebody can write on the page that is shown. */
    protected abstract get isAnswerable(): boolean;

    /** Whether the site lacks something that stands there. */
    protected abstract get hasUnsentAnswers(): boolean;

    /** Language key: asked when the page can't be sent, and is left all the same. */
    protected abstract get leaveQuestion(): string;

    protected abstract getForm(): HTMLElement | null;

    /** Puts what stands on the page on the device. */
    protected abstract keepAnswers(): Promise<void>;
    protected abstract sendAnswers(): Promise<void>;

    async canLeave(): Promise<boolean> {
        const { siteId } = this;

        if (this.forceLeave || !this.isAnswerable) {
            return true;
        }
        if (!CoreSites.isLoggedIn() || !CoreSites.isCurrentSite(siteId)) {
            // Whoever has to sign in again finds the answers on the device.
            await this.keepAnswers();

            return true;
        }

        try {
            await this.whileSending(() => this.sendAnswers());
        } catch {
            // The attempt may have turned out to be over.
            if (!this.forceLeave) {
                await CoreDomUtils.showConfirm(Translate.instant(this.leaveQuestion));
            }
            const form = this.getForm();
            CoreForms.triggerFormCancelledEvent(form ? new ElementRef(form) : undefined, siteId);
        }

        return true;
    }

    async ionViewWillLeave(): Promise<void> {
        const modal = await ModalController.getTop();
        await modal?.dismiss();
    }

    /**
     * Goes from an attempt that is over to its activity. Who has chosen another tab of the menu meanwhile stays there.
     *
     * @param path The activity's, inside a tab.
     */
    protected async returnTo(path: string): Promise<void> {
        const { route } = this;

        if (!CoreNavigator.isInOtherTab(route)) {
            await CoreNavigator.back();
        }
        // Whoever followed a link, or had to sign in again, didn't come from there.
        if (!CoreNavigator.isInOtherTab(route) && !CoreNavigator.getCurrentPath().endsWith(`/${path}`)) {
            await CoreNavigator.navigateToSitePath(path);
        }
    }

    /** The keyboard goes on at the top of a new page, and who can't see it hears where they are. */
    protected async focusHeading(selector: string): Promise<void> {
        const { activeElement } = document;
        await nextTick();

        // Somebody may be writing on the page already. A text that has the focus only took it over from a control that went.
        const focused = document.activeElement as HTMLElement | null;
        if (focused === activeElement || !focused || focused.tabIndex < 0) {
            const heading = this.element.querySelector<HTMLElement>(selector);

            heading?.setAttribute('tabindex', '-1');
            heading?.focus({ preventScroll: true });
        }
    }

    protected keepTab(event: BeforeUnloadEvent): void {
        if (!this.forceLeave && this.isAnswerable && this.hasUnsentAnswers) {
            void this.keepAnswers();
            event.preventDefault();
        }
    }

    /** Nothing can be changed meanwhile. What is quick happens without a notice. */
    protected async whileSending<T>(work: () => Promise<T>): Promise<T> {
        const focused = document.activeElement as HTMLElement | null;
        let modal: ReturnType<typeof CoreDomUtils.showModalLoading> | undefined;
        const timer = setTimeout(() => (modal = CoreDomUtils.showModalLoading('core.sending', true)), QUICK);

        this.element.inert = true;
        try {
            return await work();
        } finally {
            clearTimeout(timer);
            await (await modal)?.dismiss();
            this.element.inert = false;
            if (document.activeElement === document.body) {
                focused?.focus({ preventScroll: true });
            }
        }
    }
}

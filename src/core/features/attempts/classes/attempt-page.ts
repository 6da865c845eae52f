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

/** Milliseconds that sending may take before a spinner is shown. */
const SPINNER_DELAY = 300;

/**
 * Base class for the screen of an attempt. Before the learner leaves, the current answers are sent, or at least stored
 * on the device. Closing the browser's tab stores them too. The screen's route must have `CanLeaveGuard`.
 */
@Directive({ host: { '(window:beforeunload)': 'onBeforeUnload($event)' } })
export abstract class CoreAttemptPage implements CanLeave {
    /** Set when the attempt is over, so that leaving sends nothing. */
    protected forceLeave = false;
    protected readonly element: HTMLElement = inject(ElementRef).nativeElement;
    protected readonly route = inject(ActivatedRoute);

    /** The account that the attempt belongs to. */
    protected abstract readonly siteId: string;

    /** Whether the learner can enter answers on the current page. */
    protected abstract get isAnswerable(): boolean;

    /** Whether the current page has answers that the site doesn't have. */
    protected abstract get hasUnsentAnswers(): boolean;

    /** Language key of the question whether to leave although the answers could not be sent. */
    protected abstract get leaveQuestion(): string;

    protected abstract getForm(): HTMLElement | null;

    /** Stores the current page's answers on the device. */
    protected abstract keepAnswers(): Promise<void>;
    protected abstract sendAnswers(): Promise<void>;

    async canLeave(): Promise<boolean> {
        const { siteId } = this;

        if (this.forceLeave || !this.isAnswerable) {
            return true;
        }
        if (!CoreSites.isLoggedIn() || !CoreSites.isCurrentSite(siteId)) {
            // The answers can't be sent now. Store them, so that the learner finds them after signing in again.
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
     * Navigates from a finished attempt to its activity, unless the learner has switched to another tab of the main
     * menu.
     *
     * @param path The activity's path, relative to the tab.
     */
    protected async returnTo(path: string): Promise<void> {
        const { route } = this;

        if (!CoreNavigator.isInOtherTab(route)) {
            await CoreNavigator.back();
        }
        // After a link or a new sign-in, the previous page isn't the activity.
        if (!CoreNavigator.isInOtherTab(route) && !CoreNavigator.getCurrentPath().endsWith(`/${path}`)) {
            await CoreNavigator.navigateToSitePath(path);
        }
    }

    /**
     * Focuses a new page's heading, so that keyboard users continue from the top and screen readers announce the page.
     */
    protected async focusHeading(selector: string): Promise<void> {
        const { activeElement } = document;
        await nextTick();

        // Don't take the focus from a control that the learner has moved to meanwhile. An element outside the tab order
        // only has the focus because the focused control was removed.
        const focused = document.activeElement as HTMLElement | null;
        if (focused === activeElement || !focused || focused.tabIndex < 0) {
            const heading = this.element.querySelector<HTMLElement>(selector);

            heading?.setAttribute('tabindex', '-1');
            heading?.focus({ preventScroll: true });
        }
    }

    protected onBeforeUnload(event: BeforeUnloadEvent): void {
        if (!this.forceLeave && this.isAnswerable && this.hasUnsentAnswers) {
            void this.keepAnswers();
            event.preventDefault();
        }
    }

    /** Locks the screen while `work` runs, and shows a spinner unless it finishes quickly. */
    protected async whileSending<T>(work: () => Promise<T>): Promise<T> {
        const focused = document.activeElement as HTMLElement | null;
        let modal: ReturnType<typeof CoreDomUtils.showModalLoading> | undefined;
        const timer = setTimeout(() => (modal = CoreDomUtils.showModalLoading('core.sending', true)), SPINNER_DELAY);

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

import { Directive, Input, type OnInit } from '@angular/core';
import type { WSPreSets } from '@core/classes/site/types';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreDom } from '@core/singletons/dom';
import { Translate } from '@core/singletons/translate';
import { isTrueOrOne } from '@core/utils/values';
import { CoreSitePluginsCallWSBaseDirective } from '../classes/call-ws-directive';
import { CoreSitePlugins } from '../services/siteplugins';

/** Options with which a call always reaches the site. */
const ALWAYS_SEND: WSPreSets = { getFromCache: false, saveToCache: false, reusePending: false, emergencyCache: false };

/** Calls a function of the site when the element is tapped. Until it has answered, further taps do nothing. */
@Directive({ selector: '[core-site-plugins-call-ws]' })
export class CoreSitePluginsCallWSDirective extends CoreSitePluginsCallWSBaseDirective implements OnInit {
    /** Asked before. An empty text asks whether the user is sure. */
    @Input() confirmMessage?: string;
    /** Shown when the site has answered. */
    @Input() successMessage?: string;
    /** Whether to go back then. */
    @Input() goBackOnSuccess?: unknown;
    /** Whether to load the plug-in's content again then. */
    @Input() refreshOnSuccess?: unknown;

    private isCalling = false;
    private readonly goBack = this.parentContent?.goBack ?? makeWayBack();

    override ngOnInit(): void {
        super.ngOnInit();
        CoreDom.initializeClickableElementA11y(this.element, event => void this.call(event));
    }

    private async call(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        if (this.isCalling) {
            return;
        }

        this.isCalling = true;
        try {
            if (this.confirmMessage !== undefined) {
                await CoreDomUtils.showConfirm(this.confirmMessage || Translate.instant('core.areyousure'));
            }
            await CoreDomUtils.whileLoading(() => this.callWS());
        } catch (error) {
            await CoreDomUtils.showErrorModalDefault(error, 'core.cannotconnect', true);
        } finally {
            this.isCalling = false;
        }
    }

    /** A cached response would report success although nothing was sent. The template's own options still win. */
    protected override getPreSets(): WSPreSets | undefined {
        return this.isOnlyReading() ? this.preSets : { ...ALWAYS_SEND, ...this.preSets };
    }

    /** Downloads call the functions that a plug-in declares for offline use, so these change nothing on the site. */
    private isOnlyReading(): boolean {
        const component = this.parentContent?.component;
        const confirmsChange =
            this.confirmMessage !== undefined ||
            this.successMessage !== undefined ||
            isTrueOrOne(this.goBackOnSuccess) ||
            isTrueOrOne(this.refreshOnSuccess);

        return (
            !confirmsChange &&
            CoreSitePlugins.plugins
                .filter(plugin => plugin.component === component)
                .flatMap(({ parsedHandlers }) => Object.values(parsedHandlers ?? {}))
                .some(({ offlinefunctions }) => !!offlinefunctions?.[this.name])
        );
    }

    protected override async wsCallSuccess(result: unknown): Promise<void> {
        const refusal = getRefusal(result);

        await (refusal ? CoreDomUtils.showErrorModal(refusal) : this.goOn(result));
    }

    /** What follows when the function has done what it was asked for. */
    protected async goOn(_result: unknown): Promise<void> {
        if (this.successMessage !== undefined) {
            void CoreDomUtils.showToast(this.successMessage || Translate.instant('core.success'));
        }
        if (isTrueOrOne(this.goBackOnSuccess)) {
            await this.goBack();
        } else if (isTrueOrOne(this.refreshOnSuccess)) {
            await this.parentContent?.refreshContent(true);
        }
    }
}

/** Many functions of sites say no in their answer, and not with an error. */
function getRefusal(result: unknown): string | undefined {
    const { status, warnings } = (result ?? {}) as { status?: unknown; warnings?: { message?: string }[] };

    return status === false && Array.isArray(warnings) ? warnings[0]?.message : undefined;
}

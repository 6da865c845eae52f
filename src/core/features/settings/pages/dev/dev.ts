/*
 * Lets developers switch the text direction, the safe-area margins, the styles of the site and its
 * plug-ins, and staging sites, and collects facts about the site to copy. The switches for the
 * looks act straight on the document: on the root element, or on the style elements in the head.
 * Those elements are counted when the page opens and again whenever the head changes, until the
 * page is destroyed. The choice about staging sites goes through `CoreSettingsHelper` instead and
 * is put back if saving fails.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { FORM_PARTS, LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreLoginHelperProvider } from '@core/features/login/services/login-helper';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { CoreUserTours } from '@core/features/usertours/services/user-tours';
import { CoreConfig } from '@core/services/config';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { ignoreErrors } from '@core/utils/promises';
import { CoreSettingsHelper } from '../../services/settings-helper';

const SAFE_AREA_CLASS = 'force-safe-area-margins';
const PLUGIN_STYLE_PREFIX = 'siteplugin-';

/** Switches for those who develop the app, a site's styles or its plug-ins. They last until the app is loaded again. */
@Component({
    selector: 'page-core-app-settings-dev',
    imports: [FORM_PARTS, FormsModule, LIST_PARTS, PAGE_PARTS],
    templateUrl: './dev.html',
})
export class CoreSettingsDevPage implements OnDestroy, OnInit {
    rtl = false;
    direction: 'ltr' | 'rtl' = 'ltr';
    forceSafeAreaMargins = false;
    remoteStyles = true;
    remoteStylesCount = 0;
    pluginStyles = true;
    pluginStylesCount = 0;
    sitePlugins: { addon: string; component: string; version: string }[] = [];
    userToursEnabled = true;
    stagingSitesCount = 0;
    enableStagingSites = false;
    /**
     * The choice last read or saved. `setEnabledStagingSites` compares the switch with it to tell
     * whether there is anything to save.
     */
    previousEnableStagingSites = false;
    disabledFeatures: string[] = [];
    siteId?: string;

    /** After a reload, the styles of the site and its plug-ins come later than this page. */
    private readonly styleObserver = new MutationObserver(() => this.countStyles());

    async ngOnInit(): Promise<void> {
        this.rtl = CorePlatform.isRTL;
        this.RTLChanged();
        this.forceSafeAreaMargins = document.documentElement.classList.contains(SAFE_AREA_CLASS);
        // Must come before `loadSite`, which counts the styles before its first await and finds
        // those of the site by this ID.
        this.siteId = CoreSites.getCurrentSite()?.getId();
        void this.loadSite();

        // Without staging sites in the configuration, the saved choice isn't read and both flags
        // stay false.
        this.stagingSitesCount = CoreConstants.CONFIG.sites.filter(({ staging }) => staging).length;
        if (this.stagingSitesCount) {
            this.enableStagingSites = await CoreSettingsHelper.hasEnabledStagingSites();
            this.previousEnableStagingSites = this.enableStagingSites;
        }
    }

    ngOnDestroy(): void {
        this.styleObserver.disconnect();
    }

    RTLChanged(): void {
        this.direction = this.rtl ? 'rtl' : 'ltr';
        document.documentElement.dir = this.direction;
    }

    safeAreaChanged(): void {
        document.documentElement.classList.toggle(SAFE_AREA_CLASS, this.forceSafeAreaMargins);
    }

    remoteStylesChanged(): void {
        switchStyles(this.getSiteStyles(), this.remoteStyles);
    }

    pluginStylesChanged(): void {
        switchStyles(getPluginStyles(), this.pluginStyles);
    }

    async copyInfo(): Promise<void> {
        const { disabledFeatures, sitePlugins } = this;

        await CoreUtils.copyToClipboard(JSON.stringify({ disabledFeatures, sitePlugins }));
    }

    async resetUserTours(): Promise<void> {
        await CoreUserTours.resetTours();
        await CoreConfig.delete(CoreLoginHelperProvider.ONBOARDING_DONE);
        void CoreDomUtils.showToast('User tours have been reseted');
    }

    async setEnabledStagingSites(enabled: boolean): Promise<void> {
        if (this.enableStagingSites === this.previousEnableStagingSites) {
            return;
        }

        try {
            await CoreSettingsHelper.setEnabledStagingSites(enabled);
            this.previousEnableStagingSites = enabled;
        } catch (error) {
            // Puts the switch back. If that sets off this method again, both flags are equal by
            // then and it returns at once: with false saved and true refused, both are false.
            this.enableStagingSites = !enabled;
            void CoreDomUtils.showErrorModal(error);
        }
    }

    private async loadSite(): Promise<void> {
        const site = CoreSites.getCurrentSite();
        if (!site) {
            return;
        }

        this.userToursEnabled = !CoreUserTours.isDisabled();
        this.countStyles();
        // Also notices text that is put into a style element already there. Attributes aren't
        // watched, so `switchStyles`, which changes `media`, doesn't set off a count.
        this.styleObserver.observe(document.head, { childList: true, subtree: true });

        const config = await ignoreErrors(site.getPublicConfig());
        // "a,,b" gives "a" and "b". An empty setting gives an empty list, where `split` alone
        // would leave one empty text in it.
        this.disabledFeatures = config?.tool_mobile_disabledfeatures?.split(',').filter(Boolean) ?? [];

        // The plug-ins may still be loading when the page opens, so their list is read after this
        // wait. The styles and disabled features above don't depend on it.
        await untilSitePluginsLoaded();
        if (CoreSites.restartsAfterLogout) {
            const { CoreSitePlugins } = await import('@core/features/siteplugins/services/siteplugins');

            this.sitePlugins = CoreSitePlugins.getCurrentSitePluginList().map(({ addon, component, version }) => ({
                addon,
                component,
                version,
            }));
        }
    }

    private countStyles(): void {
        // Takes the state of the switches from the elements themselves, so they are right even if
        // the styles were switched off on an earlier visit to this page.
        ({ count: this.remoteStylesCount, enabled: this.remoteStyles } = judgeStyles(this.getSiteStyles()));
        ({ count: this.pluginStylesCount, enabled: this.pluginStyles } = judgeStyles(getPluginStyles()));
    }

    private getSiteStyles(): HTMLStyleElement[] {
        const { siteId } = this;

        // Without an account there is no ID to match, so nothing counts as a style of the site.
        return siteId ? getStyles(id => id.endsWith(siteId)) : [];
    }
}

function getPluginStyles(): HTMLStyleElement[] {
    return getStyles(id => id.startsWith(PLUGIN_STYLE_PREFIX));
}

function getStyles(matches: (id: string) => boolean): HTMLStyleElement[] {
    return [...document.head.querySelectorAll('style')].filter(({ id }) => matches(id));
}

/**
 * Elements without text are left out of the count but still have a say in `enabled`. One element
 * that isn't disabled is enough: of two with one disabled, the result is true. No elements at all
 * give 0 and false.
 */
function judgeStyles(styles: HTMLStyleElement[]): { count: number; enabled: boolean } {
    return {
        count: styles.filter(({ textContent }) => textContent?.trim()).length,
        enabled: styles.some(({ media }) => media !== 'disabled'),
    };
}

function switchStyles(styles: HTMLStyleElement[], enable: boolean): void {
    for (const style of styles) {
        if (enable) {
            style.removeAttribute('media');
        } else {
            // No device matches a media type of this name, so the browser keeps the element but
            // applies none of its rules. `judgeStyles` looks for the same word, so the two must
            // change together.
            style.media = 'disabled';
        }
    }
}

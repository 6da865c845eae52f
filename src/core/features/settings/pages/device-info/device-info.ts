/*
 * Collects facts about the app, the device and the current account in one object, which the page
 * shows and can copy as JSON. What is known at once is filled in when the page is created; the
 * rest follows step by step in `ngOnInit`, and the online state is kept up to date until the page
 * is destroyed. Quick taps switch the developers' options, a choice that is saved in `CoreConfig`
 * and also decides whether the app's folders can be opened.
 */
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import type { Subscription } from 'rxjs';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreLoginHelper } from '@core/features/login/services/login-helper';
import { CorePushNotifications } from '@core/features/pushnotifications/services/pushnotifications';
import { Device } from '@core/native/device';
import { CoreConfig } from '@core/services/config';
import { CoreFile } from '@core/services/file';
import { CoreLang } from '@core/services/lang';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { ignoreErrors } from '@core/utils/promises';

/** What people who help the user ask for. */
interface DeviceInfo {
    versionName: string;
    versionCode: number;
    compilationTime: number;
    lastCommit: string;
    platform: string;
    osVersion: string;
    userAgent: string;
    screen: string;
    isOnline: boolean;
    currentLanguage?: string;
    siteUrl?: string;
    isPrefixedUrl?: boolean;
    fileSystemRoot?: string;
    pushId?: string;
    encryptedPushSupported?: boolean;
}

const DEV_OPTIONS_SETTING = 'showDevOptions';
const TAPS_TO_UNLOCK = 5;
/**
 * Milliseconds from one tap to the next, not for all five: taps 400 apart take 1600 in all and
 * still count.
 */
const TAP_DELAY = 500;

/** Describes the app and the device. Five quick taps on the version show the way to the developers' options. */
@Component({
    selector: 'page-core-app-settings-device-info',
    imports: [LIST_PARTS, PAGE_PARTS],
    templateUrl: './device-info.html',
})
export class CoreSettingsDeviceInfoPage implements OnInit, OnDestroy {
    /**
     * The object stays the same while its fields change. The screen size is the one at creation;
     * turning the device doesn't update it.
     */
    readonly deviceInfo: DeviceInfo = {
        versionName: CoreConstants.CONFIG.versionname,
        versionCode: CoreConstants.CONFIG.versioncode,
        compilationTime: CoreConstants.BUILD.compilationTime,
        lastCommit: CoreConstants.BUILD.lastCommitHash,
        platform: Device.platform,
        osVersion: Device.version,
        userAgent: navigator.userAgent,
        screen: `${window.innerWidth} × ${window.innerHeight}`,
        isOnline: CoreNetwork.isOnline(),
    };
    currentLangName = '';
    fsClickable = false;
    showDevOptions = false;
    /**
     * In such builds the options are shown whatever is saved, and taps do nothing.
     */
    readonly devOptionsForced = CoreConstants.BUILD.isDevelopment || CoreConstants.BUILD.isTesting;

    private taps = 0;
    private tapTimer?: ReturnType<typeof setTimeout>;
    private onlineObserver?: Subscription;

    async ngOnInit(): Promise<void> {
        const { deviceInfo } = this;

        // Subscribed before the first await, so that `ngOnDestroy` finds the subscription even if
        // the user leaves while the rest is loading.
        this.onlineObserver = CoreNetwork.onChange().subscribe(() => (deviceInfo.isOnline = CoreNetwork.isOnline()));
        this.showDevOptions = this.devOptionsForced || Number(await CoreConfig.get(DEV_OPTIONS_SETTING, 0)) === 1;

        const language = await CoreLang.getCurrentLanguage();
        deviceInfo.currentLanguage = language;
        this.currentLangName = CoreConstants.CONFIG.languages[language];

        const sites = await CoreLoginHelper.getAvailableSites();
        deviceInfo.isPrefixedUrl = sites.length > 0;
        // The current account's site comes first. Without one, an address is given only if exactly
        // one site is available; with two it stays undefined, as either could be meant.
        deviceInfo.siteUrl = CoreSites.getCurrentSite()?.getURL() ?? (sites.length === 1 ? sites[0].url : undefined);

        deviceInfo.pushId = CorePushNotifications.getPushId();
        // Without a push ID the key isn't asked for and the answer is false.
        deviceInfo.encryptedPushSupported =
            !!deviceInfo.pushId && !!(await ignoreErrors(CorePushNotifications.getPublicKey()));

        if (CoreFile.isAvailable()) {
            deviceInfo.fileSystemRoot = await ignoreErrors(CoreFile.getBasePath());
            // Needs `showDevOptions`, which was settled further up.
            await this.updateFolders();
        }
    }

    ngOnDestroy(): void {
        this.onlineObserver?.unsubscribe();
        clearTimeout(this.tapTimer);
    }

    async copyInfo(): Promise<void> {
        // `JSON.stringify` drops undefined fields, so a fact that isn't known is absent from the
        // copied text.
        await CoreUtils.copyToClipboard(JSON.stringify(this.deviceInfo));
    }

    /** Copies the text of the entry that the user has tapped. */
    async copyItemInfo(event: Event): Promise<void> {
        // The tap may land on an element inside the entry, so the entry is looked for upwards from
        // there. Outside an entry nothing is copied.
        const text = (event.target as HTMLElement | null)?.closest('ion-item')?.textContent?.trim();
        if (text) {
            await CoreUtils.copyToClipboard(text);
        }
    }

    /** Counts quick taps; the fifth shows or hides the developers' options. */
    enableDevOptions(): void {
        if (this.devOptionsForced) {
            return;
        }

        // Each tap stops the countdown of the one before. If none follows in time, the countdown
        // sets the number of taps back to 0.
        clearTimeout(this.tapTimer);
        this.taps++;

        if (this.taps < TAPS_TO_UNLOCK) {
            this.tapTimer = setTimeout(() => (this.taps = 0), TAP_DELAY);

            return;
        }

        // Starts over, so switching back takes five more taps.
        this.taps = 0;
        this.showDevOptions = !this.showDevOptions;
        // Comes after the switch, because it reads the new value of `showDevOptions`.
        void this.updateFolders();

        if (this.showDevOptions) {
            void CoreConfig.set(DEV_OPTIONS_SETTING, 1);
            void CoreDomUtils.showToast('core.settings.youradev', true);
        } else {
            // Hidden is the default: with nothing saved, `ngOnInit` reads 0.
            void CoreConfig.delete(DEV_OPTIONS_SETTING);
        }
    }

    async gotoDevOptions(): Promise<void> {
        await CoreNavigator.navigate('dev');
    }

    /** Only developers can look into the app's folders. */
    private async updateFolders(): Promise<void> {
        // With other kinds of file access the folders are left as they are and `fsClickable` stays
        // false.
        if (CoreFile.usesHTMLAPI()) {
            await ignoreErrors(CoreFile.setFoldersReadable(this.showDevOptions));
            this.fsClickable = this.showDevOptions;
        }
    }
}

/*
 * Talks to the site about push notifications: reads the user's devices, switches one on or off,
 * and finds out whether the site can send at all. Answers to reads are cached under two keys with
 * a common prefix, and a change to a device doesn't touch that cache, so callers invalidate it
 * afterwards. After a login the same service may warn an administrator whose site isn't
 * configured. That path goes through the site's info, a local setting and a request before it
 * shows a prompt, whose answer can silence it for good.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import type { WSWarning } from '@core/services/ws/types';
import { CorePath } from '@core/singletons/path';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';

/** A phone that gets notifications. */
export interface PushDevice {
    id: number;
    appid: string;
    name: string;
    model: string;
    platform: string;
    version: string;

    /** Of the installation, see `Device.uuid`. */
    uuid: string;
    pushid: string;
    /**
     * Can hold either form, as the devices page writes booleans into it. Test it for truth instead
     * of comparing it with `true` or 1.
     */
    enable: boolean | number;

    /** Seconds. */
    timecreated?: number;
    timemodified?: number;
}

const CACHE_KEY = 'zqaMessageOutputAirnotifier:';

/** In the account's own settings: 1 once an administrator has heard enough of it. */
const DONT_REMIND = 'AddonMessageOutputAirnotifierDontRemindDisabled';

/** Knows which phones get the site's notifications. */
@Injectable({ providedIn: 'root' })
export class AddonMessageOutputAirnotifierProvider {
    /**
     * The request can succeed without the change being made, so `success` is checked as well. The
     * first warning becomes the error, or a general one where there is none.
     */
    async enableDevice(deviceId: number, enable: boolean, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        const { success, warnings } = await site.write<{ success: boolean; warnings?: WSWarning[] }>(
            'message_airnotifier_enable_device',
            { deviceid: deviceId, enable: !!enable },
        );

        if (!success) {
            throw warnings?.length ? new CoreWSError(warnings[0]) : new CoreError('Error enabling device');
        }
    }

    /** Whether the site can send to phones at all. */
    async isSystemConfigured(options: { siteId?: string; readingStrategy?: ReadingStrategy } = {}): Promise<boolean> {
        const site = await CoreSites.getSite(options.siteId);
        // The settings of the reading strategy are spread last, so they win over the defaults
        // before them.
        const isConfigured = await site.read<number>(
            'message_airnotifier_is_system_configured',
            {},
            {
                cacheKey: this.getSystemConfiguredCacheKey(),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                typeExpected: 'number',
                ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
            },
        );

        // Any number but exactly 1 counts as not configured.
        return isConfigured === 1;
    }

    /**
     * With `ignoreCache` neither the normal cache nor the emergency one may answer, so without a
     * connection this rejects instead of giving an old list. Left out, it adds nothing to the
     * settings, and an older answer may be returned.
     */
    async getUserDevices(ignoreCache?: boolean, siteId?: string): Promise<PushDevice[]> {
        const site = await CoreSites.getSite(siteId);
        const { devices } = await site.read<{ devices: PushDevice[] }>(
            'message_airnotifier_get_user_devices',
            { appid: CoreConstants.CONFIG.app_id },
            {
                cacheKey: this.getUserDevicesCacheKey(),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                typeExpected: 'record',
                ...(ignoreCache && { getFromCache: false, emergencyCache: false }),
            },
        );

        return devices;
    }

    async invalidateUserDevices(siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // Has to be the key that `getUserDevices` stores under, which is why both take it from one
        // method.
        await site.invalidateWsCacheForKey(this.getUserDevicesCacheKey());
    }

    /** Tells administrators that nobody's phone hears of their site. Never rejects. */
    async warnPushDisabledForAdmin(siteId?: string): Promise<void> {
        if (!siteId) {
            return;
        }

        try {
            const site = await CoreSites.getSite(siteId);

            // One true condition is enough to stop. The order saves work: the site is asked last,
            // and just for an administrator who hasn't silenced the warning. It is asked over the
            // network because a cached answer could be from before the configuration changed.
            if (
                !site.getInfo()?.userissiteadmin ||
                (await site.getLocalSiteConfig(DONT_REMIND, 0)) ||
                (await this.isSystemConfigured({ siteId, readingStrategy: ReadingStrategy.ONLY_NETWORK }))
            ) {
                return;
            }
            // Stored after the prompt has been answered, and just when the box was ticked. An
            // unticked box leaves the warning for the next login, and a prompt that rejects ends
            // in the catch with nothing stored.
            if (await this.warn(site)) {
                await site.setLocalSiteConfig(DONT_REMIND, 1);
            }
        } catch {
            // The next sign-in tries again.
        }
    }

    protected getSystemConfiguredCacheKey(): string {
        return `${CACHE_KEY}isAirnotifierConfigured`;
    }

    protected getUserDevicesCacheKey(): string {
        return `${CACHE_KEY}userDevices`;
    }

    /** Resolves with whether this was the last time. */
    private async warn(site: CoreSite): Promise<boolean> {
        const page = site.isVersionGreaterEqualThan('3.11')
            ? 'message/output/airnotifier/checkconfiguration.php'
            : 'admin/message.php';
        // The answer may be a list or a single value. An empty list is truthy in itself, so its
        // length is read: `[]` gives false, a list with one entry gives true, and undefined gives
        // false.
        const readAnswer = (data: unknown): boolean => !!(Array.isArray(data) ? data.length : data);

        return !!(await CoreDomUtils.showPrompt(
            Translate.instant('addon.messageoutput_airnotifier.pushdisabledwarning'),
            undefined,
            Translate.instant('core.dontshowagain'),
            'checkbox',
            [
                {
                    text: Translate.instant('core.ok'),
                    handler: (data, resolve) => resolve(readAnswer(data) as never),
                },
                {
                    text: Translate.instant('core.goto', { $a: Translate.instant('core.settings.settings') }),
                    handler: (data, resolve) => {
                        // The answer is settled before the browser opens, so a ticked box counts
                        // whichever button was used and however the opening goes.
                        resolve(readAnswer(data) as never);
                        // Administrators can't be signed in there by the app.
                        void CoreUtils.openInBrowser(CorePath.concatenatePaths(site.getURL(), page), {
                            showBrowserWarning: false,
                        });
                    },
                },
            ],
        ));
    }
}

export const AddonMessageOutputAirnotifier = makeSingleton(AddonMessageOutputAirnotifierProvider);

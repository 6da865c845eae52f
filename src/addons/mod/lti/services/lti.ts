import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import type { CoreSite } from '@core/classes/site/site';
import { type ActivityInstance, CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreFile, CoreFileProvider } from '@core/services/file';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { CoreWindow } from '@core/singletons/window';
import { ignoreErrors } from '@core/utils/promises';
import { LTI_COMPONENT } from '../component';

export type LtiTool = ActivityInstance;

export interface LtiLaunchParameter {
    name: string;
    value: string;
}

/** What a tool needs to know of the user. The site has signed it for a single launch. */
export interface LtiLaunchData {
    /** Address of the tool. */
    endpoint: string;
    parameters: LtiLaunchParameter[];
}

const SWITCHES = 'CoreCourseModuleDelegate_AddonModLti';

/** Opens tools of other providers that belong to a course. */
@Injectable({ providedIn: 'root' })
export class AddonModLtiProvider extends CoreCourseActivityServiceBase<LtiTool> {
    /**
     * Emptied at each start. In a browser, `files-worker.js` lets only pages in this folder run scripts and send forms, so nothing
     * else may be stored there.
     */
    private static readonly LAUNCHER_FILE_NAME = `${CoreFileProvider.TMPFOLDER}/tool-launcher/lti_launcher.html`;

    constructor() {
        super({ modName: 'lti', component: LTI_COMPONENT });

        // What it holds of the user has served its purpose then.
        CoreEvents.on(CoreEvents.IAB_EXIT, () => void ignoreErrors(this.deleteLauncher()));
        CoreEvents.on(CoreEvents.LOGOUT, () => void ignoreErrors(this.deleteLauncher()));
    }

    getLti(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<LtiTool> {
        return this.getActivity(courseId, cmId, options);
    }

    /** Always asks the site: what it has signed before is no longer valid. */
    getLtiLaunchData(toolId: number, siteId?: string): Promise<LtiLaunchData> {
        return this.read(
            'mod_lti_get_tool_launch_data',
            { toolid: toolId },
            {
                getFromCache: false,
                saveToCache: false,
                emergencyCache: false,
                cacheKey: this.getCacheKey('launch', toolId),
                component: undefined,
            },
            { siteId },
        );
    }

    invalidateLti(courseId: number, siteId?: string): Promise<void> {
        return this.invalidateActivities(courseId, siteId);
    }

    invalidateLtiLaunchData(toolId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getCacheKey('launch', toolId), siteId);
    }

    /** Hands the user over to the tool. Rejects when the user doesn't want to leave the app. */
    async launch(url: string, parameters: LtiLaunchParameter[]): Promise<void> {
        if (!CoreUrlUtils.isHttpURL(url)) {
            throw new CoreError(Translate.instant('addon.mod_lti.errorinvalidlaunchurl'));
        }

        const launcher = await this.generateLauncher(url, parameters);

        if (CorePlatform.isMobile()) {
            CoreUtils.openInApp(launcher, { originalUrl: url });
        } else {
            await CoreWindow.confirmOpenBrowserIfNeeded(url);
            await CoreUtils.openInBrowser(launcher, { showBrowserWarning: false, originalUrl: url });
        }
    }

    /** Writes a page that sends the parameters to the tool as soon as it opens. Resolves with its address. */
    async generateLauncher(url: string, parameters: LtiLaunchParameter[]): Promise<string> {
        if (!CoreFile.isAvailable()) {
            return url;
        }

        const entry = await CoreFile.writeFile(AddonModLtiProvider.LAUNCHER_FILE_NAME, makeLauncher(url, parameters));

        return entry.toURL();
    }

    async deleteLauncher(): Promise<void> {
        await CoreFile.removeFile(AddonModLtiProvider.LAUNCHER_FILE_NAME);
    }

    /** Whether the site launches the tool itself, in the browser. */
    async shouldLaunchInBrowser(siteId?: string): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);

        return site.isVersionGreaterEqualThan('3.11')
            ? !this.isLaunchViaSiteDisabledInSite(site)
            : this.isOpenInAppBrowserDisabledInSite(site);
    }

    isLaunchViaSiteDisabledInSite(site: CoreSite | undefined = CoreSites.getCurrentSite()): boolean {
        return !!site?.isFeatureDisabled(`${SWITCHES}:launchViaSite`);
    }

    isOpenInAppBrowserDisabledInSite(site: CoreSite | undefined = CoreSites.getCurrentSite()): boolean {
        return !!site?.isFeatureDisabled(`${SWITCHES}:openInAppBrowser`);
    }
}

export const AddonModLti = makeSingleton(AddonModLtiProvider);

function makeLauncher(url: string, parameters: LtiLaunchParameter[]): string {
    const escape = (value?: string): string => CoreTextUtils.escapeHTML(value ?? '');
    const fields = parameters.map(({ name, value }) =>
        name === 'ext_submit'
            ? `<input type="submit" value="${escape(value)}" />`
            : `<input type="hidden" name="${escape(name)}" value="${escape(value)}" />`,
    );

    // A parameter may be called "submit", and would stand in the way of the form's own function.
    // Without its encoding, browsers garble names such as "José", and the tool refuses what the site has signed.
    return `<meta charset="utf-8" />
<form action="${escape(url)}" name="ltiLaunchForm" method="post" encType="application/x-www-form-urlencoded">
${fields.join('\n')}
</form>
<script>
window.onload = () => HTMLFormElement.prototype.submit.call(document.ltiLaunchForm);
</script>`;
}

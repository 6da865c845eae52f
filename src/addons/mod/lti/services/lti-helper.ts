/*
 * Takes a tool from a tap to its launch: it checks the connection, lets the site launch the tool
 * in the browser or fetches signed data for a launcher, and then reports the view. The report
 * comes last, so an awaited step that throws ends the launch without it.
 */
import { Injectable } from '@angular/core';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreCourse } from '@core/features/course/services/course';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreWindow } from '@core/singletons/window';
import { getToolLaunchPath } from '@core/site-protocol/lti';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModLti } from './lti';

/** Launches tools from wherever they are listed. */
@Injectable({ providedIn: 'root' })
export class AddonModLtiHelperProvider {
    /** Tells the user when it doesn't work. */
    async getDataAndLaunch(courseId: number, module: CourseModuleRecord): Promise<void> {
        await CoreDomUtils.tryWhileLoading(async () => {
            if (!CoreNetwork.isOnline()) {
                // A browser would open for nothing, and the site be told that the tool was seen.
                throw new CoreNetworkError();
            }

            const site = CoreSites.getRequiredCurrentSite();
            // Launch data and view go by this id, while the launch path takes the course module's
            // id.
            const toolId = module.instance ?? 0;

            if (await AddonModLti.shouldLaunchInBrowser()) {
                const url = site.createSiteUrl(getToolLaunchPath(module.id));

                // Asked here, so the next call switches its own warning off.
                await CoreWindow.confirmOpenBrowserIfNeeded(url);
                await site.openInBrowserWithAutoLogin(url, undefined, { showBrowserWarning: false });
            } else {
                const { endpoint, parameters } = await AddonModLti.getLtiLaunchData(toolId);

                await AddonModLti.launch(endpoint, parameters);
            }

            // Completion is checked after the site has logged the view, since that may be what
            // completes the activity. Nothing waits for it: the loading can end before, and a
            // failure here shows no error for a tool that has opened.
            void ignoreErrors(
                AddonModLti.logView(toolId).then(() =>
                    CoreCourse.checkModuleCompletion(courseId, module.completiondata),
                ),
            );
        }, 'addon.mod_lti.errorgetlti');
    }
}

export const AddonModLtiHelper = makeSingleton(AddonModLtiHelperProvider);

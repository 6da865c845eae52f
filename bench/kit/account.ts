import type { CoreSite } from '@core/classes/site/site';
import { CoreConstants } from '@core/constants';
import { CoreSites } from '@core/services/sites';

let site: Promise<CoreSite> | undefined;

/** The demo student's account. */
export function signIn(): Promise<CoreSite> {
    site ??= (async () => {
        const { url, username, password } = CoreConstants.CONFIG.demo_sites.student;
        const { siteUrl, token, privateToken } = await CoreSites.getUserToken(url, username, password);

        return CoreSites.getSite(await CoreSites.newSite(siteUrl, token, privateToken));
    })();

    return site;
}

let pictures = 0;

/** The address of a picture of 20 kB that the device doesn't have yet. */
export async function getPictureUrl(): Promise<string> {
    const { siteUrl } = await signIn();

    return `${siteUrl}/webservice/pluginfile.php/1/course/overviewfiles/benchmark.svg?picture=${++pictures}`;
}

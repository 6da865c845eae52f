/*
 * Reads two sets of settings from the site, each through the cached request functions and under
 * its own function name as cache key. Settings for signed-in users arrive as a list of names and
 * values and are turned into strings, either one setting or an object of them all. Public settings
 * come from an AJAX call that may be repeated as a GET request, and receiving them can change the
 * address stored in the site object.
 */
import { firstValueFrom, map, type Observable } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import type { CoreSiteError } from '@core/classes/errors/siteerror';
import { Sites } from '@core/services/sites/contract';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreWS } from '@core/services/ws';
import { PUBLIC_CONFIG_FUNCTION } from '@core/services/ws/errors';
import type { SiteRequests } from './requests';
import type { CoreSite } from './site';
import { ReadingStrategy, type SiteConfig, type SitePublicConfig } from './types';

interface ConfigAnswer {
    settings: { name: string; value: unknown }[];
}

/**
 * Serves as function name and as cache key, so `invalidateConfig` reaches the responses that
 * `getConfigObservable` stores.
 */
const CONFIG_FUNCTION = 'tool_mobile_get_config';

/** The site's settings: those for signed-in users, and those for everybody. */
export class SiteConfiguration {
    constructor(
        private readonly site: CoreSite,
        private readonly requests: SiteRequests,
    ) {}

    /**
     * Without a name, emits all settings as one object. With a name that the site didn't send, the
     * observable fails, because `findSetting` throws inside `map`.
     */
    getConfigObservable(name?: string, readingStrategy?: ReadingStrategy): Observable<SiteConfig | string> {
        return this.site
            .readObservable<ConfigAnswer>(
                CONFIG_FUNCTION,
                {},
                { cacheKey: CONFIG_FUNCTION, ...Sites.getReadingStrategyPreSets(readingStrategy) },
            )
            .pipe(map(({ settings }) => (name ? findSetting(settings, name) : toConfig(settings))));
    }

    /**
     * Takes only the first response, so an update that the observable emits later is not seen
     * here.
     */
    getConfig(name?: string, ignoreCache = false): Promise<SiteConfig | string> {
        return firstValueFrom(this.getConfigObservable(name, ignoreCache ? ReadingStrategy.ONLY_NETWORK : undefined));
    }

    invalidateConfig(): Promise<void> {
        return this.site.invalidateWsCacheForKey(CONFIG_FUNCTION);
    }

    getPublicConfig(readingStrategy?: ReadingStrategy): Promise<SitePublicConfig> {
        return firstValueFrom(
            this.requests.requestObservable<SitePublicConfig>(
                PUBLIC_CONFIG_FUNCTION,
                {},
                {
                    getFromCache: true,
                    saveToCache: true,
                    reusePending: true,
                    cacheKey: PUBLIC_CONFIG_FUNCTION,
                    ...Sites.getReadingStrategyPreSets(readingStrategy),
                },
                () => this.requestPublicConfig(),
            ),
        );
    }

    async requestPublicConfig(): Promise<SitePublicConfig> {
        const config = await this.askPublicConfig();

        // Done before the settings are returned, so whoever waits for them finds the new address
        // in the site object.
        if (config.httpswwwroot) {
            this.site.siteUrl = CoreUrlUtils.removeUrlParams(config.httpswwwroot);
        }

        // An identical call by another site object may share this response.
        return structuredClone(config);
    }

    private async askPublicConfig(): Promise<SitePublicConfig> {
        const preSets = { siteUrl: this.site.getURL() };
        const isKnown = !!this.site.getInfo();
        const isRecent = this.site.isVersionGreaterEqualThan('3.8');

        try {
            return await CoreWS.callAjax<SitePublicConfig>(PUBLIC_CONFIG_FUNCTION, {}, preSets);
        } catch (error) {
            // Only a `codingerror` is worth a second attempt. A site whose information is loaded
            // and whose version is below 3.8 gets none; a site without information does, since its
            // version can't rule it out.
            if ((error as CoreSiteError | undefined)?.errorcode !== 'codingerror' || (isKnown && !isRecent)) {
                throw error;
            }

            // A redirect causes this error, because it drops the request's body. Retry with the parameters in the URL.
            try {
                return await CoreWS.callAjax<SitePublicConfig>(
                    PUBLIC_CONFIG_FUNCTION,
                    {},
                    { ...preSets, noLogin: true, useGet: true },
                );
            } catch (secondError) {
                // A site that isn't known to be recent gets here only if its information is
                // missing. The GET request may then fail just because the site is too old for it,
                // so the first error tells more.
                throw isRecent ? secondError : error;
            }
        }
    }
}

/**
 * A setting without a value counts as found and gives an empty string; only a missing name throws.
 * Other values become text, so `0` gives '0' and `false` gives 'false'.
 */
function findSetting(settings: ConfigAnswer['settings'], name: string): string {
    const setting = settings.find(setting => setting.name === name);

    if (!setting) {
        throw new CoreError(`Site config not found: ${name}`);
    }

    return String(setting.value ?? '');
}

/**
 * If a name occurs twice, the last value wins here, while `findSetting` returns the first.
 */
function toConfig(settings: ConfigAnswer['settings']): SiteConfig {
    return Object.fromEntries(settings.map(({ name, value }) => [name, String(value ?? '')]));
}

import { Injectable } from '@angular/core';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { CoreSites } from '@core/services/sites';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';

type LinkParams = Record<string, string>;

/** How long a link that nobody recognises waits for the site's plug-ins, in milliseconds. */
const SLOW_PLUGINS = 10_000;

/** Recognises some of the site's addresses and opens the app's own screens for them. */
export interface ContentLinkHandler {
    /** Unique name. */
    name: string;

    /** Tried on whole addresses; written for the part behind the site's own address. */
    pattern?: RegExp;

    /** Sites switch the handler off by this name. */
    featureName?: string;

    /** Higher comes first where several handlers know an address. */
    priority?: number;

    /**
     * What can be done with the address.
     *
     * @param siteIds The accounts that the address belongs to.
     * @param params The address's parameters, as texts.
     */
    getActions(
        siteIds: string[],
        url: string,
        params: LinkParams,
        courseId?: number,
        data?: unknown,
    ): ContentLinkAction[] | Promise<ContentLinkAction[]>;

    /** @param url The address behind the site's own. */
    isEnabled?(siteId: string, url: string, params: LinkParams, courseId?: number): boolean | Promise<boolean>;

    /** The site's address, if the handler knows the link. */
    getSiteUrl(url: string): string | undefined;
}

/** One thing that the app can do with an address. */
export interface ContentLinkAction {
    action(siteId?: string): unknown;

    /** Language key. */
    message?: string;
    icon?: string;

    /**
     * What the user is asked before a link does it. Needed for all that changes something: anybody can write a link, and
     * some open without a tap.
     */
    question?: string;

    /** The accounts that can do it. The delegate fills it. */
    sites?: string[];
}

/** Knows which addresses of a site the app can open by itself. */
@Injectable({ providedIn: 'root' })
export class CoreContentLinksDelegateService {
    protected readonly logger = CoreLogger.getInstance('CoreContentLinksDelegate');
    protected readonly handlers = new Map<string, ContentLinkHandler>();

    /** Returns false when there is a handler of this name. */
    registerHandler(handler: ContentLinkHandler): boolean {
        if (this.handlers.has(handler.name)) {
            this.logger.log(`Addon '${handler.name}' already registered`);

            return false;
        }

        this.logger.log(`Registered addon '${handler.name}'`);
        this.handlers.set(handler.name, handler);

        return true;
    }

    /** What can be done with an address, best first. */
    async getActionsFor(
        url: string,
        courseId?: number,
        username?: string,
        data?: unknown,
    ): Promise<ContentLinkAction[]> {
        if (!url) {
            return [];
        }

        const siteIds = await CoreSites.getSiteIdsFromUrl(url, true, username);
        const { size } = this.handlers;
        const actions = await this.findActions(siteIds, url, courseId, data);
        if (actions.length || !siteIds.some(siteId => CoreSites.isCurrentSite(siteId))) {
            return actions;
        }

        await untilSitePluginsLoaded(SLOW_PLUGINS);

        return this.handlers.size > size ? this.findActions(siteIds, url, courseId, data) : actions;
    }

    /** The address of the site that a link points to. */
    getSiteUrl(url: string): string | undefined {
        if (!url) {
            return undefined;
        }

        for (const handler of this.handlers.values()) {
            const siteUrl = handler.getSiteUrl(url);
            if (siteUrl) {
                return siteUrl;
            }
        }

        return undefined;
    }

    private async findActions(
        siteIds: string[],
        url: string,
        courseId?: number,
        data?: unknown,
    ): Promise<ContentLinkAction[]> {
        const params = CoreUrlUtils.extractUrlParams(url);
        const handlers = [...this.handlers.values()].filter(({ pattern }) => pattern && url.search(pattern) >= 0);

        const entries = await Promise.all(
            handlers.map(async handler => {
                try {
                    const sites = await this.getEnabledSites(handler, siteIds, url, params, courseId);
                    if (!sites.length) {
                        return { priority: handler.priority, actions: [] };
                    }

                    const actions = await handler.getActions(sites, url, params, courseId, data);
                    actions.forEach(action => (action.sites = sites));

                    return { priority: handler.priority, actions };
                } catch (error) {
                    this.logger.error(`'${handler.name}' failed for a link`, error);

                    return { priority: handler.priority, actions: [] };
                }
            }),
        );

        return this.sortActionsByPriority(entries);
    }

    protected async isHandlerEnabled(
        handler: ContentLinkHandler,
        url: string,
        params: LinkParams,
        courseId: number | undefined,
        siteId: string,
    ): Promise<boolean> {
        if (handler.featureName && (await CoreSites.isFeatureDisabled(handler.featureName, siteId))) {
            return false;
        }

        return handler.isEnabled ? handler.isEnabled(siteId, url, params, courseId) : true;
    }

    protected sortActionsByPriority(
        entries: { priority?: number; actions: ContentLinkAction[] }[],
    ): ContentLinkAction[] {
        return [...entries].sort((a, b) => (b.priority ?? 0) - (a.priority ?? 0)).flatMap(({ actions }) => actions);
    }

    private async getEnabledSites(
        handler: ContentLinkHandler,
        siteIds: string[],
        url: string,
        params: LinkParams,
        courseId?: number,
    ): Promise<string[]> {
        const enabled = await Promise.all(
            siteIds.map(async siteId => {
                const siteUrl = CoreUrlUtils.removeProtocolAndWWW((await CoreSites.getSite(siteId)).getURL());
                const address = CoreUrlUtils.removeProtocolAndWWW(url);
                const relativeUrl = address.startsWith(siteUrl) ? address.substring(siteUrl.length) : url;

                return this.isHandlerEnabled(handler, relativeUrl, params, courseId, siteId);
            }),
        );

        return siteIds.filter((_, index) => enabled[index]);
    }
}

export const CoreContentLinksDelegate = makeSingleton(CoreContentLinksDelegateService);

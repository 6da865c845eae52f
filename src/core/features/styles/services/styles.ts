import { Injectable } from '@angular/core';
import { Md5 } from 'ts-md5';
import { CoreError } from '@core/classes/errors/error';
import type { SitePublicConfig } from '@core/classes/site/types';
import { CoreApp } from '@core/services/app';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises, ignoreErrors } from '@core/utils/promises';

/** Gives sites a look of their own. */
export interface StyleHandler {
    /** Unique, and part of element ids. */
    name: string;

    /** @param config Given for a site that somebody is signing in to: it isn't stored yet. */
    isEnabled(siteId: string, config?: SitePublicConfig): Promise<boolean>;

    /** The style sheet's text. */
    getStyle(siteId: string, config?: SitePublicConfig): Promise<string>;

    /** The text that the device has of it, if any. The site has this look until `getStyle` resolves. */
    getStoredStyle?(siteId: string): Promise<string | undefined>;
}

interface SiteStyles {
    disabled: boolean;
    /** What each handler's element holds, as a digest. An empty one was never written. */
    digests: Map<string, string>;
}

/** Stands for the site that somebody is signing in to. */
const TMP_SITE_ID = 'tmpsite';

/**
 * Dresses the app in the look of the current site.
 *
 * Each site has one style element for each handler, and only those of the current site apply.
 */
@Injectable({ providedIn: 'root' })
export class CoreStylesService {
    protected readonly logger = CoreLogger.getInstance('CoreStylesService');
    protected readonly styleHandlers: StyleHandler[] = [];
    protected readonly stylesEls = new Map<string, SiteStyles>();
    private readonly firstLoads = new Map<string, Promise<void>>();

    /** Call it when the app starts. */
    registerStyleHandler(styleHandler: StyleHandler): void {
        this.styleHandlers.push(styleHandler);
    }

    /** Follows the current site from now on, and prepares the look of all sites. */
    async initialize(): Promise<void> {
        this.listenEvents();

        await this.preloadCurrentSite();
        await this.preloadSites();
    }

    protected listenEvents(): void {
        CoreEvents.on(CoreEvents.SITE_ADDED, ({ siteId }) => this.addSite(siteId));

        CoreEvents.on(CoreEvents.SITE_UPDATED, async ({ siteId }) => {
            if (CoreSites.getCurrentSiteId() !== siteId) {
                return;
            }

            try {
                await this.load(siteId);
            } catch (error) {
                this.logger.error('Error loading site after site update', error);
            }
        });

        CoreEvents.on(CoreEvents.LOGIN, async ({ siteId }) => {
            const isLoaded = this.addSite(siteId);
            this.enableSiteStyles(siteId);

            // A new account has its style sheet a little later. Until then it keeps the look of the sign-in page.
            await isLoaded;
            if (CoreSites.isCurrentSite(siteId)) {
                this.unloadTmpStyles();
            }
        });
        CoreEvents.on(CoreEvents.LOGOUT, () => this.clear());
        CoreEvents.on(CoreEvents.SITE_DELETED, ({ siteId }) => this.removeSite(siteId));

        CoreEvents.on(CoreEvents.LOGIN_SITE_CHECKED, async ({ config }) => {
            try {
                await this.loadTmpStyles(config as SitePublicConfig);
            } catch (error) {
                this.logger.error('Error loading tmp styles', error);
            }
        });
        CoreEvents.on(CoreEvents.LOGIN_SITE_UNCHECKED, ({ loginSuccessful }) => {
            // After a sign-in they stay until the site's own ones take over.
            if (!loginSuccessful) {
                this.unloadTmpStyles();
            }
        });
    }

    protected async preloadCurrentSite(): Promise<void> {
        const siteId = await ignoreErrors(CoreSites.getStoredCurrentSiteId());

        if (siteId) {
            await this.addSite(siteId);
        }
    }

    protected async preloadSites(): Promise<void> {
        const siteIds = await CoreSites.getSitesIds();

        await allPromises(siteIds.map(siteId => this.addSite(siteId)));
    }

    /** Resolves when the site's styles have been read for the first time, or couldn't be. */
    protected async addSite(siteId?: string): Promise<void> {
        if (!siteId) {
            return;
        }
        if (!this.stylesEls.has(siteId)) {
            this.createStyleElements(siteId, true);
            this.firstLoads.set(
                siteId,
                this.load(siteId, true).catch(error => this.logger.error('Error loading site after site init', error)),
            );
        }

        await this.firstLoads.get(siteId);
    }

    protected removeSite(siteId?: string): void {
        const site = siteId && this.stylesEls.get(siteId);
        if (!site) {
            return;
        }

        site.digests.forEach((_, name) => this.findElement(siteId, name)?.remove());
        this.stylesEls.delete(siteId);
        this.firstLoads.delete(siteId);
        CoreApp.setStatusBarColor();
    }

    /** Asks the handlers for a site's styles again. Without an id it is the current site. */
    protected async load(siteId?: string, disabled = false): Promise<void> {
        const id = siteId || CoreSites.getCurrentSiteId();
        const site = this.stylesEls.get(id);
        if (!site) {
            throw new CoreError(`Cannot load styles, site not found: ${siteId ?? ''}`);
        }

        this.logger.debug('Load site', id, disabled);

        this.setDisabled(id, site, disabled);
        await allPromises(this.styleHandlers.map(handler => this.setStyle(id, handler)));

        if (!disabled) {
            CoreApp.setStatusBarColor();
        }
    }

    /**
     * Writes what a handler gives, unless it is there already. Whether it applies stays as it is by then: the user may have
     * signed in or out while the handler was working.
     */
    protected async setStyle(siteId: string, handler: StyleHandler, config?: SitePublicConfig): Promise<void> {
        const site = this.stylesEls.get(siteId);
        const isEnabled = await handler.isEnabled(siteId, config);

        if (isEnabled && site && !config && !site.digests.get(handler.name)) {
            const stored = await ignoreErrors(handler.getStoredStyle?.(siteId));
            if (stored) {
                this.writeStyle(siteId, site, handler, stored);
            }
        }
        this.writeStyle(siteId, site, handler, isEnabled ? await handler.getStyle(siteId, config) : '');
    }

    private writeStyle(siteId: string, site: SiteStyles | undefined, handler: StyleHandler, text: string): void {
        const style = text.trim();
        const digest = Md5.hashStr(style);

        if (!site || this.stylesEls.get(siteId) !== site) {
            throw new CoreError(`Cannot load styles, site not found: ${siteId}`);
        }
        if (site.digests.get(handler.name) === digest) {
            return;
        }

        const element = this.findElement(siteId, handler.name);
        site.digests.set(handler.name, element ? digest : '');

        if (element) {
            element.textContent = style;
            this.disableStyleElement(element, site.disabled);
        }
    }

    protected enableSiteStyles(siteId = CoreSites.getCurrentSiteId()): void {
        const site = this.stylesEls.get(siteId);

        if (site) {
            this.setDisabled(siteId, site, false);
            CoreApp.setStatusBarColor();
        }
    }

    /** Goes back to the app's own look. */
    protected clear(): void {
        this.stylesEls.forEach((site, siteId) => this.setDisabled(siteId, site, true));
        CoreApp.setStatusBarColor();
    }

    protected async loadTmpStyles(config: SitePublicConfig): Promise<void> {
        this.createStyleElements(TMP_SITE_ID, false);
        await allPromises(this.styleHandlers.map(handler => this.setStyle(TMP_SITE_ID, handler, config)));
        CoreApp.setStatusBarColor();
    }

    protected unloadTmpStyles(): void {
        this.removeSite(TMP_SITE_ID);
    }

    protected createStyleElements(siteId: string, disabled: boolean): void {
        const site: SiteStyles = { disabled, digests: new Map() };
        this.stylesEls.set(siteId, site);

        for (const { name } of this.styleHandlers) {
            site.digests.set(name, '');

            if (!this.findElement(siteId, name)) {
                const element = document.createElement('style');
                element.id = this.getStyleId(siteId, name);
                document.head.append(element);
                this.disableStyleElement(element, disabled);
            }
        }
    }

    protected setDisabled(siteId: string, site: SiteStyles, disabled: boolean): void {
        site.disabled = disabled;
        site.digests.forEach((_, name) => this.disableStyleElementByName(siteId, name, disabled));
    }

    protected disableStyleElementByName(siteId: string, name: string, disable: boolean): void {
        const element = this.findElement(siteId, name);

        if (element) {
            this.disableStyleElement(element, disable);
        }
    }

    /** The attribute shows the state to whoever looks at the document. */
    protected disableStyleElement(element: HTMLStyleElement, disable: boolean): void {
        element.disabled = disable;

        if (disable) {
            element.setAttribute('media', 'disabled');
        } else {
            element.removeAttribute('media');
        }
    }

    protected findElement(siteId: string, handlerName: string): HTMLStyleElement | null {
        return document.head.querySelector<HTMLStyleElement>(`style#${this.getStyleId(siteId, handlerName)}`);
    }

    /** It ends with the site's id: the development settings find a site's elements by that. */
    protected getStyleId(siteId: string, handlerName: string): string {
        return `${handlerName}-${siteId}`;
    }
}

export const CoreStyles = makeSingleton(CoreStylesService);

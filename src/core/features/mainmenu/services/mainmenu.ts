import { Injectable } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { Device } from '@core/native/device';
import { CoreLang } from '@core/services/lang';
import { CorePlatform } from '@core/services/platform';
import { CoreScreen } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import type { MainMenuTab } from '@core/services/navigator/main-menu-tabs';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreMainMenuDelegate, type MainMenuHandlerToDisplay } from './mainmenu-delegate';

/** An entry that the configuration or the site adds to the "more" page. */
export interface CustomMenuItem {
    label: string;
    url: string;

    /** How the address opens: "app", "inappbrowser", "browser" or "embedded". */
    type?: string;
    icon?: string;
}

/** Sites list their own entries in this setting: one a line, "label|address|type|language|icon". */
const SITE_ITEMS_SETTING = 'tool_mobile_custommenuitems';

/** Most tabs that a phone's bar takes, "more" included. */
const MAX_PHONE_TABS = 5;

/** Decides what is on the bar of the main menu and where the bar goes. */
@Injectable({ providedIn: 'root' })
export class CoreMainMenuProvider {
    /** Tabs when the window doesn't tell how many fit. */
    static readonly NUM_MAIN_HANDLERS = 4;

    /** Least room that a tab takes along the bar, in pixels. */
    static readonly ITEM_MIN_WIDTH = 72;
    static readonly MORE_PAGE_NAME = 'more';
    static readonly MAIN_MENU_HANDLER_BADGE_UPDATED = 'main_menu_handler_badge_updated';
    static readonly MAIN_MENU_VISIBILITY_UPDATED = 'main_menu_visibility_updated';

    /** The tabs that the bar has now, without "more". */
    async getCurrentMainMenuHandlers(): Promise<MainMenuHandlerToDisplay[]> {
        return this.getTabsOfBar(await CoreMainMenuDelegate.getHandlersWhenLoaded());
    }

    /** Those of the main menu's entries that have a tab; the others are on the "more" page. */
    getTabsOfBar(handlers: MainMenuHandlerToDisplay[]): MainMenuHandlerToDisplay[] {
        return handlers.filter(({ onlyInMore }) => !onlyInMore).slice(0, this.getNumItems());
    }

    /** All that may become tabs, for the navigator. */
    getTabs(): MainMenuTab[] {
        return CoreMainMenuDelegate.getHandlers();
    }

    async getCustomMenuItems(siteId?: string): Promise<CustomMenuItem[]> {
        const items = await Promise.all([this.getCustomMenuItemsFromSite(siteId), this.getCustomItemsFromConfig()]);

        return items.flat();
    }

    /** How many tabs fit on the bar, without "more". */
    getNumItems(): number {
        const { innerWidth, innerHeight } = window;
        if (this.isResponsiveMainMenuItemsDisabledInCurrentSite() || !innerWidth) {
            return CoreMainMenuProvider.NUM_MAIN_HANDLERS;
        }

        const count = CoreScreen.isTablet
            ? Math.floor(innerHeight / CoreMainMenuProvider.ITEM_MIN_WIDTH)
            : Math.min(MAX_PHONE_TABS, Math.floor(innerWidth / CoreMainMenuProvider.ITEM_MIN_WIDTH));

        return Math.max(1, count - 1);
    }

    getTabPlacement(): 'bottom' | 'side' {
        return CoreScreen.isTablet ? 'side' : 'bottom';
    }

    async isMainMenuTab(pageName: string): Promise<boolean> {
        return pageName === CoreMainMenuProvider.MORE_PAGE_NAME || this.isCurrentMainMenuHandler(pageName);
    }

    async isCurrentMainMenuHandler(pageName: string): Promise<boolean> {
        const handlers = await this.getCurrentMainMenuHandlers();

        return handlers.some(({ page }) => getTabName(page) === pageName);
    }

    isResponsiveMainMenuItemsDisabledInCurrentSite(): boolean {
        return !!CoreSites.getCurrentSite()?.isFeatureDisabled('NoDelegate_ResponsiveMainMenuItems');
    }

    protected async getCustomItemsFromConfig(): Promise<CustomMenuItem[]> {
        const items = CoreConstants.CONFIG.customMainMenuItems;
        if (!items) {
            return [];
        }

        const language = await CoreLang.getCurrentLanguage();
        const fallback = CoreConstants.CONFIG.default_lang || 'en';
        const replacements = {
            devicetype: CorePlatform.isAndroid() ? 'Android' : CorePlatform.isIOS() ? 'iPhone or iPad' : 'Other',
            osversion: Device.version,
        };

        return items
            .filter(
                ({ label, url }) =>
                    !!url && !!label && (typeof label === 'string' || language in label || fallback in label),
            )
            .map(item => ({
                ...item,
                url: replacePlaceholders(item.url, replacements),
                label: typeof item.label === 'string' ? item.label : item.label[language] || item.label[fallback],
            }));
    }

    protected async getCustomMenuItemsFromSite(siteId?: string): Promise<CustomMenuItem[]> {
        const site = await CoreSites.getSite(siteId);
        const setting = site.getStoredConfig(SITE_ITEMS_SETTING);
        if (!setting) {
            return [];
        }

        const language = await CoreLang.getCurrentLanguage();
        const items = new Map<string, { item: CustomMenuItem; rank: number }>();

        for (const line of setting.split(/\r?\n/)) {
            const [label, url, type, itemLanguage, icon] = line.split('|').map(part => part.trim());
            if (!label || !url) {
                continue;
            }

            // The same address can stand there in several languages: the user's wins, then one for all, then any.
            const isOwn = itemLanguage?.replace('_only', '').replace('_', '-').toLowerCase() === language;
            if (itemLanguage?.endsWith('_only') && !isOwn) {
                continue;
            }

            const rank = isOwn ? 2 : itemLanguage ? 0 : 1;
            const key = `${url}#${type}`;
            if (rank > (items.get(key)?.rank ?? -1)) {
                items.set(key, { item: { label, url, type, icon }, rank });
            }
        }

        return [...items.values()].map(({ item }) => item);
    }
}

export const CoreMainMenu = makeSingleton(CoreMainMenuProvider);

function getTabName(page: string): string {
    const position = page.indexOf('/');

    return position > 0 ? page.substring(0, position) : page;
}

function replacePlaceholders(text: string, values: Record<string, string>): string {
    return text.replace(/\{\{\s*(\w+)\s*\}\}/g, (_, name: string) => encodeURIComponent(values[name] ?? ''));
}

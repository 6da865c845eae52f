import { Injectable } from '@angular/core';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import { CoreConstants } from '@core/constants';
import { CoreConfig, CoreConfigProvider } from '@core/services/config';
import { Sites } from '@core/services/sites/contract';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises } from '@core/utils/promises';

export enum CoreAnalyticsEventType {
    VIEW_ITEM = 'view_item',
    VIEW_ITEM_LIST = 'view_item_list',
    PUSH_NOTIFICATION = 'push_notification',
    DOWNLOAD_FILE = 'download_file',
    OPEN_LINK = 'open_link',
}

/** The user sees an item or a list. */
export interface AnalyticsViewEvent {
    type: CoreAnalyticsEventType.VIEW_ITEM | CoreAnalyticsEventType.VIEW_ITEM_LIST;

    /** The site's function that gives what the screen shows, or an empty text. */
    ws: string;

    /** Title, as the user reads it. */
    name: string;

    /** Ids of what is shown, and the feature's own word in `category`. */
    data?: { category?: string; [name: string]: unknown };

    /** The site's page that shows the same, from the site's root on or whole. */
    url?: string;
}

export interface AnalyticsNotificationEvent {
    type: CoreAnalyticsEventType.PUSH_NOTIFICATION;
    eventName: string;
    data: object;
}

export interface AnalyticsDownloadEvent {
    type: CoreAnalyticsEventType.DOWNLOAD_FILE;
    fileUrl: string;
}

export interface AnalyticsLinkEvent {
    type: CoreAnalyticsEventType.OPEN_LINK;

    /** Without the app's own tokens. */
    link: string;
}

export type AnalyticsEvent =
    AnalyticsViewEvent | AnalyticsNotificationEvent | AnalyticsDownloadEvent | AnalyticsLinkEvent;

/** Sends events to where somebody counts them. */
export interface AnalyticsHandler extends DelegateHandler {
    logEvent(event: AnalyticsEvent & { siteId: string }): Promise<void>;

    /** Hears the user's choice. */
    enableAnalytics?(enable: boolean): Promise<void>;
}

/** Hands on what the user looks at and opens to the handlers that count it, if the user agrees. */
@Injectable({ providedIn: 'root' })
export class CoreAnalyticsService extends CoreDelegate<AnalyticsHandler> {
    constructor() {
        super('CoreAnalyticsService', true);

        CoreEvents.on(CoreConfigProvider.ENVIRONMENT_UPDATED, () => this.updateHandlers());
    }

    /** Never rejects, so nobody needs to wait for it. */
    async logEvent(event: AnalyticsEvent): Promise<void> {
        try {
            const site = Sites.getCurrentSite();

            if (!site || !(await CoreConfig.get<number | boolean>(CoreConstants.SETTINGS_ANALYTICS_ENABLED, true))) {
                return;
            }

            const siteEvent = { ...event, siteId: site.getId() };

            if ('url' in siteEvent && siteEvent.url) {
                if (!CoreUrlUtils.isAbsoluteURL(siteEvent.url)) {
                    siteEvent.url = site.createSiteUrl(siteEvent.url);
                } else if (!site.containsUrl(siteEvent.url)) {
                    return;
                }
            }

            await allPromises(Object.values(this.enabledHandlers).map(async handler => handler.logEvent(siteEvent)));
        } catch (error) {
            this.logger.error('Error logging event', event, error);
        }
    }

    async enableAnalytics(enable: boolean): Promise<void> {
        try {
            await allPromises(Object.values(this.handlers).map(async handler => handler.enableAnalytics?.(enable)));
        } catch (error) {
            this.logger.error(`Error ${enable ? 'enabling' : 'disabling'} analytics`, error);
        }
    }
}

export const CoreAnalytics = makeSingleton(CoreAnalyticsService);

import { type EnvironmentProviders, makeEnvironmentProviders, type Provider } from '@angular/core';
import type { Routes } from '@angular/router';
import type { WaitingRows } from '@core/classes/outbox/outbox';
import { CoreContentLinksModuleIndexHandler } from '@core/features/contentlinks/classes/module-index-handler';
import { CoreContentLinksModuleListHandler } from '@core/features/contentlinks/classes/module-list-handler';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CanLeaveGuard } from '@core/guards/can-leave';
import type { NavigationOptions } from '@core/services/navigator';
import { registerOutboxes } from '@core/services/outbox-job';
import { CorePluginFileDelegate } from '@core/services/plugin-file-delegate';
import { CORE_SITE_SCHEMAS, type SiteSchema } from '@core/services/sites/schemas';
import { onAppStart } from '@core/utils/feature';
import { MAIN_MENU_TAB_ROUTES, provideModuleRoutes } from '@core/utils/routes';
import { type ActivityDownloads, CoreActivityDownloadHandler } from './classes/activity-download-handler';
import type { CoreCourseActivitySyncBaseProvider } from './classes/activity-sync';
import { type ActivityTypeDescription, CoreActivityTypeHandler } from './classes/activity-type-handler';
import { CoreCourseContentFileHandler } from './classes/content-file-handler';
import type { LoadActivityScreen } from './pages/activity/activity';
import { registerModuleReminderClick } from './reminders';
import { type ActivityTypeHandler, CoreCourseModuleDelegate } from './services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from './services/module-prefetch-delegate';
import type { ActivityDownloadHandler } from './services/module-prefetch/handler';

export interface ActivityType {
    handler: ActivityTypeHandler;

    /** Makes its activities available without a connection. */
    downloads?: ActivityDownloadHandler;

    /** Under which its reminders are kept, for a type without downloads. */
    component?: string;

    /** The parameter of links that carries the activity's own id in place of the module's. */
    instanceIdParam?: string;

    /** Whether the site tells what is in all activities of the type at once, as it does for links. */
    isReadByType?: boolean;

    /** Where inside of the activity a link leads, such as to a chapter of a book. */
    getLinkOptions?(params: Record<string, string>, url: string): NavigationOptions;

    /** Whether links to its activities open in the app. By default they do on every site. */
    isEnabledOnSite?(siteId: string): Promise<boolean>;

    /** Whether its content is files whose addresses name a revision. */
    hasContentFiles?: boolean;
}

/** Makes an activity type known to the app: its activities in courses, links to them, and their downloads. */
export function registerActivityType(type: ActivityType): void {
    const { name, modName } = type.handler;
    const isEnabled = type.isEnabledOnSite ?? (async () => true);
    const index = new CoreContentLinksModuleIndexHandler(name, modName, type.instanceIdParam);
    const list = new CoreContentLinksModuleListHandler(name, modName);

    index.useModNameToGetModule = !!type.isReadByType;
    if (type.getLinkOptions) {
        index.getModNavOptions = (url, params) => type.getLinkOptions!(params, url);
    }
    CoreCourseModuleDelegate.registerHandler(type.handler);
    CoreContentLinksDelegate.registerHandler(Object.assign(index, { name: `${name}LinkHandler`, isEnabled }));
    CoreContentLinksDelegate.registerHandler(Object.assign(list, { name: `${name}ListLinkHandler`, isEnabled }));
    if (type.downloads) {
        CoreCourseModulePrefetchDelegate.registerHandler(type.downloads);
    }

    const component = type.downloads?.component ?? type.component;
    if (component) {
        registerModuleReminderClick(component);
    }
    if (type.hasContentFiles) {
        CorePluginFileDelegate.registerHandler(
            new CoreCourseContentFileHandler(`${name}PluginFileHandler`, `mod_${modName}`),
        );
    }
}

/** A type that looks in courses like most others: it needs no handler of its own. */
export interface PlainActivityType
    extends ActivityTypeDescription, ActivityPageOptions, Omit<ActivityType, 'handler' | 'downloads'> {
    /** A handler of its own is for what takes more than the type's service reads. */
    downloads?: ActivityDownloads | (() => ActivityDownloadHandler);

    /** Tables that it keeps in the database of every account. */
    schemas?: SiteSchema[];

    /** Where work waits to be sent, if people do something here. */
    outboxes?: WaitingRows[];

    /** Sends it. */
    loadSync?(): Promise<CoreCourseActivitySyncBaseProvider>;
}

/** Gives the app a type of activity: its page, and all that `registerActivityType` makes known. */
export function provideActivityType(type: PlainActivityType): EnvironmentProviders {
    const { downloads, loadSync, outboxes, schemas = [] } = type;

    return makeEnvironmentProviders([
        provideActivityPage(`mod_${type.modName}`, type.loadScreen, type),
        { provide: CORE_SITE_SCHEMAS, useValue: schemas, multi: true },
        onAppStart(() => {
            registerActivityType({
                ...type,
                handler: new CoreActivityTypeHandler(type),
                downloads:
                    typeof downloads === 'object' ? new CoreActivityDownloadHandler(type, downloads) : downloads?.(),
            });
            if (outboxes && loadSync) {
                registerOutboxes(outboxes, loadSync);
            }
        }),
    ]);
}

/** What sets an activity's page apart. */
export interface ActivityPageOptions {
    /** For a page below the first one, which the screen knows by its `ActivatedRoute`. */
    subPath?: string;

    /** Whether the page has a way from part to part of its own, in place of the one to the neighbours. */
    ownsNavigation?: boolean;

    /** What opens inside of the screen: beside its list, on tablets. */
    children?: Routes;
}

/**
 * Gives an activity type its page, with title, summary, refresher and the way to the neighbouring activities.
 *
 * @param pageName That of the type's handler, such as "mod_page".
 * @param loadScreen Loads what is inside: a component made from `CoreCourseModuleMainResourceComponent`.
 */
export function provideActivityPage(
    pageName: string,
    loadScreen: LoadActivityScreen,
    { subPath, ownsNavigation = false, children }: ActivityPageOptions = {},
): Provider {
    return provideModuleRoutes(MAIN_MENU_TAB_ROUTES, [
        {
            path: [pageName, ':courseId', ':cmId', subPath].filter(Boolean).join('/'),
            loadComponent: async () => (await import('./pages/activity/activity')).CoreCourseActivityPage,
            canDeactivate: [CanLeaveGuard],
            data: { loadScreen, ownsNavigation },
            children,
        },
    ]);
}

import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import type { WSPreSets } from '@core/classes/site/types';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreCourses } from '@core/features/courses/services/courses';
import { CoreSites } from '@core/services/sites';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { areSitePluginsMissing, pluginActivityTypes } from '../loading';
import { addDefaultArgs, loadOtherDataInArgs } from './siteplugins/arguments';
import * as content from './siteplugins/content';
import { getDownloadParam, prefetchFunctions } from './siteplugins/downloads';
import { isPluginEnabled, PLUGINS_CACHE_KEY, readPlugins } from './siteplugins/plugin-list';
import type {
    ContentArguments,
    PluginContentResult,
    PluginRestriction,
    PluginTemplate,
    RegisteredPluginHandler,
    SitePluginDescriptor,
} from './types';

/** Talks to the plug-ins of a site, and knows those of the current one. */
@Injectable({ providedIn: 'root' })
export class CoreSitePluginsProvider {
    static readonly COMPONENT = 'CoreSitePlugins';

    /** Asks the row of an activity to show what its plug-in says now. */
    static readonly UPDATE_COURSE_CONTENT = 'siteplugins_update_course_content';

    private readonly logger = CoreLogger.getInstance('CoreSitePluginsProvider');
    /** The plug-ins of the current site. */
    plugins: readonly SitePluginDescriptor[] = [];

    private readonly handlers = new Map<string, RegisteredPluginHandler>();

    // What the site has.

    async getPlugins(siteId?: string): Promise<SitePluginDescriptor[]> {
        return readPlugins(await CoreSites.getSite(siteId));
    }

    isSitePluginEnabled(plugin: SitePluginDescriptor, site = CoreSites.getCurrentSite()): boolean {
        return !!site && isPluginEnabled(plugin, site);
    }

    /**
     * Has a plug-in answer on the site: with templates, a script, data and files.
     *
     * @param args Records inside become single arguments, `x[y]`. Empty ones are left out.
     */
    async getContent(
        component: string,
        method: string,
        args: ContentArguments = {},
        preSets: WSPreSets = {},
        siteId?: string,
    ): Promise<PluginContentResult> {
        this.logger.debug(`Get content for component '${component}' and method '${method}'`);

        return content.getContent(await CoreSites.getSite(siteId), component, method, args, preSets);
    }

    async invalidateContent(
        component: string,
        method: string,
        args: ContentArguments = {},
        siteId?: string,
    ): Promise<void> {
        await content.invalidateContent(await CoreSites.getSite(siteId), component, method, args);
    }

    addDefaultArgs(args: ContentArguments, site = CoreSites.getRequiredCurrentSite()): Promise<ContentArguments> {
        return addDefaultArgs(args, site);
    }

    loadOtherDataInArgs(
        args?: ContentArguments,
        otherData?: Record<string, unknown>,
        useOtherData?: unknown,
    ): ContentArguments {
        return loadOtherDataInArgs(args, otherData, useOtherData);
    }

    /** Calls any function of the site, for a template. */
    async callWS<T = unknown>(method: string, data: object = {}, preSets: WSPreSets = {}, siteId?: string): Promise<T> {
        return content.callWS<T>(await CoreSites.getSite(siteId), method, data, preSets);
    }

    async invalidateCallWS(method: string, data: object = {}, preSets: WSPreSets = {}, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(preSets.cacheKey || this.getCallWSCacheKey(method, data));
    }

    async invalidateAllCallWSForMethod(method: string, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKeyStartingWith(this.getCallWSCommonCacheKey(method));
    }

    /** The names that templates and scripts of a plug-in find its answers under. */
    createDataForJS(
        initResult?: PluginContentResult | null,
        contentResult?: PluginContentResult | null,
    ): Record<string, unknown> {
        return {
            ...(initResult && {
                ...(initResult.jsResult as object | undefined),
                INIT_TEMPLATES: getTemplatesById(initResult.templates),
                INIT_OTHERDATA: initResult.otherdata,
            }),
            ...(contentResult && {
                CONTENT_TEMPLATES: getTemplatesById(contentResult.templates),
                CONTENT_OTHERDATA: contentResult.otherdata,
            }),
        };
    }

    // Downloads.

    /** A value that a function of the site needs for a course or an activity, as far as its parameter's name tells. */
    getDownloadParam(component: string, paramName: string, courseId?: number, module?: CourseModuleRecord): unknown {
        return getDownloadParam(component, paramName, courseId, module);
    }

    /** Stores what a plug-in needs without a connection. */
    prefetchFunctions(...params: Parameters<typeof prefetchFunctions>): Promise<void> {
        return prefetchFunctions(...params);
    }

    // For whom a plug-in is.

    async isHandlerEnabledForCourse(
        courseId: number,
        restrictEnrolled = true,
        restrict?: PluginRestriction,
    ): Promise<boolean> {
        if (restrict?.courses && !restrict.courses.includes(courseId)) {
            return false;
        }

        return (
            !restrictEnrolled ||
            CoreCourses.getUserCourse(courseId, true).then(
                () => true,
                () => false,
            )
        );
    }

    isHandlerEnabledForUser(userId: number, restrictCurrent?: boolean, restrict?: PluginRestriction): boolean {
        if (restrictCurrent && userId !== CoreSites.getCurrentSiteUserId()) {
            return false;
        }

        return !restrict?.users || restrict.users.includes(userId);
    }

    // What the current site's plug-ins have registered.

    /** The name of what a plug-in declares, the same in every session. */
    getHandlerUniqueName({ component, addon }: SitePluginDescriptor, handlerName: string): string {
        return `sitePlugin_${component}_${addon}_${handlerName}`;
    }

    setSitePluginHandler(uniqueName: string, handler: RegisteredPluginHandler): void {
        this.handlers.set(uniqueName, handler);
        if (handler.initResult) {
            handler.initResult.handlerName = uniqueName;
        }
    }

    /**
     * What the `init` method of a plug-in has returned, for one of the plug-in's screens. Throws if the site hasn't answered it yet:
     * the template may need its members.
     *
     * @param given What the screen was opened with. After a reload that is a copy without functions, and a screen that was opened
     * by its address has nothing.
     */
    getInitResult(
        component: string,
        method: string,
        given?: PluginContentResult | null,
    ): PluginContentResult | null | undefined {
        if (given) {
            return this.handlers.get(given.handlerName ?? '')?.initResult ?? given;
        }

        const declarations = this.plugins
            .filter(plugin => plugin.component === component)
            .flatMap(plugin =>
                Object.entries(plugin.parsedHandlers ?? {}).map(([name, schema]) => ({
                    schema,
                    handler: this.handlers.get(this.getHandlerUniqueName(plugin, name)),
                })),
            );
        const ofScreen = declarations.filter(({ schema }) => schema.method === method);
        // Other screens are opened from those that are declared.
        const known = (ofScreen.length ? ofScreen : declarations).find(({ handler }) => handler?.initResult);
        if (!known && areSitePluginsMissing() && ofScreen.some(({ schema, handler }) => schema.init && !handler)) {
            throw new CoreError(`The site hasn't answered the init method of '${component}' yet.`);
        }

        return known?.handler?.initResult;
    }

    getSitePluginHandler(uniqueName: string): RegisteredPluginHandler | undefined {
        return this.handlers.get(uniqueName);
    }

    getCurrentSitePluginList(): SitePluginDescriptor[] {
        return [...this.plugins];
    }

    setModuleHandlerInstance(modName: string, handler: ActivityTypeHandler): void {
        pluginActivityTypes.set(modName, handler);
    }

    getModuleHandlerInstance(modName: string): ActivityTypeHandler | undefined {
        return pluginActivityTypes.get(modName);
    }

    /** A plug-in can't be unloaded: the app starts anew when its session ends. */
    setPluginsLoaded(loaded: boolean): void {
        CoreSites.restartsAfterLogout = loaded;
    }

    get hasSitePluginsLoaded(): boolean {
        return CoreSites.restartsAfterLogout;
    }

    // Keys of stored answers.

    getPluginsCacheKey(): string {
        return PLUGINS_CACHE_KEY;
    }

    getContentCacheKey(component: string, method: string, args: ContentArguments): string {
        return content.getContentCacheKey(component, method, args);
    }

    getCallWSCacheKey(method: string, data: object): string {
        return content.getCallWSCacheKey(method, data);
    }

    getCallWSCommonCacheKey(method: string): string {
        return content.getCallWSCommonCacheKey(method);
    }
}

export const CoreSitePlugins = makeSingleton(CoreSitePluginsProvider);

/** The texts of the templates by their ids. */
export function getTemplatesById(templates: PluginTemplate[]): Record<string, string> {
    return Object.fromEntries(templates.map(({ id, html }) => [id, html]));
}

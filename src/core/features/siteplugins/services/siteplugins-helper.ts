/*
 * Turns the declarations of a site's plug-ins into handlers that the app's delegates know. Loading
 * parses each plug-in, adds its texts and registers its declarations: styles start on their own,
 * the init method runs, and the table of register functions picks the one for the delegate. Kinds
 * that live inside another feature also run their main method, whose script can replace functions
 * of the handler. A map shared by these steps keeps a declaration from being registered twice, and
 * lets a later load repeat what met a site in trouble. New courses make restricted handlers run
 * their init method again.
 */
import { Injectable } from '@angular/core';
import { AddonMessageOutputDelegate } from '@addons/messageoutput/services/messageoutput-delegate';
import { AddonModAssignFeedbackDelegate } from '@addons/mod/assign/services/feedback-delegate';
import { AddonModAssignSubmissionDelegate } from '@addons/mod/assign/services/submission-delegate';
import { AddonModQuizAccessRuleDelegate } from '@addons/mod/quiz/services/access-rules-delegate';
import { AddonWorkshopAssessmentStrategyDelegate } from '@addons/mod/workshop/services/strategy-delegate';
import type { CoreDelegate, DelegateHandler } from '@core/classes/delegate';
import { CoreCompile } from '@core/features/compile/services/compile';
import { CoreCourseOptionsDelegate } from '@core/features/course/services/course-options-delegate';
import { CoreCourseFormatDelegate } from '@core/features/course/services/format-delegate';
import { CoreCourseModuleDelegate } from '@core/features/course/services/module-delegate';
import { CoreCoursesProvider } from '@core/features/courses/services/courses';
import { CoreMainMenuHomeDelegate } from '@core/features/mainmenu/services/home-delegate';
import { CoreMainMenuDelegate } from '@core/features/mainmenu/services/mainmenu-delegate';
import { CoreQuestionBehaviourDelegate } from '@core/features/question/services/behaviour-delegate';
import { CoreQuestionDelegate } from '@core/features/question/services/question-delegate';
import { CoreSettingsDelegate } from '@core/features/settings/services/settings-delegate';
import { CoreUserDelegate } from '@core/features/user/services/user-delegate';
import { CoreUserProfileFieldDelegate } from '@core/features/user/services/user-profile-field-delegate';
import { CoreLang } from '@core/services/lang';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { CoreObject } from '@core/singletons/object';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises } from '@core/utils/promises';
import { isPassingTrouble } from '@core/utils/site-refusals';
import type { PluginKind } from '@core/site-protocol/site-plugins';
import { ADDON_LIBRARIES } from './addon-libraries';
import { registerBlockHandler, registerCourseFormatHandler } from './kinds/course';
import { type CourseRestrictHandler, type Declaration, registerEntry } from './kinds/entries';
import { registerModuleHandler } from './kinds/module';
import { CoreSitePlugins } from './siteplugins';
import {
    CoreSitePluginsAssignFeedbackHandler,
    CoreSitePluginsAssignSubmissionHandler,
} from '../classes/handlers/assign-handlers';
import { CoreSitePluginsCourseOptionHandler } from '../classes/handlers/course-option-handler';
import { CoreSitePluginsMainMenuHomeHandler } from '../classes/handlers/home-handler';
import { removeFirst } from '../classes/handlers/kind-name';
import { CoreSitePluginsMainMenuHandler } from '../classes/handlers/main-menu-handler';
import { CoreSitePluginsMessageOutputHandler } from '../classes/handlers/message-output-handler';
import {
    CoreSitePluginsQuestionBehaviourHandler,
    CoreSitePluginsQuestionHandler,
} from '../classes/handlers/question-handlers';
import { CoreSitePluginsQuizAccessRuleHandler } from '../classes/handlers/quiz-access-rule-handler';
import { CoreSitePluginsSettingsHandler } from '../classes/handlers/settings-handler';
import { CoreSitePluginsUserProfileHandler } from '../classes/handlers/user-handler';
import { CoreSitePluginsUserProfileFieldHandler } from '../classes/handlers/user-profile-field-handler';
import { CoreSitePluginsWorkshopAssessmentStrategyHandler } from '../classes/handlers/workshop-assessment-strategy-handler';
import { parse } from './siteplugins/plugin-list';
import { downloadStyles, loadStyles } from './siteplugins/styles';
import type { PluginContentResult, PluginHandlerDeclaration, SitePluginDescriptor } from './types';

/** What a script answers when there is nothing for this user. */
const HANDLER_DISABLED = 'core_site_plugins_helper_handler_disabled';

/**
 * All that is needed to run the init method of a handler again and to give it the new answer.
 */
interface CourseRestrictHandlerEntry {
    plugin: SitePluginDescriptor;
    handlerName: string;
    handlerSchema: PluginHandlerDeclaration;
    handler: CourseRestrictHandler;
}

/** Who registers what. A plug-in can be newer than the app, and name what the app doesn't know. */
const REGISTER_FUNCTIONS = {
    AddonMessageOutputDelegate: 'registerMessageOutputHandler',
    AddonModAssignFeedbackDelegate: 'registerAssignFeedbackHandler',
    AddonModAssignSubmissionDelegate: 'registerAssignSubmissionHandler',
    AddonModQuizAccessRuleDelegate: 'registerQuizAccessRuleHandler',
    AddonWorkshopAssessmentStrategyDelegate: 'registerWorkshopAssessmentStrategyHandler',
    CoreBlockDelegate: 'registerBlockHandler',
    CoreCourseFormatDelegate: 'registerCourseFormatHandler',
    CoreCourseModuleDelegate: 'registerModuleHandler',
    CoreCourseOptionsDelegate: 'registerCourseOptionHandler',
    CoreMainMenuDelegate: 'registerMainMenuHandler',
    CoreMainMenuHomeDelegate: 'registerMainMenuHomeHandler',
    CoreQuestionBehaviourDelegate: 'registerQuestionBehaviourHandler',
    CoreQuestionDelegate: 'registerQuestionHandler',
    CoreSettingsDelegate: 'registerSettingsHandler',
    CoreUserDelegate: 'registerUserProfileHandler',
    CoreUserProfileFieldDelegate: 'registerUserProfileFieldHandler',
} as const satisfies Partial<Record<PluginKind, keyof CoreSitePluginsHelperProvider>>;

/**
 * Some register functions answer at once and others after running a method; awaiting the answer
 * covers both.
 */
type MaybePromise<T> = T | Promise<T>;

/** Makes handlers of what the plug-ins of a site declare, so that the app treats them like its own. */
@Injectable({ providedIn: 'root' })
export class CoreSitePluginsHelperProvider {
    /**
     * Keyed by the handler's unique name, under which reloadCourseRestrictHandlers records the new
     * init answer.
     */
    readonly courseRestrictHandlers: Record<string, CourseRestrictHandlerEntry> = {};

    /** The declarations that have been dealt with, and whether they wait for a site in trouble. */
    private readonly declarations = new Map<string, 'done' | 'waiting'>();

    private readonly logger = CoreLogger.getInstance('CoreSitePluginsHelperProvider');

    constructor() {
        // Done on construction, so that the libraries are known before executeMethodAndJS runs a
        // first script.
        CoreCompile.addLibraries(ADDON_LIBRARIES);
        CoreEvents.on(
            CoreCoursesProvider.EVENT_MY_COURSES_CHANGED,
            ({ siteId, added }: { siteId: string; added: number[] }) => {
                // Leaving a course gives an empty list and causes no reload, and neither does a
                // change in another account.
                if (added.length && CoreSites.isCurrentSite(siteId)) {
                    void this.reloadCourseRestrictHandlers();
                }
            },
        );
    }

    /**
     * Loads the plug-ins of the site that the user has just come to, and tells the app. Resolves with false when the site was in
     * trouble: the next call loads what is missing.
     */
    async loadSitePluginsOf(siteId: string, plugins: SitePluginDescriptor[]): Promise<boolean> {
        // Loading can fail for some plug-ins while others are registered. The error therefore ends
        // here, and the delegates are updated either way.
        try {
            await this.loadSitePlugins(plugins);
        } catch (error) {
            this.logger.error('Some site plugins could not be loaded', error);
        } finally {
            // Courses and profiles wait for their plug-ins, and go on now.
            await Promise.all(
                [CoreCourseFormatDelegate, CoreCourseModuleDelegate, CoreCourseOptionsDelegate, CoreUserDelegate].map(
                    delegate => delegate.updateHandlers(),
                ),
            );
            // Comes after the updates, so those who listen find the handlers in place.
            CoreEvents.trigger(CoreEvents.SITE_PLUGINS_LOADED, {}, siteId);
        }

        // One waiting declaration is enough for false. Those that failed for another reason stay
        // 'done' and don't count, as another load wouldn't repeat them.
        return ![...this.declarations.values()].includes('waiting');
    }

    /** One that fails doesn't keep the others back. */
    async loadSitePlugins(plugins: SitePluginDescriptor[]): Promise<void> {
        // Replaces the whole list before the first plug-in is loaded.
        CoreSitePlugins.plugins = plugins;

        // The plug-ins load side by side, so none can count on another being there first.
        await allPromises(plugins.map(plugin => this.loadSitePlugin(plugin)));
    }

    /**
     * Can be called again for the same descriptor: what was parsed is kept on it, and
     * registerHandler passes over declarations that are done.
     */
    async loadSitePlugin(plugin: SitePluginDescriptor): Promise<void> {
        this.logger.debug('Load site plugin:', plugin);
        // Null stands for a plug-in without handlers. A kept object is used again, while null is
        // simply worked out anew.
        plugin.parsedHandlers ??= plugin.handlers ? parse(plugin.handlers, 'handlers') : null;
        plugin.parsedLang ??= plugin.lang ? parse(plugin.lang, 'lang') : null;

        CoreSitePlugins.setPluginsLoaded(true);
        // Before the handlers, so that their texts are there by the time they are registered.
        this.loadLangStrings(plugin);

        await allPromises(
            Object.entries(plugin.parsedHandlers ?? {}).map(([name, schema]) =>
                this.registerHandler(plugin, name, schema),
            ),
        );
    }

    /**
     * One call for each language, with the same prefix for all; a plug-in without texts makes
     * none.
     */
    loadLangStrings({ parsedLang, addon }: SitePluginDescriptor): void {
        for (const [language, strings] of Object.entries(parsedLang ?? {})) {
            CoreLang.addSitePluginsStrings(language, strings, this.getPrefixForStrings(addon));
        }
    }

    /** The keys of a plug-in's texts begin so. */
    getPrefixForStrings(addon: string): string {
        return `plugin.${addon}.`;
    }

    /**
     * For the addon 'local_a' and the key 'title' this gives 'plugin.local_a.title', the prefix
     * under which loadLangStrings added the text.
     */
    getPrefixedString(addon: string, key: string): string {
        return this.getPrefixForStrings(addon) + key;
    }

    /**
     * Takes one declaration from its styles and its init method to a registered handler. Rejects
     * when the init method fails; a declaration that is disabled, unknown or of no use resolves
     * without a handler.
     */
    async registerHandler(
        plugin: SitePluginDescriptor,
        handlerName: string,
        handlerSchema: PluginHandlerDeclaration,
    ): Promise<void> {
        const name = CoreSitePlugins.getHandlerUniqueName(plugin, handlerName);
        // One that is 'waiting' gets past this and is tried again from the start.
        if (this.declarations.get(name) === 'done') {
            return;
        }
        // Set before the first await, so a second load that begins meanwhile finds it done and
        // doesn't register the handler twice. A failure that passes turns it into 'waiting' later.
        this.declarations.set(name, 'done');

        // Without its looks it still works.
        void this.applyStyles(plugin, handlerName, handlerSchema);

        const initResult = await this.executeHandlerInit(plugin, handlerSchema).catch(error => {
            // Noted here because only this place knows the name; then thrown on, so that
            // loadSitePluginsOf can log it.
            this.noteFailure(name, error);

            throw error;
        });
        // It stays 'done', so later loads don't ask this plug-in again.
        if (initResult?.disabled) {
            return;
        }

        const { delegate } = handlerSchema;
        // The name comes from the site, so only the table's own keys count. With a plain lookup,
        // 'toString' would be found on the prototype.
        if (!Object.hasOwn(REGISTER_FUNCTIONS, delegate)) {
            this.logger.warn('Ignore site plugin because the app does not know its kind', plugin, handlerSchema);

            return;
        }

        // The check above has shown that the name is a key of the table, which the compiler can't
        // conclude by itself.
        const register = REGISTER_FUNCTIONS[delegate as keyof typeof REGISTER_FUNCTIONS];
        // The cast gives the functions one shape, though they differ in parameters and in being
        // asynchronous. Those that don't use the init answer just ignore the fourth argument.
        const uniqueName = await (this[register] as (...declaration: Declaration) => MaybePromise<string | undefined>)(
            plugin,
            handlerName,
            handlerSchema,
            initResult,
        );
        // Without a name nothing was registered, so nothing is recorded either.
        if (uniqueName) {
            // Recorded in the same form that reloadCourseRestrictHandlers uses, so a reload simply
            // replaces the entry.
            CoreSitePlugins.setSitePluginHandler(uniqueName, { plugin, handlerSchema, initResult });
        }
    }

    // One for each kind. They answer with the handler's name, or with nothing when the declaration is of no use.

    registerMainMenuHandler(...declaration: Declaration): string | undefined {
        // This one and the five below differ only in their delegate and handler class.
        // registerEntry does the work, and gets the whole declaration with the init answer.
        return registerEntry(this, CoreMainMenuDelegate, CoreSitePluginsMainMenuHandler, declaration);
    }

    registerMainMenuHomeHandler(...declaration: Declaration): string | undefined {
        return registerEntry(this, CoreMainMenuHomeDelegate, CoreSitePluginsMainMenuHomeHandler, declaration);
    }

    registerSettingsHandler(...declaration: Declaration): string | undefined {
        return registerEntry(this, CoreSettingsDelegate, CoreSitePluginsSettingsHandler, declaration);
    }

    registerUserProfileHandler(...declaration: Declaration): string | undefined {
        return registerEntry(this, CoreUserDelegate, CoreSitePluginsUserProfileHandler, declaration);
    }

    registerMessageOutputHandler(...declaration: Declaration): string | undefined {
        return registerEntry(this, AddonMessageOutputDelegate, CoreSitePluginsMessageOutputHandler, declaration);
    }

    registerCourseOptionHandler(...declaration: Declaration): string | undefined {
        return registerEntry(this, CoreCourseOptionsDelegate, CoreSitePluginsCourseOptionHandler, declaration);
    }

    registerBlockHandler(...declaration: Declaration): string {
        // This is the imported function of the same name, not this method calling itself; the same
        // goes for the two below.
        return registerBlockHandler(this, declaration);
    }

    registerCourseFormatHandler(
        plugin: SitePluginDescriptor,
        handlerName: string,
        handlerSchema: PluginHandlerDeclaration,
    ): string {
        // The init answer isn't passed on for this kind.
        return registerCourseFormatHandler(plugin, handlerName, handlerSchema);
    }

    registerModuleHandler(...declaration: Declaration): string | undefined {
        return registerModuleHandler(declaration);
    }

    registerAssignFeedbackHandler(...[plugin, name, schema]: InitDeclaration): Promise<string | undefined> {
        // Type and prefix are worked out beforehand, since the callback runs only once the method
        // has answered.
        const type = removeFirst(plugin, schema, 'assignfeedback_');
        // The handler gets the prefix under which loadLangStrings added the plug-in's texts.
        const prefix = this.getPrefixForStrings(plugin.addon);

        return this.registerComponentInitHandler(plugin, name, schema, AddonModAssignFeedbackDelegate, uniqueName => {
            return new CoreSitePluginsAssignFeedbackHandler(uniqueName, type, prefix);
        });
    }

    registerAssignSubmissionHandler(...[plugin, name, schema]: InitDeclaration): Promise<string | undefined> {
        const type = removeFirst(plugin, schema, 'assignsubmission_');
        const prefix = this.getPrefixForStrings(plugin.addon);

        // As for feedback, the class is chosen by the callback, while running the method and
        // registering are shared.
        return this.registerComponentInitHandler(plugin, name, schema, AddonModAssignSubmissionDelegate, uniqueName => {
            return new CoreSitePluginsAssignSubmissionHandler(uniqueName, type, prefix);
        });
    }

    registerQuestionHandler(...[plugin, name, schema]: InitDeclaration): Promise<string | undefined> {
        const type = removeFirst(plugin, schema, '');

        // Question handlers get no prefix for texts, just their name and type.
        return this.registerComponentInitHandler(plugin, name, schema, CoreQuestionDelegate, uniqueName => {
            return new CoreSitePluginsQuestionHandler(uniqueName, type);
        });
    }

    registerQuestionBehaviourHandler(...[plugin, name, schema]: InitDeclaration): Promise<string | undefined> {
        const type = removeFirst(plugin, schema, 'qbehaviour_');

        // The handler is told whether the method gave any template: an empty list makes the last
        // argument false. That is why the callback needs the result too.
        return this.registerComponentInitHandler(
            plugin,
            name,
            schema,
            CoreQuestionBehaviourDelegate,
            (uniqueName, { templates }) =>
                new CoreSitePluginsQuestionBehaviourHandler(uniqueName, type, templates.length > 0),
        );
    }

    registerQuizAccessRuleHandler(...[plugin, name, schema]: InitDeclaration): Promise<string | undefined> {
        const ruleName = removeFirst(plugin, schema, '');

        // Whether there are templates matters here as well, so the result is read in the callback.
        return this.registerComponentInitHandler(
            plugin,
            name,
            schema,
            AddonModQuizAccessRuleDelegate,
            (uniqueName, { templates }) =>
                new CoreSitePluginsQuizAccessRuleHandler(uniqueName, ruleName, templates.length > 0),
        );
    }

    registerWorkshopAssessmentStrategyHandler(...[plugin, name, schema]: InitDeclaration): Promise<string | undefined> {
        const strategyName = removeFirst(plugin, schema, 'workshopform_');

        // The result isn't used for creating this handler; its script still can replace functions
        // afterwards.
        return this.registerComponentInitHandler(
            plugin,
            name,
            schema,
            AddonWorkshopAssessmentStrategyDelegate,
            uniqueName => new CoreSitePluginsWorkshopAssessmentStrategyHandler(uniqueName, strategyName),
        );
    }

    registerUserProfileFieldHandler(...[plugin, name, schema]: InitDeclaration): Promise<string | undefined> {
        const type = removeFirst(plugin, schema, 'profilefield_');

        // Built from name and type alone, like the question handler.
        return this.registerComponentInitHandler(plugin, name, schema, CoreUserProfileFieldDelegate, uniqueName => {
            return new CoreSitePluginsUserProfileFieldHandler(uniqueName, type);
        });
    }

    /**
     * Registers what shows itself inside of another feature. Its method runs once, now. What its script answers replaces the
     * handler's functions of the same names.
     */
    async registerComponentInitHandler<Handler extends DelegateHandler>(
        plugin: SitePluginDescriptor,
        handlerName: string,
        handlerSchema: PluginHandlerDeclaration,
        delegate: CoreDelegate<Handler>,
        createHandler: (uniqueName: string, result: PluginContentResult) => Handler,
    ): Promise<string | undefined> {
        // The same name that registerHandler made from this plug-in and declaration, so that a
        // failure noted below changes the entry set there.
        const uniqueName = CoreSitePlugins.getHandlerUniqueName(plugin, handlerName);
        const { method } = handlerSchema;
        // There is nothing to run, so no handler is made. The entry stays 'done', and a later load
        // doesn't repeat the warning.
        if (!method) {
            this.logger.warn("Ignore site plugin because it doesn't provide method", plugin, handlerSchema);

            return undefined;
        }

        // Errors end here, unlike those of the init method: the caller gets undefined, and
        // loadSitePluginsOf learns of passing trouble through the 'waiting' entry alone.
        try {
            this.logger.debug('Register site plugin', plugin, handlerSchema);
            // Runs to its end before the handler exists, because some handlers depend on the
            // templates.
            const result = await this.executeMethodAndJS(plugin, method);
            const handler = createHandler(uniqueName, result);

            // Kept on the declaration, the very object that registerHandler records afterwards, so
            // whoever looks the handler up has the answer without running the method again.
            handlerSchema.methodTemplates = result.templates;
            handlerSchema.methodJSResult = result.jsResult;
            handlerSchema.methodOtherdata = result.otherdata;
            // Before the registration, so that the delegate gets the handler with the script's
            // functions already in place.
            replaceFunctions(handler, result.jsResult);
            delegate.registerHandler(handler);

            return uniqueName;
        } catch (error) {
            this.noteFailure(uniqueName, error);
            this.logger.error('Error executing main method', plugin.component, method, error);

            return undefined;
        }
    }

    /**
     * Changes the entry only for trouble that can pass. After any other error it stays 'done', and
     * isn't tried again as long as this service lives.
     */
    private noteFailure(uniqueName: string, error: unknown): void {
        if (isPassingTrouble(error)) {
            this.declarations.set(uniqueName, 'waiting');
        }
    }

    downloadStyles(
        plugin: SitePluginDescriptor,
        handlerName: string,
        handlerSchema: PluginHandlerDeclaration,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<string> {
        // The unique name ties the styles to one declaration, as a plug-in can have several.
        return downloadStyles(CoreSitePlugins.getHandlerUniqueName(plugin, handlerName), handlerSchema, siteId);
    }

    loadStyles(
        plugin: SitePluginDescriptor,
        handlerName: string,
        fileUrl: string,
        cssCode: string,
        version?: number,
        siteId = CoreSites.getCurrentSiteId(),
    ): void {
        // Has to use the same unique name as downloadStyles, so that both steps speak of the same
        // handler.
        loadStyles(CoreSitePlugins.getHandlerUniqueName(plugin, handlerName), fileUrl, cssCode, version, siteId);
    }

    /** Nothing for a declaration that needs no start. */
    async executeHandlerInit(
        plugin: SitePluginDescriptor,
        { init }: PluginHandlerDeclaration,
    ): Promise<PluginContentResult | null> {
        // The last argument marks the run as an init one, which executeMethodAndJS passes on as
        // deleteCacheIfWSError.
        return init ? this.executeMethodAndJS(plugin, init, true) : null;
    }

    /** Has a method answer, and runs its script. The answer is the current account's own. */
    async executeMethodAndJS(
        plugin: SitePluginDescriptor,
        method: string,
        isInit = false,
    ): Promise<PluginContentResult> {
        // Remembered before the request, because the user can change accounts while it runs.
        const siteId = CoreSites.getCurrentSiteId();
        const result = await CoreSitePlugins.getContent(
            plugin.component,
            method,
            {},
            { getFromCache: false, deleteCacheIfWSError: isInit },
            siteId,
        );

        // A script acts on the current site, so it must not run after a change of account. The
        // answer then comes back without a jsResult, just as it does for a method that has no
        // script.
        if (!result.javascript || !CoreSites.isCurrentSite(siteId)) {
            return result;
        }

        // The script finds the value under this name and answers with it to say that there is
        // nothing to show.
        const instance = { HANDLER_DISABLED };
        CoreCompile.injectLibraries(instance);
        // Assigned after the libraries, so data of the answer wins where the names are the same.
        Object.assign(instance, CoreSitePlugins.createDataForJS(result));

        result.jsResult = CoreCompile.executeJavascript(instance, result.javascript);
        // A script can switch its handler off but not on: an answer that was disabled already
        // stays so.
        result.disabled ||= result.jsResult === HANDLER_DISABLED;

        return result;
    }

    /**
     * Deals with its own errors, because registerHandler doesn't wait for it and nobody else would
     * catch them.
     */
    private async applyStyles(
        plugin: SitePluginDescriptor,
        handlerName: string,
        handlerSchema: PluginHandlerDeclaration,
    ): Promise<void> {
        // Both steps use this one id, even if the user changes accounts during the download.
        const siteId = CoreSites.getCurrentSiteId();

        try {
            const cssCode = await this.downloadStyles(plugin, handlerName, handlerSchema, siteId);
            const { url = '', version } = handlerSchema.styles ?? {};
            // Checked again after the download, or the looks of one site would appear in another.
            if (cssCode && CoreSites.isCurrentSite(siteId)) {
                // The version '12' becomes 12. A text that isn't a number gives NaN, which like 0
                // or an absent version becomes undefined.
                this.loadStyles(plugin, handlerName, url, cssCode, Number(version) || undefined, siteId);
            }
        } catch (error) {
            this.logger.error('Error loading the styles of a site plugin', error, plugin);
        }
    }

    /** Asks plug-ins that are for some courses only again, when the user has come into a new one. */
    async reloadCourseRestrictHandlers(): Promise<void> {
        // A list made now, so handlers that are added while this waits aren't part of the round.
        const entries = Object.entries(this.courseRestrictHandlers);
        // Without such handlers there is no update and no event.
        if (!entries.length) {
            return;
        }

        // The init methods run side by side. Each run catches its own error, so one that fails
        // neither stops the wait nor holds back the event.
        await Promise.all(
            entries.map(async ([uniqueName, { plugin, handlerSchema, handler }]) => {
                // An update begun here ends with setInitResult, or with endUpdate after a failure,
                // so the handler isn't left in the middle of one.
                handler.updatingInit?.();

                try {
                    const initResult = await this.executeHandlerInit(plugin, handlerSchema);

                    // Recorded before the handler is told, so the entry is new already when the
                    // handler reacts.
                    CoreSitePlugins.setSitePluginHandler(uniqueName, { plugin, handlerSchema, initResult });
                    handler.setInitResult(initResult);
                } catch (error) {
                    // When the init method fails, nothing has been replaced, and the handler goes
                    // on with its earlier answer.
                    handler.endUpdate?.();
                    this.logger.error('Error reloading course restrict handler', error, plugin);
                }
            }),
        );

        // Only when each handler has its new answer or has given up, since the delegate would
        // otherwise be updated from old answers. The event follows last.
        await CoreCourseOptionsDelegate.updateHandlers();
        CoreEvents.trigger(CoreEvents.SITE_PLUGINS_COURSE_RESTRICT_UPDATED, {});
    }
}

export const CoreSitePluginsHelper = makeSingleton(CoreSitePluginsHelperProvider);

/** A declaration of what shows itself inside of another feature. */
type InitDeclaration = [plugin: SitePluginDescriptor, handlerName: string, handlerSchema: PluginHandlerDeclaration];

/** Only functions that the handler has, and that the script has too. They run as the handler's own. */
function replaceFunctions(handler: object, script: unknown): void {
    const own = handler as Record<string, unknown>;
    // A script that answers nothing gives an empty object, and so replaces nothing.
    const given = (script || {}) as Record<string, unknown>;

    // If the handler has a function getData and a text called name, and the script gives functions
    // for getData, name and extra, only getData is replaced.
    for (const name of CoreObject.getAllPropertyNames(handler)) {
        const replacement = given[name];

        // An object that a script answers inherits a constructor, which is a function, as is the
        // handler's. Without the first test it would be put in its place.
        if (name !== 'constructor' && typeof own[name] === 'function' && typeof replacement === 'function') {
            // Set on this one object, so other handlers of the class keep their own function.
            // Binding makes 'this' the handler, however the function is called.
            own[name] = replacement.bind(handler);
        }
    }
}

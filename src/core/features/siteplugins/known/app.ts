/*
 * Describes a set of the app's services and delegates as plain types, gathered in one interface
 * whose keys are the service names. Every import is type-only, so the module adds nothing at run
 * time and pulls none of the services in. The signatures are written out rather than taken with
 * typeof, so they do not follow a class when it changes. Delegates get their common members by
 * intersection with the shapes from bases. Within an entry, a Promise marks what must be awaited,
 * and null or undefined in a result marks what the caller must check.
 */
import type { KnownDelegate, KnownSortedDelegate } from './bases';
import type { KeyValueChanges, SimpleChange, Type } from '@angular/core';
import type { ActivatedRoute, ActivatedRouteSnapshot } from '@angular/router';
import type { FrameElement } from '@core/classes/element-controllers/frame-element-controller';
import type { CoreModalComponent } from '@core/classes/modal-component';
import type { CoreSite } from '@core/classes/site/site';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import type { AppConfiguration } from '@core/constants';
import type { CustomMenuItem } from '@core/features/mainmenu/services/mainmenu';
import type { MainMenuHandlerToDisplay } from '@core/features/mainmenu/services/mainmenu-delegate';
import type { PushClickHandler, PushNotificationData } from '@core/features/pushnotifications/services/push-delegate';
import type { RegisterActions, RegisterData } from '@core/features/pushnotifications/services/push/registration';
import type { ReminderRow } from '@core/features/reminders/services/database/reminders';
import type { ReminderValueAndUnit } from '@core/features/reminders/services/reminders';
import type { CoreRemindersUnits } from '@core/features/reminders/units';
import type { CoreColorScheme, CoreZoomLevel, SiteSpaceUsage } from '@core/features/settings/services/settings-helper';
import type { StyleHandler } from '@core/features/styles/services/styles';
import type { UserTourHandle, UserTourOptions } from '@core/features/usertours/classes/options';
import type { LocalNotification, LocalNotificationEventName } from '@core/native/local-notifications';
import type { PushMessage, PushOptions } from '@core/native/push';
import type { AnalyticsEvent } from '@core/services/analytics';
import type { AppSchema, AppStoresConfig, SiteRedirectData } from '@core/services/app';
import type { CronHandler } from '@core/services/cron';
import type { SyncRecordRow } from '@core/services/database/sync';
import type { TranslationTable } from '@core/services/lang/site-strings';
import type { LoginCredentialsParams, NavigationOptions, RouteOptions } from '@core/services/navigator';
import type { RouteFilter } from '@core/services/navigator/routes';
import type { PasswordPromptOptions } from '@core/services/utils/dom';
import type { CoreIonLoadingElement } from '@core/services/utils/dom/loading';
import type { VerticalPoint } from '@core/services/utils/dom/measures';
import type { ModalOptions } from '@core/services/utils/dom/modals';
import type { PopoverOptions } from '@core/services/utils/dom/popovers';
import type { PromptButtons, PromptInputType } from '@core/services/utils/dom/prompts';
import type { ToastDuration, ToastOptions } from '@core/services/utils/dom/toasts';
import type { WebViewWindow } from '@core/services/utils/iframe/ios';
import type { AsyncDirective } from '@core/singletons/directives-registry';
import type { ListenerHandle } from '@core/singletons/events';
import type { CoreLogger } from '@core/singletons/logger';
import type { Subscribable } from '@core/singletons/subscriptions';
import type { CoreCancellablePromise } from '@core/utils/cancellable-promise';
import type { IonContent } from '@ionic/angular/ion-content';
import type { AlertButton, AlertOptions } from '@ionic/core';
import type { Observable } from 'rxjs';

/**
 * Index it by name to get one service's shape: KnownApp['CoreSync'] is the sync entry, and keyof
 * KnownApp is the union of the names. Renaming a key therefore changes the types of code that
 * indexes by it.
 */
export interface KnownApp {
    /**
     * The intersection requires both sides: the handler methods of KnownDelegate and the two
     * analytics methods written here.
     */
    CoreAnalytics: KnownDelegate & {
        logEvent(event: AnalyticsEvent): Promise<void>;
        enableAnalytics(enable: boolean): Promise<void>;
    };

    CoreApp: {
        initializeDatabase(): Promise<void>;
        /**
         * Hands back the database synchronously while initializeDatabase is a promise, so the type
         * cannot tell a caller that it asked too early.
         */
        getDB(): SQLiteDB;
        createTablesFromSchema(schema: AppSchema): Promise<void>;
        getInstalledSchemaVersion(schema: AppSchema): Promise<number>;
        /**
         * Takes the bare schema name, unlike the two methods above, which need the whole AppSchema
         * object.
         */
        deleteTableSchema(name: string): Promise<void>;
        onKeyboardShow(height: number): void;
        onKeyboardHide(): void;
        onKeyboardWillShow(): void;
        onKeyboardWillHide(): void;
        openKeyboard(): void;
        closeKeyboard(): void;
        startSSOAuthentication(): void;
        isSSOAuthenticationOngoing(): boolean;
        waitForSSOAuthentication(): Promise<void>;
        /**
         * The timeout may be left out or passed as null. The promise carries no value, so a caller
         * cannot read from its result whether the app resumed or the time ran out.
         */
        waitForResume(timeout?: number | null): Promise<void>;
        storeRedirect(siteId: string, redirectData?: SiteRedirectData): void;
        consumeStorageRedirect(): void;
        /**
         * Undefined is a possible answer, so check it before opening the result as a URL.
         */
        getAppStoreUrl(stores: AppStoresConfig): string | undefined;
        setStatusBarColor(color?: string): void;
        closeApp(): void;
        isWide(): boolean;
    };

    CoreBrowser: {
        hasDevelopmentSetting(name: string): boolean;
        getDevelopmentSetting(name: string): string | undefined;
    };

    CoreConfig: {
        initializeDatabase(): Promise<void>;
        initialize(): Promise<void>;
        ready(): Promise<void>;
        /**
         * Chosen when no default is given. T is limited to strings and numbers and is the caller's
         * claim, since no argument fixes it. The result has no undefined, so a missing value can
         * be reported only by rejecting.
         */
        get<T extends string | number>(name: string): Promise<T>;
        /**
         * Here T comes from the default: get('x', 5) gives Promise<number>, and get('x', false)
         * gives Promise<boolean>. A boolean can be used as a default but not passed to set below,
         * which accepts strings and numbers.
         */
        get<T>(name: string, defaultValue: T): Promise<T>;
        getFromDB<T extends string | number>(name: string): Promise<T>;
        has(name: string): Promise<boolean>;
        set(name: string, value: string | number): Promise<void>;
        delete(name: string): Promise<void>;
        /**
         * Partial lets a patch name just the settings it changes. It runs synchronously, so there
         * is no promise to wait for before reading the configuration.
         */
        patchEnvironment(
            config: Partial<AppConfiguration>,
            options?: { reset?: boolean; patchDefault?: boolean },
        ): void;
        resetEnvironment(): void;
        resetEnvironmentSilently(): void;
        loadDevelopmentConfig(): void;
    };

    CoreCronDelegate: {
        initializeDatabase(): Promise<void>;
        register(handler: CronHandler): void;
        startHandler(name: string): void;
        stopHandler(name: string): void;
        startNetworkHandlers(): void;
        scheduleNextExecution(name: string, delay?: number): Promise<void>;
        /**
         * The flag sits before the site, so naming a site without forcing takes a filler:
         * checkAndExecuteHandler(name, false, siteId). The same holds for executeHandler, whereas
         * forceCronHandlerExecution takes the site second.
         */
        checkAndExecuteHandler(name: string, force?: boolean, siteId?: string): Promise<void>;
        executeHandler(name: string, force?: boolean, siteId?: string): Promise<void>;
        forceCronHandlerExecution(name: string, siteId?: string): Promise<void>;
        forceSyncExecution(siteId?: string): Promise<void>;
        hasManualSyncHandlers(): boolean;
        isHandlerManualSync(name: string): boolean;
        getHandlerInterval(name: string): number;
        getHandlerLastExecutionId(name: string): string;
        /**
         * Asynchronous, unlike getHandlerLastExecutionId just above. Without await the caller
         * compares a promise and not a number.
         */
        getHandlerLastExecutionTime(name: string): Promise<number>;
        setHandlerLastExecutionTime(name: string, time: number): Promise<void>;
    };

    CoreDirectivesRegistry: {
        register(element: Element, instance: object): void;
        /**
         * The constructor type with never[] arguments accepts classes with any constructor
         * parameters, abstract ones too, and T becomes the instance type. A null element is
         * allowed, so the result of querySelector can be passed straight in.
         */
        resolve<T>(element: Element | null | undefined, directiveClass: abstract new (...args: never[]) => T): T | null;
        /**
         * The strict counterpart of resolve: the element must exist and the result has no null,
         * which leaves throwing as the way to report a miss.
         */
        require<T>(element: Element, directiveClass: abstract new (...args: never[]) => T): T;
        /**
         * T must satisfy AsyncDirective, so a class without that contract is rejected at compile
         * time. The promise yields nothing; get the instance itself through resolve or require.
         */
        waitDirectiveReady<T extends AsyncDirective>(
            element: Element,
            directiveClass: abstract new (...args: never[]) => T,
        ): Promise<void>;
        /**
         * The class may be left out here, in which case T falls back to AsyncDirective and the
         * selector alone describes what to wait for.
         */
        waitDirectivesReady<T extends AsyncDirective>(
            root: Element,
            selector: string,
            directiveClass?: abstract new (...args: never[]) => T,
        ): Promise<void>;
    };

    CoreDomUtils: {
        /**
         * Resolves with the alert element, not with the button the user pressed. A caller that
         * needs the answer has to ask the element or use one of the confirm and prompt methods.
         */
        showAlertWithOptions(options?: AlertOptions, autocloseTime?: number): Promise<HTMLIonAlertElement>;
        showAlert(
            header?: string,
            message?: string,
            buttonText?: string,
            autocloseTime?: number,
        ): Promise<HTMLIonAlertElement>;
        showAlertTranslated(
            header?: string,
            message?: string,
            buttonText?: string,
            autocloseTime?: number,
        ): Promise<HTMLIonAlertElement>;
        /**
         * No argument fixes T, so showConfirm<Foo>(...) is an unchecked claim about the result.
         * With the default of unknown, the caller must narrow the value before using it.
         */
        showConfirm<T = unknown>(
            message: string,
            header?: string,
            okText?: string,
            cancelText?: string,
            options?: AlertOptions,
        ): Promise<T>;
        /**
         * A resolved promise carries no yes or no, so a refusal cannot be read from the value. Put
         * the deletion after the await and do not test the result.
         */
        showDeleteConfirm(
            translateMessage?: string,
            translateArgs?: Record<string, unknown>,
            options?: AlertOptions,
        ): Promise<void>;
        /**
         * The result mixes three types, so test it with typeof. A plain truth test would treat an
         * empty string like false and undefined, and so lose the case of a user who confirmed an
         * empty field.
         */
        showPrompt(
            message: string,
            header?: string,
            placeholderOrLabel?: string | null,
            type?: PromptInputType,
            buttons?: PromptButtons,
            options?: AlertOptions,
        ): Promise<string | boolean | undefined>;
        /**
         * The buttons are required and come before the optional placeholder, the reverse of
         * showPrompt, where the placeholder comes first.
         */
        showTextareaPrompt(
            title: string,
            message: string,
            buttons: (string | AlertButton)[],
            placeholder?: string,
        ): Promise<string | undefined>;
        showDownloadAppNoticeModal(message: string, link?: string): Promise<void>;
        /**
         * The first argument is one object, and total is a flag, not an amount: { size: 2048,
         * total: false } is valid, while { size: 2048, total: 4096 } does not compile.
         */
        confirmDownloadSize(
            { size, total }: { size: number; total: boolean },
            message?: string,
            unknownMessage?: string,
            wifiThreshold?: number,
            limitedThreshold?: number,
            alwaysConfirm?: boolean,
        ): Promise<void>;
        treatAnchors(container: HTMLElement): void;
        /**
         * Every field of the result is optional, so a resolved promise does not prove that a
         * password was given. Look at cancel and error before using password.
         */
        promptPassword(
            options?: PasswordPromptOptions,
        ): Promise<{ password?: string; validated?: boolean; error?: string; cancel?: boolean }>;
        showModalLoading(text?: string, needsTranslate?: boolean): Promise<CoreIonLoadingElement>;
        showToast(
            text: string,
            needsTranslate?: boolean,
            duration?: number | ToastDuration,
            cssClass?: string,
        ): Promise<HTMLIonToastElement>;
        showToastWithOptions(options: ToastOptions): Promise<HTMLIonToastElement>;
        /**
         * Null is a possible result, so check it before putting the text in a message.
         */
        getErrorMessage(error: unknown, needsTranslate?: boolean): string | null;
        isNetworkError(message?: string | null, error?: unknown): boolean;
        isSiteUnavailableError(message?: string | null): boolean;
        isCanceledError(error: unknown): boolean;
        isSilentError(error: unknown): boolean;
        /**
         * The required fallback text moves the later arguments by one place: the translate flag is
         * third here and second in showErrorModal. Both can resolve with null, so there may be no
         * alert element to work with.
         */
        showErrorModalDefault(
            error: unknown,
            defaultError: string,
            needsTranslate?: boolean,
            autocloseTime?: number,
        ): Promise<HTMLIonAlertElement | null>;
        showErrorModal(
            error: unknown,
            needsTranslate?: boolean,
            autocloseTime?: number,
        ): Promise<HTMLIonAlertElement | null>;
        setDebugDisplay(value: boolean): void;
        /**
         * Undefined is part of the result, so handle a modal that returns no data. T is the
         * caller's claim, as the options do not determine it. The side modal and popover below
         * behave alike.
         */
        openModal<T = unknown>(options: ModalOptions): Promise<T | undefined>;
        openSideModal<T = unknown>(options: ModalOptions): Promise<T | undefined>;
        openPopover<T = unknown>(options: PopoverOptions): Promise<T | undefined>;
        viewImage(
            image: string,
            title?: string | null,
            component?: string,
            componentId?: string | number,
        ): Promise<void>;
        convertToElement(text: string): HTMLElement;
        fixHtml(text: string): string;
        removeElement(element: HTMLElement, selector: string): void;
        /**
         * Works on text, and strings cannot be changed in place, so the outcome is the returned
         * string. removeElement above returns nothing and acts on the element it is given.
         */
        removeElementFromHtml(text: string, selector: string, removeAll?: boolean): string;
        getContentsOfElement(element: HTMLElement, selector: string): string | undefined;
        /**
         * Keys absent from paths still have type string under a plain Record lookup, although the
         * value is undefined at run time. The callback receives the anchor together with its href.
         */
        restoreSourcesInHtml(
            text: string,
            paths: Record<string, string>,
            anchorFn?: ((anchor: HTMLElement, href: string) => void) | undefined,
        ): string;
        replaceClassesInElement(element: HTMLElement, map: Record<string, string>): void;
        extractUrlsFromCSS(code: string): string[];
        moveChildren(oldParent: HTMLElement, newParent: HTMLElement, prepend?: boolean): Node[];
        wrapElement(element: HTMLElement, wrapper: HTMLElement): void;
        handleBootstrapTooltips(element: HTMLElement): void;
        /**
         * Turns the output of Angular's key-value differ into the record shape that ngOnChanges
         * receives. The differ's diff method returns null when nothing changed, and null is not
         * accepted here, so test for it first.
         */
        createChangesFromKeyValueDiff(changes: KeyValueChanges<string, unknown>): Record<string, SimpleChange<unknown>>;
        toggleModeClass(className: string, enable?: boolean, options?: { includeLegacy?: boolean }): void;
        hasModeClass(className: string): boolean;
        getModeClasses(): string[];
        formatPixelsSize(size?: string | number): string;
        /**
         * Takes a style that has already been computed, so one getComputedStyle call can serve
         * several properties.
         */
        getComputedStyleMeasure(style: CSSStyleDeclaration, property: string): number;
        /**
         * Five flags follow by position, so skipped ones need a filler: getElementMeasure(el,
         * true, false, true) sets getWidth and useMargin, turns usePadding off and leaves the last
         * two undefined.
         */
        getElementMeasure(
            element: HTMLElement,
            getWidth?: boolean,
            usePadding?: boolean,
            useMargin?: boolean,
            useBorder?: boolean,
            innerMeasure?: boolean,
        ): number;
        /**
         * Check for null before unpacking: const [x, y] = null throws at run time.
         */
        getElementXY(element: HTMLElement, selector?: string, positionParentClass?: string): [number, number] | null;
        isElementOutsideOfScreen(scrollElement: HTMLElement, element: HTMLElement, point?: VerticalPoint): boolean;
        /**
         * Needs just the getScrollElement method, so the Angular IonContent component, the
         * ion-content element or a small stub in a test will fit. The same holds for the two
         * methods below.
         */
        getContentHeight(content?: Pick<IonContent, 'getScrollElement'>): Promise<number>;
        getScrollHeight(content?: Pick<IonContent, 'getScrollElement'>): Promise<number>;
        getScrollTop(content?: Pick<IonContent, 'getScrollElement'>): Promise<number>;
        focusElement(element?: HTMLElement, focused?: Element | null): Promise<void>;
        supportsInputKeyboard(element: HTMLElement): boolean;
        /**
         * Takes a lookup function rather than an element, so that the search can be repeated while
         * the element is not there yet. The resolved element is not nullable, so giving up has to
         * show as a rejection.
         */
        waitElementToExist(
            findFunction: () => HTMLElement | null,
            retries?: number,
            retryAfter?: number,
        ): Promise<HTMLElement>;
        /**
         * Keep the returned object if the wait may have to be cancelled, because awaiting it
         * yields just the boolean.
         */
        waitForImages(element: HTMLElement): CoreCancellablePromise<boolean>;
        waitForResizeDone(windowWidth?: number, windowHeight?: number, retries?: number): Promise<void>;
        isRichTextEditorEnabled(): Promise<boolean>;
    };

    CoreEvents: {
        /**
         * The data is unknown, so the callback must narrow it. This entry has no method to remove
         * a listener by name, so keep the returned handle to be able to stop listening.
         */
        on(eventName: string, callback: (data: unknown) => void, siteId?: string): ListenerHandle;
        once(eventName: string, callback: (data: unknown) => void, siteId?: string): ListenerHandle;
        /**
         * One handle covers the whole list of names. The callback receives the data but not the
         * event's name, so use separate listeners if the reaction depends on which event fired.
         */
        onMultiple(eventNames: string[], callback: (data: unknown) => void, siteId?: string): ListenerHandle;
        /**
         * The data comes before the site, so an event without data for one site is written
         * trigger(name, undefined, siteId).
         */
        trigger(eventName: string, data?: unknown, siteId?: string): void;
    };

    CoreGeolocation: {
        /**
         * Gives the coordinates alone, without the timestamp that the browser's
         * GeolocationPosition also has, so the age of the fix cannot be read from it.
         */
        getCoordinates(): Promise<GeolocationCoordinates>;
        authorizeLocation(): Promise<void>;
        enableLocation(): Promise<void>;
        canRequest(): Promise<boolean>;
    };

    CoreIframeUtils: {
        addOfflineWarning(element: FrameElement, src: string): Promise<void>;
        getAutoLoginUrlForIframe(iframe: HTMLIFrameElement, url: string): Promise<string>;
        windowOpen(url: string, name?: string): Promise<void>;
        injectiOSScripts(window: WebViewWindow): void;
        handleIframeMessage(event: MessageEvent): void;
        fixIframeCookies(url: string): Promise<void>;
        openIframeHelpModal(): void;
        shouldDisplayHelp(): boolean;
        shouldDisplayHelpForUrl(url: string): boolean;
        treatFrame(element?: FrameElement): void;
        treatFrameLinks(element: FrameElement): void;
        redefineWindowOpen(element: FrameElement): void;
        checkOnlineFrameInOffline(element: FrameElement): boolean;
        /**
         * Any object with an href will do, an anchor element included. The event is third, so a
         * caller without a frame passes undefined in second place.
         */
        linkClicked(link: { href: string; target?: string }, _element?: FrameElement, event?: Event): void;
        /**
         * Check window and document separately. Browsers give null as the content document of a
         * cross-origin frame even though its window exists.
         */
        getContentWindowAndDocument(element: FrameElement): { window: Window | null; document: Document | null };
    };

    CoreLang: {
        initialize(): Promise<void>;
        /**
         * Asynchronous, while the default, fallback and parent languages below are returned at
         * once. The format accepts no string other than 'lms'.
         */
        getCurrentLanguage(format?: 'lms'): Promise<string>;
        changeCurrentLanguage(language: string): Promise<void>;
        getDefaultLanguage(): string;
        getFallbackLanguage(): string;
        getParentLanguage(): string | undefined;
        formatLanguage(language: string, format?: 'lms'): string;
        getTranslationTable(language: string): Promise<TranslationTable>;
        loadCustomStrings(text?: string): void;
        loadCustomStringsFromSite(site: CoreSite): void;
        clearCustomStrings(): void;
        /**
         * The strings belong to one language, so a plugin with three languages needs three calls.
         */
        addSitePluginsStrings(language: string, strings: Record<string, string>, prefix?: string): void;
        filterMultilang(text: string): Promise<string>;
    };

    CoreLocalNotifications: {
        initializeDatabase(): Promise<void>;
        initialize(): Promise<void>;
        isAvailable(): boolean;
        isPluginAvailable(): boolean;
        canDisableSound(): boolean;
        /**
         * Component and site are required next to the notification, and cancel takes the same two
         * with the id. Keep them unchanged between scheduling and cancelling.
         */
        schedule(
            notification: LocalNotification,
            component: string,
            siteId: string,
            alreadyUnique?: boolean,
        ): Promise<void>;
        rescheduleAll(): Promise<void>;
        cancel(id: number, component: string, siteId: string): Promise<void>;
        cancelSiteNotifications(siteId: string): Promise<void>;
        /**
         * Asynchronous, and takes the id with its component and site: (5, 'a', 's1') and (5, 'b',
         * 's1') are different inputs although the id is the same.
         */
        getUniqueNotificationId(notificationId: number, component: string, siteId: string): Promise<number>;
        updateComponentName(oldName: string, newName: string): Promise<void>;
        isTriggered(notification: LocalNotification, useQueue?: boolean): Promise<boolean>;
        trigger(notification: LocalNotification): Promise<void>;
        /**
         * Takes a bare number, so nothing in the call says which component or site the id belongs
         * to.
         */
        removeTriggered(id: number): Promise<void>;
        registerClick(component: string, callback: (data: unknown) => void): ListenerHandle;
        registerObserver(
            eventName: LocalNotificationEventName,
            component: string,
            callback: (data: unknown) => void,
        ): ListenerHandle;
    };

    CoreLogger: {
        /**
         * The return type is the imported CoreLogger, not this entry: a property name does not
         * hide a type of the same name.
         */
        getInstance(name: string): CoreLogger;
    };

    CoreMainMenu: {
        getCurrentMainMenuHandlers(): Promise<MainMenuHandlerToDisplay[]>;
        getCustomMenuItems(siteId?: string): Promise<CustomMenuItem[]>;
        getNumItems(): number;
        getTabPlacement(): 'bottom' | 'side';
        isMainMenuTab(pageName: string): Promise<boolean>;
        isCurrentMainMenuHandler(pageName: string): Promise<boolean>;
        /**
         * Answers at once, whereas the two checks above return promises and need await.
         */
        isResponsiveMainMenuItemsDisabledInCurrentSite(): boolean;
    };

    /**
     * Intersecting with an empty object type adds nothing, so this equals KnownSortedDelegate.
     * Members particular to this delegate would go inside the braces.
     */
    CoreMainMenuDelegate: KnownSortedDelegate & {};

    CoreMainMenuHomeDelegate: KnownSortedDelegate & {};

    CoreModals: {
        /**
         * Pass the component class, not an instance. T follows from the class: one extending
         * CoreModalComponent<string> gives Promise<string>. Unlike openModal, the result does not
         * include undefined.
         */
        openSheet<T>(component: Type<CoreModalComponent<T>>): Promise<T>;
    };

    CoreNavigator: {
        /**
         * False is a resolved value, so a catch does not see it. Test the result where later steps
         * depend on having moved to the new page. The other navigateTo methods report in the same
         * way.
         */
        navigate(path: string, options?: NavigationOptions): Promise<boolean>;
        navigateToSitePath(path: string, options?: NavigationOptions): Promise<boolean>;
        navigateToSiteHome(options?: NavigationOptions): Promise<boolean>;
        navigateToMainMenuPath(path: string, givenOptions?: NavigationOptions): Promise<boolean>;
        navigateToLoginCredentials(params?: LoginCredentialsParams): Promise<boolean>;
        back(): Promise<void>;
        getRouteParam<T = string>(name: string, options?: RouteOptions): T | undefined;
        /**
         * Compare with undefined and not by truth, because 0 is a valid parameter and is falsy.
         * The boolean variant needs the same care to tell false from absent.
         */
        getRouteNumberParam(name: string, options?: RouteOptions): number | undefined;
        getRouteBooleanParam(name: string, options?: RouteOptions): boolean | undefined;
        /**
         * The required variants have no undefined in their result, so an absent parameter has to
         * surface as an exception. Use them where the page cannot work without the value.
         */
        getRequiredRouteParam<T = string>(name: string, options?: RouteOptions): T;
        getRequiredRouteNumberParam(name: string, options?: RouteOptions): number;
        getRequiredRouteBooleanParam(name: string, options?: RouteOptions): boolean;
        getCurrentRoute(): ActivatedRoute;
        /**
         * With a filter the answer may be null; the overload above, without one, cannot be. Under
         * strict null checks a variable of type RouteFilter | undefined fits neither overload, so
         * branch before calling.
         */
        getCurrentRoute(filter: RouteFilter): ActivatedRoute | null;
        getCurrentPath(): string;
        isCurrent(path: string): boolean;
        isRouteActive(route: ActivatedRoute): boolean;
        /**
         * Null is accepted, so a snapshot's parent can be passed directly, even at the root, where
         * Angular's parent is null.
         */
        getRouteFullPath(snapshot: ActivatedRouteSnapshot | null): string;
        getRelativePathToParent(parentPath: string): string;
        getMainMenuTabFromPath(path: string): string | undefined;
        getCurrentMainMenuTab(): string | undefined;
        getLandingTabPage(): string;
        waitForMainMenuTab(): Promise<void>;
        isCurrentPathInTablet(pattern: string): boolean;
        currentRouteCanBlockLeave(): boolean;
        increaseRouteDepth(path: string): void;
        /**
         * Identifies the route by its path, as increaseRouteDepth does, so pass the same string to
         * both.
         */
        decreaseRouteDepth(path: string): void;
    };

    CoreNetwork: {
        initialize(): Promise<void>;
        isOnline(): boolean;
        isNetworkAccessLimited(): boolean;
        isWifi(): boolean;
        /**
         * Emissions carry no value, so read the state inside the subscriber, for example with
         * isOnline. Unsubscribe when the listener is no longer needed.
         */
        onChange(): Observable<void>;
        onConnectShouldBeStable(): Observable<void>;
    };

    CorePlatform: {
        ready(): Promise<void>;
        /**
         * The literal type admits one argument: is('ios') does not compile, so use isIOS for that
         * question.
         */
        is(_container: 'native'): boolean;
        isMobile(): boolean;
        isAndroid(): boolean;
        isIOS(): boolean;
        getPlatformMajorVersion(): number;
        supportsMediaCapture(): boolean;
        supportsWebAssembly(): boolean;
        prefersReducedMotion(): boolean;
    };

    CorePushNotifications: {
        initialize(): Promise<void>;
        initializeDatabase(): Promise<void>;
        initializeDefaultChannel(): Promise<void>;
        registerDevice(): Promise<void>;
        getOptions(): Promise<PushOptions>;
        getRequiredRegisterData(): RegisterData;
        getPublicKey(): Promise<string | undefined>;
        getRegisterDeviceActions(
            data: RegisterData & { publickey?: string },
            site: CoreSite,
            forceUnregister?: boolean,
        ): Promise<RegisterActions>;
        canRegisterOnOrvela(): boolean;
        registerDeviceOnOrvela(siteId?: string, forceUnregister?: boolean): Promise<void>;
        updatePublicKeyOnOrvela(site: CoreSite, data: RegisterData & { publickey?: string }): Promise<unknown>;
        /**
         * Takes the site object, while registerDeviceOnOrvela takes a site id. Passing an id here
         * does not compile.
         */
        unregisterDeviceOnOrvela(site?: CoreSite): Promise<void>;
        retryUnregisters(siteId?: string): Promise<void>;
        onMessageReceived(message: PushMessage): Promise<void>;
        notificationClicked(data: PushNotificationData): Promise<void>;
        notifyReceived(_message: PushMessage, data: PushNotificationData): Promise<void>;
        logEvent(eventName: string, data: Record<string, unknown>): Promise<void>;
        enableAnalytics(enable: boolean): Promise<void>;
        updateAddonCounter(addon: string, value: number, siteId?: string): Promise<number>;
        updateSiteCounter(siteId: string): Promise<number>;
        updateAppCounter(): Promise<number>;
        getAddonBadge(siteId: string, addon?: string): Promise<number>;
        /**
         * The order differs from updateAddonCounter: that one is ('x', 3, 's1'), this one is (3,
         * 's1', 'x'). Site and addon are both strings, so swapping them still compiles.
         */
        saveAddonBadge(value: number, siteId?: string, addon?: string): Promise<number>;
        cleanSiteCounters(siteId: string): Promise<void>;
        getSiteCounter(siteId: string): Promise<number>;
    };

    CorePushNotificationsDelegate: {
        /**
         * The boolean reports the outcome of the registration, so a refused handler need not
         * throw.
         */
        registerClickHandler(handler: PushClickHandler): boolean;
        received(notification: PushNotificationData): void;
        on(_event: 'receive'): Observable<PushNotificationData>;
        registerCounterHandler(name: string): void;
        isCounterHandlerRegistered(name: string): boolean;
        getCounterHandlers(): Record<string, string>;
        clicked(notification: PushNotificationData): Promise<void>;
    };

    CoreReminders: {
        initialize(): void;
        isEnabled(): boolean;
        /**
         * The id is optional here, so a new reminder can be added before it has one, and a full
         * ReminderRow fits too. updateReminder needs the complete row.
         */
        addReminder(reminder: Omit<ReminderRow, 'id'> & { id?: number }, siteId?: string): Promise<void>;
        updateReminder(reminder: ReminderRow, siteId?: string): Promise<void>;
        /**
         * The changes come first and the selector second. Both have the same type, so swapping
         * them compiles without a warning. An empty object is also a valid selector as far as the
         * type goes.
         */
        updateReminders(changes: Partial<ReminderRow>, selector: Partial<ReminderRow>, siteId?: string): Promise<void>;
        getAllReminders(siteId?: string): Promise<ReminderRow[]>;
        getReminders(selector?: Partial<ReminderRow>, siteId?: string): Promise<ReminderRow[]>;
        getRemindersWithDefaultTime(siteId?: string): Promise<ReminderRow[]>;
        removeReminder(id: number, siteId?: string): Promise<void>;
        removeReminders(selector: Partial<ReminderRow>, siteId?: string): Promise<void>;
        cancelReminder(id: number, component: string, siteId?: string): Promise<void>;
        scheduleNotification(reminder: ReminderRow, siteId?: string): Promise<void>;
        scheduleAllNotifications(): Promise<void>;
        getUnitValueLabel(value: number, unit: CoreRemindersUnits, addDefaultLabel?: boolean): string;
        getDefaultNotificationTime(siteId?: string): Promise<number>;
        setDefaultNotificationTime(time: number, siteId?: string): Promise<void>;
        convertSecondsToValueAndUnit(seconds?: number): ReminderValueAndUnit;
    };

    CoreScreen: {
        watchViewport(): void;
        watchOrientation(): Promise<void>;
    };

    CoreSettingsDelegate: KnownSortedDelegate & {};

    CoreSettingsHelper: {
        initialize(): Promise<void>;
        getZoomLevel(): Promise<CoreZoomLevel>;
        getZoom(): Promise<number>;
        /**
         * Takes a CoreZoomLevel, as getZoomLevel returns it, and not the number from getZoom.
         */
        applyZoomLevel(level: CoreZoomLevel): void;
        upgradeZoomLevel(): Promise<void>;
        initDomSettings(): Promise<void>;
        initColorScheme(): Promise<void>;
        setColorScheme(scheme: CoreColorScheme): void;
        getAllowedColorSchemes(): CoreColorScheme[];
        isColorSchemeDisabledInSite(site?: CoreSite): boolean;
        /**
         * The asynchronous counterpart of isColorSchemeDisabledInSite, taking an id instead of a
         * site object. Await it before testing, since a promise itself is truthy.
         */
        isColorSchemeDisabled(siteId?: string): Promise<boolean>;
        canIUsePrefersColorScheme(): boolean;
        toggleDarkMode(enable?: boolean): void;
        onDarkModeChange(): Observable<boolean>;
        hasEnabledStagingSites(): Promise<boolean>;
        setEnabledStagingSites(enabled: boolean): Promise<void>;
        /**
         * The Wi-Fi flag comes first, and the site id is required, unlike in many methods here
         * where it is optional and last.
         */
        synchronizeSite(syncOnlyOnWifi: boolean, siteId: string): Promise<void>;
        getSiteSpaceUsage(siteId?: string): Promise<SiteSpaceUsage>;
        calcSiteClearRows(site: CoreSite): Promise<number>;
        /**
         * Name and id are both strings, so the compiler does not notice if they are swapped. The
         * result has the same type as getSiteSpaceUsage, so it can replace a displayed usage
         * value.
         */
        deleteSiteStorage(siteName: string, siteId: string): Promise<SiteSpaceUsage>;
    };

    CoreStyles: {
        registerStyleHandler(styleHandler: StyleHandler): void;
        initialize(): Promise<void>;
    };

    CoreSubscriptions: {
        /**
         * Returns a plain function to call for cancelling, not a ListenerHandle. To give
         * onComplete without an error callback, pass undefined in third place.
         */
        once<T>(
            subscribable: Subscribable<T>,
            onSuccess: (value: T) => unknown,
            onError?: ((error: unknown) => unknown) | undefined,
            onComplete?: (() => unknown) | undefined,
        ): () => void;
    };

    CoreSync: {
        blockOperation(
            component: string,
            id: string | number,
            operation?: string,
            siteId?: string,
            isBusy?: () => boolean,
        ): void;
        /**
         * Takes the same component, id, operation and site as blockOperation. Repeat the values
         * used for blocking; leaving out the operation here after naming one there is a different
         * request.
         */
        unblockOperation(component: string, id: string | number, operation?: string, siteId?: string): void;
        /**
         * Has no operation argument, so the answer concerns the component and id as a whole and
         * not one named operation.
         */
        isBlocked(component: string, id: string | number, siteId?: string): boolean;
        getSyncRecord(component: string, id: string | number, siteId?: string): Promise<SyncRecordRow>;
        insertOrUpdateSyncRecord(
            component: string,
            id: string | number,
            { time, warnings }: Pick<SyncRecordRow, 'time' | 'warnings'>,
            siteId?: string,
        ): Promise<void>;
    };

    CoreUserTours: {
        initializeDatabase(): Promise<void>;
        isPending(id: string): Promise<boolean>;
        acknowledge(id: string): Promise<void>;
        /**
         * Null means there is no tour handle to work with, so check it. The plain show method
         * below has no null in its result.
         */
        showIfPending(options: UserTourOptions): Promise<UserTourHandle | null>;
        show({ delay, watch, ...layout }: UserTourOptions): Promise<UserTourHandle>;
        dismiss(acknowledge?: boolean): Promise<void>;
        isDisabled(id?: string): boolean;
        resetTours(): Promise<void>;
    };

    CoreWindow: {
        open(url: string, name?: string): Promise<void>;
        /**
         * The promise has no value, so the user's answer cannot be read from it. Open the browser
         * after the await and let a rejection skip that step.
         */
        confirmOpenBrowserIfNeeded(url: string): Promise<void>;
    };
}

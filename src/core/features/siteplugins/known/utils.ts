/*
 * Describes for the compiler the helper functions that plug-ins may call for text, URLs, dates,
 * the DOM, filters, forms, media and promises, in the same two levels of services and functions as
 * the sibling interfaces. It holds type declarations alone and adds no code at run time.
 * KnownServices takes it in, and Differences compares its signatures with the real ones. The
 * helpers are linked through the values they exchange: filter contexts lead to filters and then to
 * formatted text, and the parts of a parsed URL go back into an assembled one.
 */
import type { KnownDelegate } from './bases';
import type { ElementRef, ViewContainerRef } from '@angular/core';
import type { AbstractControl } from '@angular/forms';
import type { SafeUrl } from '@angular/platform-browser';
import type { CoreSite } from '@core/classes/site/site';
import type {
    CoreFilterFormatTextOptions,
    FilterContextRef,
    FilterData,
    FiltersByContext,
} from '@core/features/filter/services/filter';
import type { FileEntry } from '@core/native/file-system';
import type { InAppBrowserObject, InAppBrowserSettings } from '@core/native/in-app-browser';
import type { RemoteFileInfo } from '@core/services/file-helper';
import type { ViewTextOptions } from '@core/services/utils/text';
import type { DraftfileReplacement } from '@core/services/utils/text/file-areas';
import type { OpenBrowserOptions, OpenInAppOptions } from '@core/services/utils/utils/browser';
import type { Country } from '@core/services/utils/utils/countries';
import type { OpenFileOptions } from '@core/services/utils/utils/files';
import type { CoreCoordinates, CoreScrollOptions } from '@core/singletons/dom';
import type { ListenerHandle } from '@core/singletons/events';
import type { CoreMediaSource } from '@core/singletons/media';
import type { UrlParts } from '@core/singletons/url';
import type { CoreCancellablePromise } from '@core/utils/cancellable-promise';
import type { GradeMenuOption } from '@core/utils/menus';
import type { OrderedPromiseItem } from '@core/utils/promises';
import type { TreeNode } from '@core/utils/tree';

/**
 * Several signatures look alike across the services but differ in the order of their arguments, in
 * accepting null or in returning a promise. Plug-ins depend on those differences, so making two of
 * them uniform would break calls that work today.
 */
export interface KnownUtils {
    CoreArray: {
        contains<T>(arr: T[], item: T): boolean;
        /**
         * The parameter allows items and arrays of items side by side, so [1, [2, 3]] has the type
         * it expects, with number for T and number[] as the result.
         */
        flatten<T>(arr: (T | T[])[]): T[];
        withoutItem<T>(arr: T[], item: T): T[];
    };

    CoreColors: {
        getToolbarBackgroundColor(): string;
        isWhiteContrastingBetter(color: string): boolean;
        /**
         * The result is a tuple of exactly four numbers, so plug-ins can destructure it without
         * checks for undefined. A real function typed as returning number[] would be reported, as
         * an array of any length doesn't fit the tuple.
         */
        getColorRGBA(color: string): [red: number, green: number, blue: number, alpha: number];
        lighter(color: string, percent: number): string;
    };

    CoreDom: {
        /**
         * Accepts null and undefined, so the result of another lookup can be passed without a
         * check, but it can return null itself. T is the caller's claim about the element; the
         * selector doesn't prove it.
         */
        closest<T extends HTMLElement>(node: Node | null | undefined, selector: string): T | null;
        getRelativeElementPosition(element: Element, parent: Element): CoreCoordinates;
        isElementInViewport(element: Element, ratio?: number, container?: Element): boolean;
        isElementVisible(element: HTMLElement, checkSize?: boolean): boolean;
        isElementInDom(element: Element): boolean;
        scrollIsBottom(scrollElement?: Element | null, margin?: number): boolean;
        onElementSlot(element: HTMLElement, callback: () => void): void;
        /**
         * Returns a ListenerHandle, whereas watchElementInViewport returns a plain function and
         * the functions that wait return a CoreCancellablePromise. Code that cleans up has to keep
         * the right kind of value for each.
         */
        onWindowResize(callback: (event?: Event) => void, debounceDelay?: number): ListenerHandle;
        /**
         * The selector comes before the options, so scrolling to the element itself with options
         * takes scrollToElement(element, undefined, options).
         */
        scrollToElement(element: HTMLElement, selector?: string, options?: CoreScrollOptions): Promise<boolean>;
        slotOnContent(element: HTMLElement, slot?: string): CoreCancellablePromise<void>;
        waitToBeInDOM(element: Element): CoreCancellablePromise<void>;
        waitToBeInsideElement<T extends HTMLElement>(
            container: HTMLElement,
            selector: string,
        ): CoreCancellablePromise<T>;
        /**
         * The callback is the second argument here and the third in the overload with a ratio. The
         * comparison infers from the last overload, so it covers the form with the ratio and
         * wouldn't notice a change to this shorter one.
         */
        watchElementInViewport(element: HTMLElement, callback: (visible: boolean) => void): () => void;
        watchElementInViewport(element: HTMLElement, ratio: number, callback: (visible: boolean) => void): () => void;
        waitToBeInViewport(element: HTMLElement, ratio?: number): CoreCancellablePromise<void>;
        waitToBeVisible(element: HTMLElement, checkSize?: boolean): CoreCancellablePromise<void>;
        /**
         * The callback receives mouse and keyboard events alike, so it can't read something like
         * clientX before it has made sure that the event is a MouseEvent.
         */
        initializeClickableElementA11y(
            element: HTMLElement,
            callback: (event: MouseEvent | KeyboardEvent) => void,
        ): void;
    };

    CoreFilter: {
        /**
         * Options come second and filters third, the reverse of filterText in CoreFilterDelegate.
         * The filters can come from getAvailableInContext, whose FilterData[] fits here.
         */
        formatText(
            text: string | null | undefined,
            options?: CoreFilterFormatTextOptions,
            filters?: FilterData[],
            siteId?: string,
        ): Promise<string>;
        /**
         * Takes the context references that the three context functions of CoreFilterHelper
         * resolve to, and gives the filters grouped by context. For a single context,
         * getAvailableInContext gives a flat list instead.
         */
        getAvailableInContexts(contexts: FilterContextRef[], siteId?: string): Promise<FiltersByContext>;
        getAvailableInContext(contextLevel: string, instanceId: number, siteId?: string): Promise<FilterData[]>;
        invalidateAvailableInContexts(contexts: FilterContextRef[], siteId?: string): Promise<void>;
        /**
         * Takes no context in spite of its name: the site id is its single parameter, so the call
         * can't be narrowed to one context. invalidateAvailableInContexts does that.
         */
        invalidateAllAvailableInContext(siteId?: string): Promise<void>;
        checkFiltersDisabled(siteId?: string): Promise<boolean>;
        checkFiltersDisabledInSite(site?: CoreSite): boolean;
    };

    /**
     * The intersection adds the functions of KnownDelegate to those listed here. As keyof of an
     * intersection covers the keys of both sides, the inherited functions are compared with the
     * real service too.
     */
    CoreFilterDelegate: KnownDelegate & {
        filterText(
            text: string,
            filters?: FilterData[],
            options?: CoreFilterFormatTextOptions,
            skipFilters?: string[],
            siteId?: string,
        ): Promise<string>;
        /**
         * Resolves to nothing, so its effect can't be read from the result, unlike that of
         * filterText, which resolves to the new string. It also needs a ViewContainerRef, so the
         * caller must have access to an Angular view.
         */
        handleHtml(
            container: HTMLElement,
            filters: FilterData[],
            viewContainerRef: ViewContainerRef,
            options?: CoreFilterFormatTextOptions,
            skipFilters?: string[],
            component?: string,
            componentId?: string | number,
            siteId?: string,
        ): Promise<void>;
        shouldBeApplied(filters: FilterData[], options: CoreFilterFormatTextOptions, site?: CoreSite): Promise<boolean>;
        getEnabledFilters(contextlevel: string, instanceid: number): FilterData[];
    };

    CoreFilterHelper: {
        /**
         * Joins two steps by resolving to the text together with the filters, which spares the
         * caller a separate getFilters call when it needs both.
         */
        getFiltersAndFormatText(
            text: string,
            contextLevel: string,
            instanceId: number,
            options?: CoreFilterFormatTextOptions,
            siteId?: string,
        ): Promise<{ text: string; filters: FilterData[] }>;
        getFilters(
            contextLevel: string,
            instanceId: number,
            options?: CoreFilterFormatTextOptions,
            siteId?: string,
        ): Promise<FilterData[]>;
        getCourseModulesContexts(courseId: number, siteId?: string): Promise<FilterContextRef[]>;
        getCourseContexts(courseId: number, siteId?: string): Promise<FilterContextRef[]>;
        getBlocksContexts(courseId: number, siteId?: string): Promise<FilterContextRef[]>;
        siteHasFiltersToTreat(options?: CoreFilterFormatTextOptions, siteId?: string): Promise<boolean>;
    };

    CoreForms: {
        /**
         * The flag online stands between the form and the site id, while triggerFormCancelledEvent
         * has the site id second. Passing the site id second here doesn't compile, as a string is
         * no boolean.
         */
        triggerFormSubmittedEvent(formRef?: ElementRef<HTMLElement>, online?: boolean, siteId?: string): void;
        triggerFormCancelledEvent(formRef?: ElementRef<HTMLElement>, siteId?: string): void;
        showErrors(form: AbstractControl): void;
        /**
         * Values are strings or booleans, so a number typed into a field has to be converted by
         * the caller.
         */
        getDataFromForm(form: HTMLFormElement, part?: HTMLElement): Record<string, string | boolean>;
    };

    CoreIcons: {
        load(): Promise<void>;
        getPicture(name: string): string | undefined;
        /**
         * Takes three strings in a row, so the compiler can't notice when two of them are swapped.
         */
        getIconSrc(font: string, library: string, icon: string): string;
    };

    CoreMath: {
        clamp(value: number, min: number, max: number): number;
    };

    CoreMedia: {
        /**
         * Gives the sources that sourceNeedsConversion and sourceUsesInAppPlayer take one at a
         * time, while mediaUsesInAppPlayer takes the media element itself.
         */
        getMediaSources(mediaElement: HTMLMediaElement): CoreMediaSource[];
        sourceNeedsConversion(source: CoreMediaSource): boolean;
        sourceUsesInAppPlayer(source: CoreMediaSource): boolean;
        mediaUsesInAppPlayer(mediaElement: HTMLMediaElement): boolean;
    };

    CoreObject: {
        getAllPropertyNames(obj: object): string[];
        isEmpty(obj: object): boolean;
        /**
         * The result type drops the keys that were passed: without({ id: 1, name: 'a' }, ['id'])
         * leaves a type with name alone. The readonly array also allows constant lists of keys.
         */
        without<T extends object, K extends keyof T>(obj: T, keys: readonly K[]): Omit<T, K>;
        /**
         * Each property becomes optional and loses null and undefined from its type, so { a:
         * string | null } turns into { a?: string }. Readers must therefore expect that a key
         * isn't there.
         */
        withoutEmpty<T extends object>(obj: T): { [K in keyof T]?: NonNullable<T[K]> };
    };

    CorePath: {
        /**
         * CoreText declares a function with the same signature. Plug-ins may use either name, so
         * neither can be dropped in favour of the other.
         */
        concatenatePaths(leftPath: string, rightPath: string): string;
        changeRelativePath(folder: string, url: string, newFolder: string): string;
    };

    CoreText: {
        addStartingSlash(text?: string): string;
        removeStartingSlash(text?: string): string;
        /**
         * Accepts null, unlike addStartingSlash and removeStartingSlash, which take a string or
         * undefined. Its opposite, addEndingSlash, is in CoreTextUtils.
         */
        removeEndingSlash(text?: string | null): string;
        concatenatePaths(leftPath: string, rightPath: string): string;
    };

    CoreTextUtils: {
        escapeHTML(text: unknown, doubleEncode?: boolean): string;
        decodeHTML(text?: string | null): string;
        decodeHTMLEntities(text?: string | null): string;
        hasHTMLTags(text?: string | null): boolean;
        convertToElement(text?: string | null): HTMLElement;
        cleanTags(text?: string | null, options?: { singleLine?: boolean; trim?: boolean }): string;
        formatHtmlLines(text?: string | null): string;
        /**
         * The text is written as a union instead of with a question mark because a required
         * parameter follows it. Callers can pass null or undefined but can't leave it out;
         * highlightText and shortenText do the same.
         */
        replaceNewLines(text: string | null | undefined, replacement: string): string;
        countWords(text?: string | null): number;
        highlightText(text: string | null | undefined, searchText: string): string;
        getHTMLBodyContent(text: string): string;
        ucFirst(text?: string | null): string;
        addEndingSlash(text?: string | null): string;
        escapeForRegex(text: string): string;
        matchesGlob(text: string, pattern: string): boolean;
        shortenText(text: string | null | undefined, length: number): string;
        replaceArguments(text: string, replacements?: Record<string, unknown>, encoding?: 'uri'): string;
        decodeURIComponent(text?: string | null): string;
        decodeURI(text?: string | null): string;
        removeSpecialCharactersForFiles(text: string): string;
        roundToDecimals(value: number, decimals: number): number;
        bytesToSize(bytes?: number | null, precision?: number): string;
        /**
         * T is inferred from the default value if there is one, so parseJSON(text, 0) is typed as
         * number whatever the text holds. The result type has no undefined even without a default,
         * so callers have to check the shape themselves.
         */
        parseJSON<T>(json: string, defaultValue?: T, logErrorFn?: ((error: unknown) => unknown) | undefined): T;
        /**
         * Can return false, which should be tested with === because 0 and an empty string are
         * falsy too. With the default T the union collapses to unknown, and the compiler no longer
         * shows that false is possible.
         */
        unserialize<T = unknown>(text: string): false | T;
        hasUnicode(text: string): boolean;
        hasUnicodeData(data: object): boolean;
        stripUnicode(text: string): string;
        getErrorMessageFromError(error: unknown): string | undefined;
        addTextToError(error: unknown, text: string): unknown;
        addTitleToError(error: unknown, title: string): { message?: string; title: string };
        buildSeveralParagraphsMessage(paragraphs: readonly unknown[]): string;
        buildMessage(warnings: readonly string[]): string;
        getTextPluginfileUrl(files?: readonly RemoteFileInfo[]): string | undefined;
        replacePluginfileUrls(text: string, files?: readonly RemoteFileInfo[]): string;
        restorePluginfileUrls(text: string, files?: readonly RemoteFileInfo[]): string;
        /**
         * Returns a DraftfileReplacement and not a string, unlike replacePluginfileUrls. As
         * restoreDraftfileUrls asks for the original text next to the treated one, an editor has
         * to keep the text from before the replacement until it restores the URLs.
         */
        replaceDraftfileUrls(siteUrl: string, text: string, files?: readonly RemoteFileInfo[]): DraftfileReplacement;
        restoreDraftfileUrls(
            siteUrl: string,
            treatedText: string,
            originalText: string,
            files?: readonly RemoteFileInfo[],
        ): string;
        treatDisabledFeatures(features?: string | null): string;
        buildAddressURL(address: string): SafeUrl;
        viewText(title: string, content: string, options?: ViewTextOptions): Promise<void>;
        /**
         * Takes the files as a mutable array, so a readonly list that the URL functions above
         * accept has to be copied first. The optional settings are positional here, while viewText
         * gathers them in one options object.
         */
        expandText(
            title: string,
            text: string,
            component?: string,
            componentId?: string | number,
            files?: RemoteFileInfo[],
            filter?: boolean,
            contextLevel?: string,
            instanceId?: number,
            courseId?: number,
        ): Promise<void>;
    };

    CoreTime: {
        /**
         * The returned function takes the same arguments as fn but is typed as returning nothing,
         * so the result of fn is out of the caller's reach.
         */
        once<Args extends unknown[]>(fn: (...args: Args) => unknown): (...args: Args) => void;
        formatTime(seconds: number, precision?: number): string;
        formatTimeShort(seconds: number): string;
    };

    CoreTimeUtils: {
        initialize(): void;
        convertPHPToMoment(format?: string): string;
        fixFormatForDatetime(format?: string): string;
        /**
         * The three flags follow the format by position, so setting fixHour alone takes undefined
         * for format, convert and fixDay.
         */
        userDate(timestamp: number, format?: string, convert?: boolean, fixDay?: boolean, fixHour?: boolean): string;
        now(): number;
        timestamp(): number;
        readableTimestamp(): string;
        toDatetimeFormat(timestamp?: number): string;
        convertToTimestamp(value: string, applyOffset?: boolean): number;
        getDatetimeDefaultMin(): string;
        getDatetimeDefaultMax(): string;
    };

    CoreUrl: {
        /**
         * Can return null, while assemble requires UrlParts, so code that parses a URL, changes
         * something and assembles it again needs a check in between.
         */
        parse(url: string): UrlParts | null;
        assemble(parts: UrlParts): string;
        guessOrvelaDomain(url: string): string | null;
        sameDomainAndPath(urlA: string, urlB: string): boolean;
        toAbsoluteURL(parentUrl: string, url: string): string;
        toRelativeURL(parentUrl: string, url: string): string;
        /**
         * Asks for an object with getURL and getToken rather than a CoreSite, so a small object
         * with these two functions is enough. The token may be undefined, and so may the result.
         */
        getVimeoPlayerUrl(url: string, site: { getURL(): string; getToken(): string | undefined }): string | undefined;
        isVimeoVideoUrl(url: string): boolean;
        removeUrlAnchor(url: string): string;
        removeProtocol(url: string): string;
        isValidOrvelaUrl(text: string): boolean;
    };

    CoreUrlUtils: {
        canUseTokenPluginFile(url: string, siteUrl: string, accessKey?: string): boolean;
        /**
         * The token comes before the site URL, and as both are strings, a swap compiles. In
         * canUseTokenPluginFile the site URL is second and no token is passed.
         */
        fixPluginfileURL(url: string | null | undefined, token: string, siteUrl: string, accessKey?: string): string;
        unfixPluginfileURL(url?: string | null, siteUrl?: string): string;
        isPluginFileUrl(url: string): boolean;
        isTokenPluginFileUrl(url: string): boolean;
        isThemeImageUrl(url: string): boolean;
        isGravatarUrl(url: string): boolean;
        isDownloadableUrl(url: string): boolean;
        getLastFileWithoutParams(url: string): string;
        /**
         * The anchor sits between the parameters and the last flag, so converting booleans without
         * an anchor takes addParamsToUrl(url, params, undefined, true).
         */
        addParamsToUrl(url: string, params?: Record<string, unknown>, anchor?: string, boolToNumber?: boolean): string;
        /**
         * Values come back as strings, so an id read from a URL has to be converted before it is
         * compared with a number using ===.
         */
        extractUrlParams(url: string): Record<string, string>;
        removeUrlParams(url: string): string;
        formatURL(url: string): string;
        addOrRemoveWWW(url: string): string;
        removeProtocolAndWWW(url: string): string;
        isAbsoluteURL(url: string): boolean;
        isHttpURL(url: string): boolean;
        getUrlScheme(url: string): string | undefined;
        getUrlProtocol(text: string): string | undefined;
        getUsernameFromUrl(url: string): string | undefined;
        isLocalFileUrlScheme(scheme?: string, domain?: string): boolean;
        isLocalFileUrl(url: string): boolean;
        getDocsUrl(release?: string, page?: string): Promise<string>;
        getYoutubeEmbedUrl(url?: string): string | undefined;
    };

    CoreUtils: {
        /**
         * Resolves to nothing, in contrast to Promise.all, so callers that need the single results
         * must keep the promises and read them separately.
         */
        allPromises(promiseList?: readonly unknown[]): Promise<void>;
        allPromisesIgnoringErrors(promiseList?: readonly unknown[]): Promise<void>;
        /**
         * Without a fallback, undefined joins the result type and stands beside real results. The
         * second overload replaces it with the type of the fallback: a Promise<string> with null
         * gives Promise<string | null>. Since the comparison infers from the last overload, it
         * covers the form with the fallback.
         */
        ignoreErrors<T>(promise: T | PromiseLike<T>): Promise<T | undefined>;
        ignoreErrors<T, F>(promise: T | PromiseLike<T>, fallback: F): Promise<T | F>;
        promiseWorks(promise: unknown): Promise<boolean>;
        timeoutPromise<T>(promise: T | PromiseLike<T>, time: number): Promise<T>;
        executeOrderedPromises(items: readonly OrderedPromiseItem[]): Promise<void>;
        /**
         * Arguments after checkAll go into the type of the check function, so the flag must be
         * filled to reach them: in filterEnabledSites(ids, isEnabled, undefined, 5), isEnabled is
         * typed to take a site id and a number. The check may answer with a boolean or a promise
         * of one.
         */
        filterEnabledSites<P extends unknown[]>(
            siteIds: string[],
            isEnabledFn: (siteId: string, ...args: P) => boolean | Promise<boolean>,
            checkAll?: boolean,
            ...args: P
        ): Promise<string[]>;
        nextTick(): Promise<void>;
        nextTicks(count: number): Promise<void>;
        wait(milliseconds: number): Promise<void>;
        waitFor(condition: () => boolean, interval?: number): CoreCancellablePromise<void>;
        /**
         * As with debounce, the returned function gives back nothing, so a function whose result
         * matters can't be wrapped this way.
         */
        throttle<P extends unknown[]>(fn: (...args: P) => unknown, duration: number): (...args: P) => void;
        debounce<P extends unknown[]>(fn: (...args: P) => unknown, delay: number): (...args: P) => void;
        isWebServiceError(error: unknown): boolean;
        isExpiredTokenError(error: unknown): boolean;
        addDataNotDownloadedError(error: unknown, defaultError?: string): string;
        clone<T>(source: T, level?: number): T;
        flattenObject(obj: object, useDotNotation?: boolean): Record<string, unknown>;
        objectToArrayOfObjects<T = Record<string, unknown>>(
            obj: object | null | undefined,
            keyName: string,
            valueName: string,
            sortByKey?: boolean,
            sortByValue?: boolean,
        ): T[];
        objectToKeyValueMap<T = unknown>(
            items: readonly object[],
            keyName: string,
            valueName: string,
            keyPrefix?: string,
        ): Record<string, T>;
        objectToGetParams(obj: object, removeEmpty?: boolean): string;
        objectToArray<T>(obj: Record<string, T>): T[];
        sortProperties<T>(obj: T): T;
        sortValues<T>(obj: T): T;
        sortAndStringify(value: unknown): string;
        arrayToObject<T>(array: readonly T[], propertyName?: string, result?: Record<string, T>): Record<string, T>;
        arrayToObjectMultiple<T>(
            array?: readonly T[],
            propertyName?: string,
            result?: Record<string, T[]>,
        ): Record<string, T[]>;
        /**
         * The key is a plain string and not keyof T, so the compiler doesn't catch a misspelt
         * property.
         */
        uniqueArray<T>(array: readonly T[], key?: string): T[];
        mergeArraysWithoutDuplicates<T>(array1: readonly T[], array2: readonly T[]): T[];
        indexOfRegexp(array: readonly string[] | undefined, regex: RegExp): number;
        enumKeys<T extends object>(enumeration: T): (keyof T)[];
        basicLeftCompare(
            itemA: unknown,
            itemB: unknown,
            maxLevels?: number,
            level?: number,
            undefinedIsNull?: boolean,
        ): boolean;
        sameAtKeyMissingIsBlank(obj1: object, obj2: object, key: string): boolean;
        getUniqueId(name: string): number;
        isTrueOrOne(value: unknown): boolean;
        isFalseOrZero(value: unknown): boolean;
        notNullOrUndefined<T>(value: T): value is NonNullable<T>;
        /**
         * Needs an object, while valueIsFileEntry also takes null and primitives. Both are type
         * predicates that narrow the value in the branch where they are true. The comparison
         * infers their result as boolean, so it wouldn't report a real function that had lost the
         * predicate.
         */
        isFileEntry(file: object): file is FileEntry;
        valueIsFileEntry(value: unknown): value is FileEntry;
        formatFloat(value: unknown): string;
        /**
         * The number 0, false and the empty string are all possible results and all falsy, so a
         * plain truth test would treat a valid 0 like the other two. Callers have to compare with
         * === to tell them apart.
         */
        unformatFloat(localeFloat: unknown, strict?: boolean): number | false | '';
        formatTree<T extends object>(
            list: T[],
            parentFieldName?: string,
            idFieldName?: string,
            rootParentId?: unknown,
            maxDepth?: number,
        ): TreeNode<T>[];
        /**
         * The separator precedes the default value, so a default without a special separator takes
         * undefined in the third place.
         */
        makeMenuFromList(
            list: string,
            defaultLabel?: string,
            separator?: string,
            defaultValue?: string | number,
        ): GradeMenuOption[];
        getCountryKeysListForLanguage(lang: string): Promise<string[]>;
        getCountryKeysList(): Promise<string[]>;
        getCountryList(): Promise<Record<string, string>>;
        getCountryListSorted(): Promise<Country[]>;
        getCountryName(code: string): string;
        checkRedirect(url: string): Promise<boolean>;
        openInBrowser(url: string, options?: OpenBrowserOptions): Promise<void>;
        /**
         * Returns the browser object at once, whereas openInBrowser returns a promise that
         * resolves to nothing.
         */
        openInApp(url: string, options?: OpenInAppOptions): InAppBrowserObject;
        setInAppBrowserToolbarColors(options: InAppBrowserSettings): InAppBrowserSettings;
        openOnlineFile(url: string): Promise<void>;
        openFile(path: string, options?: OpenFileOptions): Promise<void>;
        shouldOpenWithDialog(options?: OpenFileOptions): boolean;
        getMimeTypeFromUrl(url: string): Promise<string>;
        /**
         * Returns a string or false, not true, so the result can be shown as a message after a
         * check against false.
         */
        hasRepeatedFilenames(fileList?: readonly (FileEntry | { filename?: string })[] | undefined): string | false;
        copyToClipboard(text: string): Promise<void>;
        canScanQR(): boolean;
        /**
         * May resolve to undefined, so the caller has to handle a scan without a text. startScanQR
         * has no undefined in its type, and CoreLoginHelper.scanQR resolves to nothing.
         */
        scanQR(title?: string): Promise<string | undefined>;
        startScanQR(): Promise<string>;
        stopScanQR(data?: unknown, error?: boolean): void;
    };
}

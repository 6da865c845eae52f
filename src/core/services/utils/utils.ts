import { Injectable } from '@angular/core';
import type { FileEntry } from '@core/native/file-system';
import type { InAppBrowserObject, InAppBrowserSettings } from '@core/native/in-app-browser';
import { makeSingleton } from '@core/singletons/singletons';
import type { CoreCancellablePromise } from '@core/utils/cancellable-promise';
import * as compare from '@core/utils/compare';
import * as lists from '@core/utils/lists';
import * as menus from '@core/utils/menus';
import * as numbers from '@core/utils/numbers';
import * as objects from '@core/utils/objects';
import * as promises from '@core/utils/promises';
import * as errors from '@core/utils/site-refusals';
import * as timing from '@core/utils/timing';
import { formatTree, type TreeNode } from '@core/utils/tree';
import * as values from '@core/utils/values';
import * as browser from './utils/browser';
import { copyToClipboard } from './utils/clipboard';
import * as countries from './utils/countries';
import * as files from './utils/files';
import { QRScan } from './utils/qr-scan';
import { checkRedirect } from './utils/redirects';

export type { OpenFileOptions } from './utils/files';

/** Operations that every part of the app uses: promises, plain data, numbers, and leaving the web view. */
@Injectable({ providedIn: 'root' })
export class CoreUtilsProvider {
    private readonly qrScan = new QRScan();

    // Promises.

    /** Waits until every promise has settled, then rejects with the first failure in list order, if any. */
    allPromises(promiseList?: readonly unknown[]): Promise<void> {
        return promises.allPromises(promiseList);
    }

    allPromisesIgnoringErrors(promiseList?: readonly unknown[]): Promise<void> {
        return promises.ignoreErrors(promises.allPromises(promiseList));
    }

    /** Resolves with the fallback when the promise rejects. */
    ignoreErrors<T>(promise: T | PromiseLike<T>): Promise<T | undefined>;
    ignoreErrors<T, F>(promise: T | PromiseLike<T>, fallback: F): Promise<T | F>;
    ignoreErrors<T, F>(promise: T | PromiseLike<T>, fallback?: F): Promise<T | F | undefined> {
        return promises.ignoreErrors(promise, fallback);
    }

    promiseWorks(promise: unknown): Promise<boolean> {
        return promises.promiseWorks(promise);
    }

    /** Rejects with `{ timeout: true }` when the time in milliseconds runs out; the work behind the promise goes on. */
    timeoutPromise<T>(promise: T | PromiseLike<T>, time: number): Promise<T> {
        return promises.timeoutPromise(promise, time);
    }

    /** Runs every job, whatever failed before it, and rejects with the first failure in list order. */
    executeOrderedPromises(items: readonly promises.OrderedPromiseItem[]): Promise<void> {
        return promises.executeOrderedPromises(items);
    }

    /** Unless all are to be checked, the answer for the first site stands for all. */
    filterEnabledSites<P extends unknown[]>(
        siteIds: string[],
        isEnabledFn: (siteId: string, ...args: P) => boolean | Promise<boolean>,
        checkAll?: boolean,
        ...args: P
    ): Promise<string[]> {
        return promises.filterEnabledSites(siteIds, isEnabledFn, checkAll, ...args);
    }

    // Timing.

    /** Resolves on a later turn of the event loop, when pending promise continuations and rendering are done. */
    nextTick(): Promise<void> {
        return timing.nextTick();
    }

    nextTicks(count: number): Promise<void> {
        return timing.nextTicks(count);
    }

    wait(milliseconds: number): Promise<void> {
        return timing.wait(milliseconds);
    }

    /** Checks the condition at every interval, in milliseconds, until it is true. */
    waitFor(condition: () => boolean, interval = 50): CoreCancellablePromise<void> {
        return timing.waitFor(condition, interval);
    }

    /** Runs the first call at once and drops those of the next milliseconds. */
    throttle<P extends unknown[]>(fn: (...args: P) => unknown, duration: number): (...args: P) => void {
        return timing.throttle(fn, duration);
    }

    /** Runs the last call of a burst, once that many milliseconds have passed without another. */
    debounce<P extends unknown[]>(fn: (...args: P) => unknown, delay: number): (...args: P) => void {
        return timing.debounce(fn, delay);
    }

    // Errors.

    /** Whether the site refused the request itself, so that sending it again would not help. */
    isWebServiceError(error: unknown): boolean {
        return errors.isWebServiceError(error);
    }

    /** Whether the site has refused what was sent for its content. Only then may a sync drop it. */
    isRefusedBySite(error: unknown): boolean {
        return errors.isRefusedBySite(error);
    }

    isExpiredTokenError(error: unknown): boolean {
        return errors.isExpiredTokenError(error);
    }

    /** Adds to the error's text that some data was not downloaded, unless the site itself refused the request. */
    addDataNotDownloadedError(error: unknown, defaultError?: string): string {
        return errors.addDataNotDownloadedError(error, defaultError);
    }

    // Records.

    /** Gives a deep copy; file entries are shared, and so is what lies deeper than 20 levels. */
    clone<T>(source: T, level = 0): T {
        return objects.clone(source, level);
    }

    /** Puts nested members on the first level, under names like `a[b][c]`, or `a.b[c]` with the dot notation. */
    flattenObject(obj: object, useDotNotation?: boolean): Record<string, unknown> {
        return objects.flattenObject(obj, useDotNotation);
    }

    /** Turns `{ a: 1 }` into `[{ name: 'a', value: 1 }]`, the form in which the site takes lists of settings. */
    objectToArrayOfObjects<T = Record<string, unknown>>(
        obj: object | undefined | null,
        keyName: string,
        valueName: string,
        sortByKey?: boolean,
        sortByValue?: boolean,
    ): T[] {
        return objects.objectToArrayOfObjects<T>(obj, keyName, valueName, sortByKey, sortByValue);
    }

    /** Turns `[{ name: 'a', value: 1 }]` into `{ a: 1 }`. As many characters as the prefix has are cut from each key. */
    objectToKeyValueMap<T = unknown>(
        items: readonly object[],
        keyName: string,
        valueName: string,
        keyPrefix = '',
    ): Record<string, T> {
        return objects.objectToKeyValueMap<T>(items, keyName, valueName, keyPrefix);
    }

    /** Writes a record as the query of a URL. */
    objectToGetParams(obj: object, removeEmpty = true): string {
        return objects.objectToGetParams(obj, removeEmpty);
    }

    /** Gives the record's values; those with whole numbers as keys come first, in rising order. */
    objectToArray<T>(obj: Record<string, T>): T[] {
        return Object.values(obj);
    }

    sortProperties<T>(obj: T): T {
        return objects.sortProperties(obj);
    }

    sortValues<T>(obj: T): T {
        return objects.sortValues(obj);
    }

    /** Gives equal texts for records with equal members, in whatever order these were added. */
    sortAndStringify(value: unknown): string {
        return objects.sortAndStringify(value);
    }

    // Lists.

    /** Indexes the entries by one of their members, or by themselves. */
    arrayToObject<T>(array: readonly T[], propertyName?: string, result: Record<string, T> = {}): Record<string, T> {
        return lists.arrayToObject(array, propertyName, result);
    }

    /** Groups the entries by one of their members, or by themselves. */
    arrayToObjectMultiple<T>(
        array: readonly T[] = [],
        propertyName?: string,
        result: Record<string, T[]> = {},
    ): Record<string, T[]> {
        return lists.arrayToObjectMultiple(array, propertyName, result);
    }

    /** Keeps the first entry of each text form: 1 and "1" are the same. */
    uniqueArray<T>(array: readonly T[], key?: string): T[] {
        return lists.uniqueArray(array, key);
    }

    mergeArraysWithoutDuplicates<T>(array1: readonly T[], array2: readonly T[]): T[] {
        return lists.uniqueArray([...array1, ...array2]);
    }

    indexOfRegexp(array: readonly string[] = [], regex: RegExp): number {
        return lists.indexOfRegexp(array, regex);
    }

    /** Names of an enumeration's members, in the order of their declaration. */
    enumKeys<T extends object>(enumeration: T): (keyof T)[] {
        return Object.keys(enumeration).filter(key => isNaN(Number(key))) as (keyof T)[];
    }

    // Comparing.

    /**
     * Whether the right value has all that the left one has; what only the right one has doesn't matter.
     * Records deeper than the given level count as equal.
     */
    basicLeftCompare(itemA: unknown, itemB: unknown, maxLevels = 0, level = 0, undefinedIsNull = true): boolean {
        return compare.basicLeftCompare(itemA, itemB, maxLevels, level, undefinedIsNull);
    }

    sameAtKeyMissingIsBlank(obj1: object, obj2: object, key: string): boolean {
        return compare.sameAtKeyMissingIsBlank(obj1, obj2, key);
    }

    // Single values.

    /** Gives the next number for a name, to make an element's id from. */
    getUniqueId(name: string): number {
        return values.getUniqueId(name);
    }

    isTrueOrOne(value: unknown): boolean {
        return values.isTrueOrOne(value);
    }

    /** Nothing at all is neither false nor true. */
    isFalseOrZero(value: unknown): boolean {
        return values.isFalseOrZero(value);
    }

    notNullOrUndefined<T>(value: T): value is NonNullable<T> {
        return values.notNullOrUndefined(value);
    }

    /** Tells a file of the device from the site's record of a file. */
    isFileEntry(file: object): file is FileEntry {
        return values.valueIsFileEntry(file);
    }

    valueIsFileEntry(value: unknown): value is FileEntry {
        return values.valueIsFileEntry(value);
    }

    /** Writes a number with the decimal separator of the user's language. */
    formatFloat(value: unknown): string {
        return numbers.formatFloat(value);
    }

    /** Reads a number as the user writes it. Strict reading gives false for anything else. */
    unformatFloat(localeFloat: unknown, strict?: boolean): false | '' | number {
        return numbers.unformatFloat(localeFloat, strict);
    }

    // Trees, menus and countries.

    /** Builds a tree of the list's own nodes, parents before children. Deeper nodes are moved up to the last level. */
    formatTree<T extends object>(
        list: T[],
        parentFieldName = 'parent',
        idFieldName = 'id',
        rootParentId: unknown = 0,
        maxDepth = 5,
    ): TreeNode<T>[] {
        return formatTree(list, parentFieldName, idFieldName, rootParentId, maxDepth);
    }

    makeMenuFromList(
        list: string,
        defaultLabel?: string,
        separator = ',',
        defaultValue?: string | number,
    ): menus.GradeMenuOption[] {
        return menus.makeMenuFromList(list, defaultLabel, separator, defaultValue);
    }

    getCountryKeysListForLanguage(lang: string): Promise<string[]> {
        return countries.getCountryKeysListForLanguage(lang);
    }

    getCountryKeysList(): Promise<string[]> {
        return countries.getCountryKeysList();
    }

    /** Resolves with the names in the current language, by country code. */
    getCountryList(): Promise<Record<string, string>> {
        return countries.getCountryList();
    }

    getCountryListSorted(): Promise<countries.Country[]> {
        return countries.getCountryListSorted();
    }

    /** Gives the code itself when it has no name. */
    getCountryName(code: string): string {
        return countries.getCountryName(code);
    }

    /** Whether an address leads to another one. Never fails. */
    checkRedirect(url: string): Promise<boolean> {
        return checkRedirect(url);
    }

    // Leaving the web view.

    /** Asks the user before, unless told not to; resolves without opening anything when the user declines. */
    openInBrowser(url: string, options: browser.OpenBrowserOptions = {}): Promise<void> {
        return browser.openInBrowser(url, options);
    }

    /** Opens the URL above the app, which hears `IAB_EXIT` when the user comes back. */
    openInApp(url: string, options: browser.OpenInAppOptions = {}): InAppBrowserObject {
        return browser.openInApp(url, options);
    }

    /** Adds the app's colours to the settings, unless they have some. */
    setInAppBrowserToolbarColors(options: InAppBrowserSettings): InAppBrowserSettings {
        return browser.setInAppBrowserToolbarColors(options);
    }

    /** Opens a file of the site without downloading it. */
    openOnlineFile(url: string): Promise<void> {
        return files.openOnlineFile(url);
    }

    /** Opens a file of the device in another app. */
    openFile(path: string, options: files.OpenFileOptions = {}): Promise<void> {
        return files.openFile(path, options);
    }

    shouldOpenWithDialog(options: files.OpenFileOptions = {}): boolean {
        return files.shouldOpenWithDialog(options);
    }

    /** Resolves with an empty text when neither the extension nor the site tells the type. */
    getMimeTypeFromUrl(url: string): Promise<string> {
        return files.getMimeTypeFromUrl(url);
    }

    /** Gives the message to show when two files have the same name. */
    hasRepeatedFilenames(fileList?: readonly (FileEntry | { filename?: string })[]): string | false {
        return files.hasRepeatedFilenames(fileList);
    }

    /** Copies the text and tells the user whether it worked. */
    copyToClipboard(text: string): Promise<void> {
        return copyToClipboard(text);
    }

    // QR codes.

    canScanQR(): boolean {
        return this.qrScan.isAvailable();
    }

    /** Opens the scanner's screen. Resolves with nothing when the user closes it. */
    scanQR(title?: string): Promise<string | undefined> {
        return this.qrScan.openScreen(title);
    }

    /** Shows the camera behind the page and resolves with the text of the first code. */
    startScanQR(): Promise<string> {
        return this.qrScan.start();
    }

    /** Ends the scan with a text or a failure; without data it counts as cancelled. */
    stopScanQR(data?: unknown, error?: boolean): void {
        this.qrScan.stop(data, error);
    }
}

export const CoreUtils = makeSingleton(CoreUtilsProvider);

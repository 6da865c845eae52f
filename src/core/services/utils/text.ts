import { Injectable } from '@angular/core';
import type { SafeUrl } from '@angular/platform-browser';
import { DomSanitizer } from '@core/singletons/angular';
import { CorePhpCompat } from '@core/singletons/php-compat';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreUrl } from '@core/singletons/url';
import type { SiteHtmlKind } from '@core/utils/clean-html';
import * as errors from '@core/utils/error-texts';
import type { RemoteFileInfo } from '../file-helper';
import { CorePlatform } from '../platform';
import type { ModalOptions } from './dom/modals';
import { treatDisabledFeatures } from './text/disabled-features';
import * as fileAreas from './text/file-areas';
import * as html from './text/html';
import * as plain from './text/plain';

/** How a text is shown in full. Options not named here reach the viewer as they are. */
export interface ViewTextOptions {
    /** What the files in the text belong to. */
    component?: string;
    componentId?: string | number;
    /** Shown with the text. */
    files?: RemoteFileInfo[];
    /** Whether the site's text filters apply. */
    filter?: boolean;
    contextLevel?: string;
    instanceId?: number;
    courseId?: number;
    /** What the text may hold. */
    kind?: SiteHtmlKind;
    displayCopyButton?: boolean;
    modalOptions?: Partial<ModalOptions>;
}

/** Reads and changes texts and HTML. Lengths count UTF-16 units. */
@Injectable({ providedIn: 'root' })
export class CoreTextUtilsProvider {
    // HTML.

    /** Makes a text safe between tags and in attributes. Without `doubleEncode`, what is escaped already stays. */
    escapeHTML(text: unknown, doubleEncode = true): string {
        return html.escapeHTML(text, doubleEncode);
    }

    /** Undoes `escapeHTML`. */
    decodeHTML(text?: string | null): string {
        return html.decodeHTML(text ?? '');
    }

    /** Decodes every character reference, named or numeric. */
    decodeHTMLEntities(text?: string | null): string {
        return html.decodeHTMLEntities(text ?? '');
    }

    hasHTMLTags(text?: string | null): boolean {
        return html.hasHTMLTags(text ?? '');
    }

    /** The text's elements in a wrapper outside the page: no script in it runs and nothing is fetched. */
    convertToElement(text?: string | null): HTMLElement {
        return html.convertToElement(text ?? '');
    }

    /** Plain text with line breaks as "<br>", or in one line. */
    cleanTags(text?: string | null, options: { singleLine?: boolean; trim?: boolean } = {}): string {
        return html.cleanTags(text ?? '', options);
    }

    /** Makes paragraphs and line breaks of plain text. HTML keeps its own. */
    formatHtmlLines(text?: string | null): string {
        return html.formatHtmlLines(text ?? '');
    }

    replaceNewLines(text: string | null | undefined, replacement: string): string {
        return html.replaceNewLines(text ?? '', replacement);
    }

    countWords(text?: string | null): number {
        return html.countWords(text);
    }

    /** Marks what was searched for, in any letter case, in the text between tags. */
    highlightText(text: string | null | undefined, searchText: string): string {
        return html.highlightText(text, searchText);
    }

    /** What the body of a page holds, or the text itself when it is no whole page. */
    getHTMLBodyContent(text: string): string {
        return html.getHTMLBodyContent(text);
    }

    // Plain text.

    ucFirst(text?: string | null): string {
        return text ? text.charAt(0).toUpperCase() + text.slice(1) : '';
    }

    addEndingSlash(text?: string | null): string {
        return text?.endsWith('/') ? text : `${text ?? ''}/`;
    }

    escapeForRegex(text: string): string {
        return html.escapeForRegex(text);
    }

    /** In the pattern, "*" stands for part of a name, "**" for any part of a path and "?" for one character. */
    matchesGlob(text: string, pattern: string): boolean {
        return plain.matchesGlob(text, pattern);
    }

    /** Cuts at a space and adds an ellipsis as HTML. */
    shortenText(text: string | null | undefined, length: number): string {
        return plain.shortenText(text ?? '', length);
    }

    /** Fills each "{{name}}" in a text. */
    replaceArguments(text: string, replacements: Record<string, unknown> = {}, encoding?: 'uri'): string {
        return plain.replaceArguments(text, replacements, encoding);
    }

    /** Gives a wrongly encoded text back as it is. */
    decodeURIComponent(text?: string | null): string {
        return plain.decodeOrKeep(text ?? '', decodeURIComponent);
    }

    /** Gives a wrongly encoded address back as it is. */
    decodeURI(text?: string | null): string {
        return plain.decodeOrKeep(text ?? '', decodeURI);
    }

    /** Removes what may not stand in the name of a file, or would mean something in its address. */
    removeSpecialCharactersForFiles(text: string): string {
        return text.replace(/[\x00-\x1f\x7f\\/:*?"<>|#%]/g, '');
    }

    /** Rounds halves up. */
    roundToDecimals(value: number, decimals: number): number {
        return plain.roundToDecimals(value, decimals);
    }

    /** A readable size, such as "1.5 MB". A negative size is an unknown one. */
    bytesToSize(bytes?: number | null, precision = 2): string {
        return plain.bytesToSize(bytes, precision);
    }

    /** Gives the default for a broken text; without a default it fails. */
    parseJSON<T>(json: string, defaultValue?: T, logErrorFn?: (error: unknown) => unknown): T {
        return plain.parseJSON(json, defaultValue, logErrorFn);
    }

    /** Reads a value in the format of PHP's "serialize". */
    unserialize<T = unknown>(text: string): T | false {
        return CorePhpCompat.unserialize(text) as T | false;
    }

    /** Whether a text holds characters, such as most emoji, that some sites can't store. */
    hasUnicode(text: string): boolean {
        return plain.hasUnicode(text);
    }

    /** Looks for such characters in all texts of a record, however deep. */
    hasUnicodeData(data: object): boolean {
        return plain.hasUnicodeData(data);
    }

    /** Removes the characters that `hasUnicode` finds. */
    stripUnicode(text: string): string {
        return plain.stripUnicode(text);
    }

    // Messages of failures, which can be texts, errors or records of the site.

    getErrorMessageFromError(error: unknown): string | undefined {
        return errors.getErrorMessageFromError(error);
    }

    /** Adds to the error's own message. A text, or no error, gives a new text. */
    addTextToError(error: unknown, text: string): unknown {
        return errors.addTextToError(error, text);
    }

    /** Heads the error's message, unless it has a title already. */
    addTitleToError(error: unknown, title: string): { message?: string; title: string } {
        return errors.addTitleToError(error, title);
    }

    /** Joins texts and the messages of errors, each a paragraph. */
    buildSeveralParagraphsMessage(paragraphs: readonly unknown[]): string {
        return errors.buildSeveralParagraphsMessage(paragraphs);
    }

    /** Makes one message of the warnings that a synchronisation left. */
    buildMessage(warnings: readonly string[]): string {
        return errors.buildSeveralParagraphsMessage(warnings);
    }

    // Files in texts that can be edited.

    /** The address of the folder that holds a text's files. */
    getTextPluginfileUrl(files?: readonly RemoteFileInfo[]): string | undefined {
        return fileAreas.getTextPluginfileUrl(files);
    }

    /** Shows the files of a stored text, which names their folder by a placeholder. */
    replacePluginfileUrls(text: string, files?: readonly RemoteFileInfo[]): string {
        return fileAreas.replacePluginfileUrls(text, files);
    }

    /** Undoes `replacePluginfileUrls` before a text is sent. */
    restorePluginfileUrls(text: string, files?: readonly RemoteFileInfo[]): string {
        return fileAreas.restorePluginfileUrls(text, files);
    }

    /** Shows the files of a draft by the addresses that the app can load. */
    replaceDraftfileUrls(
        siteUrl: string,
        text: string,
        files?: readonly RemoteFileInfo[],
    ): fileAreas.DraftfileReplacement {
        return fileAreas.replaceDraftfileUrls(siteUrl, text, files);
    }

    /** Gives an edited text its draft addresses back, as they stand in the site's own text. */
    restoreDraftfileUrls(
        siteUrl: string,
        treatedText: string,
        originalText: string,
        files?: readonly RemoteFileInfo[],
    ): string {
        return fileAreas.restoreDraftfileUrls(siteUrl, treatedText, originalText, files);
    }

    // The site, the device and the screen.

    /** Brings a site's list of switched-off features to today's names. Do this before comparing them. */
    treatDisabledFeatures(features?: string | null): string {
        return treatDisabledFeatures(features ?? '');
    }

    /** A link to a postal address on a map. An address that is a link already stays one. */
    buildAddressURL(address: string): SafeUrl {
        if (CoreUrl.parse(address)?.protocol) {
            return address;
        }

        const map = CorePlatform.isAndroid() ? 'geo:0,0?q=' : 'https://maps.google.com/maps?q=';

        return DomSanitizer.bypassSecurityTrustUrl(map + encodeURIComponent(address));
    }

    /** Shows a text in full until the user closes it. */
    async viewText(title: string, content: string, options: ViewTextOptions = {}): Promise<void> {
        if (!content) {
            return;
        }

        const { modalOptions, ...viewerOptions } = options;
        const [{ CoreViewerTextComponent }, { CoreDomUtils }] = await Promise.all([
            import('@core/features/viewer/components/text/text'),
            import('./dom'),
        ]);

        await CoreDomUtils.openModal({
            ...modalOptions,
            component: CoreViewerTextComponent,
            componentProps: { title, content, ...viewerOptions },
        });
    }

    /** The same as `viewText`, for callers that name each option by its place. */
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
    ): Promise<void> {
        return this.viewText(title, text, {
            component,
            componentId,
            files,
            filter,
            contextLevel,
            instanceId,
            courseId,
        });
    }
}

export const CoreTextUtils = makeSingleton(CoreTextUtilsProvider);

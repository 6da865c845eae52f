/*
 * Handles assignment submissions that are typed as text, from what the form starts with to the
 * entry for the site. `getTextToSubmit` first puts the site's placeholders back in place of file
 * addresses, and in that shape the text is compared, counted and packed as an `EditorValue`.
 * Offline, the entry is written without any upload; `prepareSyncData` later takes the text from
 * the offline row and uploads its files then. Sending, syncing and copying meet in
 * `uploadFilesAgain` and `toValue`.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreTextUtils } from '@core/services/utils/text';
import { ASSIGN_PLUGIN_SUBTYPES } from '@core/site-protocol/assign';
import { CoreTextFormat } from '@core/site-protocol/text-format';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModAssign } from '../../services/assign';
import { AddonModAssignHelper } from '../../services/assign-helper';
import { AddonModAssignOffline } from '../../services/assign-offline';
import type {
    AssignInputData,
    AssignOfflineSubmissionRow,
    AssignPluginData,
    AssignPluginRecord,
    AssignRecord,
    AssignSubmissionRecord,
} from '../../services/types';
import { AddonModAssignOwnSubmissionHandler } from '../own-handler';

/** The field of the form that has the text. */
export const ONLINE_TEXT_FIELD = 'onlinetext_editor_text';

interface EditorValue {
    /** HTML, with the site's placeholders for its files. */
    text: string;
    format: number;

    /** Draft area with the text's files. 0 for none. */
    itemid: number;
}

/** Submissions that are written in the app. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignSubmissionOnlineTextHandlerService extends AddonModAssignOwnSubmissionHandler {
    override readonly name = 'AddonModAssignSubmissionOnlineText';
    override readonly type = 'onlinetext';

    override async getComponent(): Promise<Type<unknown>> {
        return (await import('./onlinetext')).AddonModAssignSubmissionOnlineTextComponent;
    }

    isEmpty(_assign: AssignRecord, plugin: AssignPluginRecord): boolean {
        // Files alone are enough for a submission to count as filled.
        return !getText(plugin) && !this.getFiles(plugin).length;
    }

    async getSizeForCopy(_assign: AssignRecord, plugin: AssignPluginRecord): Promise<number> {
        // A text of 100 characters with files of 2000 bytes gives 2100.
        return getText(plugin).length + (await CoreFileHelper.getTotalFilesSize(this.getFiles(plugin)));
    }

    getSizeForEdit(...[, , plugin, inputData]: Parameters<this['hasDataChanged']>): number {
        return this.getTextToSubmit(plugin, inputData)?.length ?? 0;
    }

    async hasDataChanged(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        inputData: AssignInputData,
    ): Promise<boolean> {
        const text = this.getTextToSubmit(plugin, inputData);

        // Both sides have placeholders and not addresses, so a picture alone doesn't make a text
        // look changed. An emptied text differs from the one before and counts as a change.
        return text !== undefined && text !== (await this.getStartingText(assign, submission, plugin));
    }

    /** What the form begins with: what still waits, what the site has refused, or else what it has. */
    async getStartingText(
        { id }: AssignRecord,
        { userid }: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
    ): Promise<string> {
        const own = await ignoreErrors(AddonModAssignOffline.findSubmissionForForm(id, userid));

        // It has to be `??` and not `||`: an empty text in the offline row means that the user has
        // cleared it, and it wins over the site's. With `||`, the old text would come back into
        // the form.
        return (own && readValue(own)?.text) ?? getText(plugin);
    }

    /** What is not yet on the site. */
    async getWaitingText(assignId: number, userId: number): Promise<string | undefined> {
        const waiting = await ignoreErrors(AddonModAssignOffline.getSubmission(assignId, userId));

        // An empty text is an answer here as well: it says that a cleared text waits, while
        // undefined says that none does.
        return waiting && readValue(waiting)?.text;
    }

    /** What was written, as the site stores it. Nothing when the form has no such field. */
    getTextToSubmit(plugin: AssignPluginRecord, inputData: AssignInputData): string | undefined {
        const text = inputData[ONLINE_TEXT_FIELD];

        return typeof text === 'string'
            ? CoreTextUtils.restorePluginfileUrls(text, plugin.fileareas?.at(0)?.files)
            : undefined;
    }

    async copySubmissionData(
        { id }: AssignRecord,
        plugin: AssignPluginRecord,
        pluginData: AssignPluginData,
        _userId?: number,
        siteId?: string,
    ): Promise<void> {
        const text = getText(plugin);

        pluginData['onlinetext_editor'] = toValue(text, await this.uploadFilesAgain(id, text, plugin, siteId));
    }

    /** Refuses what has too many words. A text that the user has left alone isn't stored: it follows what others write. */
    async prepareSubmissionData(
        assign: AssignRecord,
        submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        inputData: AssignInputData,
        pluginData: AssignPluginData,
        offline = false,
        _userId?: number,
        siteId?: string,
    ): Promise<void> {
        const written = this.getTextToSubmit(plugin, inputData);
        if (written === undefined) {
            return;
        }

        const limit = this.getWordLimit(assign);
        const count = CoreTextUtils.countWords(written);
        // Checked before it matters whether the text has changed or the app is offline. With a
        // limit of 2, two words pass and three throw.
        if (limit !== undefined && count > limit) {
            throw new CoreError(
                Translate.instant('addon.mod_assign_submission_onlinetext.wordlimitexceeded', { $a: { count, limit } }),
            );
        }

        // Only offline does an unchanged text end here. Online it is sent again, so the entry is
        // there whenever the form has the field and the limit is kept.
        if (offline && !(await this.hasDataChanged(assign, submission, plugin, inputData))) {
            return;
        }

        // The `&&` keeps an empty text empty. Any other text goes through the formatting, which
        // puts a plain "Hello" into a paragraph.
        const text = written && CoreTextUtils.formatHtmlLines(written);
        // Offline the 0 is stored with the text, and `prepareSyncData` works out the number anew
        // when it sends it.
        const itemId = offline ? 0 : await this.uploadFilesAgain(assign.id, text, plugin, siteId);
        pluginData['onlinetext_editor'] = toValue(text, itemId);
    }

    async prepareSyncData(
        { id }: AssignRecord,
        _submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        offlineData: AssignOfflineSubmissionRow,
        pluginData: AssignPluginData,
        siteId?: string,
    ): Promise<void> {
        const value = readValue(offlineData);

        if (value) {
            // The stored text was checked, formatted and given its placeholders when it was saved,
            // so it goes out as it is.
            const itemId = await this.uploadFilesAgain(id, value.text, plugin, siteId);
            pluginData['onlinetext_editor'] = toValue(value.text, itemId);
        }
    }

    /** Nothing without a limit. */
    getWordLimit(assign: AssignRecord): number | undefined {
        const { wordlimitenabled, wordlimit } = AddonModAssignHelper.getPluginConfig(
            assign,
            ASSIGN_PLUGIN_SUBTYPES.SUBMISSION,
            this.type,
        );
        const limit = parseInt(wordlimit);

        // Settings are text: '1' with '250' gives 250, while an empty limit is no number and sets
        // none. A limit of 0 would still be one, so callers compare with undefined.
        return parseInt(wordlimitenabled) && !Number.isNaN(limit) ? limit : undefined;
    }

    /** With a text, the site takes all its files anew: those that it has would go. */
    private async uploadFilesAgain(
        assignId: number,
        text: string,
        plugin: AssignPluginRecord,
        siteId?: string,
    ): Promise<number> {
        // Without a placeholder the text needs no files, and no upload is made. With one, all
        // files of the plug-in go along, even if the text uses just one of them.
        const files = text.includes('@@PLUGINFILE@@') ? this.getFiles(plugin) : [];

        return files.length ? AddonModAssignHelper.uploadFiles(assignId, files, siteId) : 0;
    }
}

export const AddonModAssignSubmissionOnlineTextHandler = makeSingleton(
    AddonModAssignSubmissionOnlineTextHandlerService,
);

function getText(plugin: AssignPluginRecord): string {
    return AddonModAssign.getSubmissionPluginText(plugin, true);
}

function readValue({ plugindata }: AssignOfflineSubmissionRow): EditorValue | undefined {
    return plugindata['onlinetext_editor'] as EditorValue | undefined;
}

function toValue(text: string, itemid: number): EditorValue {
    return { text, format: CoreTextFormat.FORMAT_HTML, itemid };
}

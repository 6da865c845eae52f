/*
 * Connects teachers' comments to the assignment's feedback: it supplies the component, the
 * starting text, the check for changes and the data to send. Typed text goes from the form into a
 * map of drafts through saveDraft, and prepareFeedbackData later copies it into the outgoing data.
 * The draft methods share one key of site, assignment and user, so a draft is found only with the
 * same three values. Texts are kept and compared with the site's placeholders, not with the
 * addresses of files.
 */
import { Injectable, type Type } from '@angular/core';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTextFormat } from '@core/site-protocol/text-format';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModAssign } from '../../services/assign';
import { AddonModAssignHelper } from '../../services/assign-helper';
import type { AssignFeedbackPluginHandler } from '../../services/feedback-delegate';
import { getAssignPluginName } from '../../services/plugin-parts';
import type {
    AssignInputData,
    AssignPluginData,
    AssignPluginRecord,
    AssignRecord,
    AssignSubmissionRecord,
} from '../../services/types';

const FIELD = 'assignfeedbackcomments_editor';

/** As the site takes it. */
type CommentDraft = {
    /** HTML, with the site's placeholders for its files. */
    text: string;
    format: number;
};

/** What teachers write to their students. What is typed is kept here until the grade is sent. */
@Injectable({ providedIn: 'root' })
export class AddonModAssignFeedbackCommentsHandlerService implements AssignFeedbackPluginHandler {
    readonly name = 'AddonModAssignFeedbackComments';
    readonly type = 'comments';

    /**
     * Held in memory only, so drafts are lost when the app restarts.
     */
    private readonly drafts = new Map<string, CommentDraft>();

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async getComponent(): Promise<Type<unknown>> {
        // Imported on demand, as the component itself imports this handler: a static import would
        // make a circle.
        return (await import('./comments')).AddonModAssignFeedbackCommentsComponent;
    }

    getPluginName(plugin: AssignPluginRecord): string {
        return getAssignPluginName('feedback', plugin);
    }

    getPluginFiles(
        _assign: AssignRecord,
        _submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
    ): RemoteFileInfo[] {
        return AddonModAssign.getSubmissionPluginAttachments(plugin);
    }

    /** What the form begins with: what still waits, what the site has refused, or else what it has. */
    async getStartingText(assignId: number, userId: number, plugin: AssignPluginRecord): Promise<string> {
        // A failed lookup counts as no grade of one's own, so the form can still open with the
        // site's text.
        const own = await ignoreErrors(AddonModAssignHelper.findGradeForForm(assignId, userId));
        const comment = own?.plugindata[FIELD] as CommentDraft | undefined;

        // Only a missing text falls through to the plugin. An emptied comment, '', is kept, so the
        // old words don't come back.
        return comment?.text ?? AddonModAssign.getSubmissionPluginText(plugin, true);
    }

    /** What was typed or prepared, as the site stores it. */
    getTextFromInputData(plugin: AssignPluginRecord, inputData: AssignInputData): string | undefined {
        const value = inputData[FIELD] as string | CommentDraft | undefined;
        // The value may be a plain string or a prepared object with text and format; both end up
        // as a string.
        const text = typeof value === 'object' ? value.text : value;

        // Undefined (no such field) and '' (an emptied comment) pass through unchanged, and
        // hasDataChanged relies on the difference.
        return text && CoreTextUtils.restorePluginfileUrls(text, plugin.fileareas?.at(0)?.files);
    }

    async hasDataChanged(
        { id }: AssignRecord,
        _submission: AssignSubmissionRecord,
        plugin: AssignPluginRecord,
        inputData: AssignInputData,
        userId: number,
    ): Promise<boolean> {
        const text = this.getTextFromInputData(plugin, inputData);

        // Without the field there is no change. If the form began with 'Good', then '' counts as a
        // change and 'Good' doesn't.
        return text !== undefined && text !== (await this.getStartingText(id, userId, plugin));
    }

    prepareFeedbackData(
        assignId: number,
        userId: number,
        _plugin: AssignPluginRecord,
        pluginData: AssignPluginData,
        siteId?: string,
    ): void {
        const draft = this.getDraft(assignId, userId, siteId);
        if (draft) {
            // Spreading into a new object leaves the stored draft as typed. Without a draft the
            // field isn't set at all, while an emptied draft is still sent as ''.
            pluginData[FIELD] = { ...draft, text: draft.text && CoreTextUtils.formatHtmlLines(draft.text) };
        }
    }

    getDraft(assignId: number, userId: number, siteId?: string): CommentDraft | undefined {
        return this.drafts.get(getKey(assignId, userId, siteId));
    }

    saveDraft(assignId: number, userId: number, { text }: Pick<CommentDraft, 'text'>, siteId?: string): void {
        this.drafts.set(getKey(assignId, userId, siteId), { text, format: CoreTextFormat.FORMAT_HTML });
    }

    hasDraftData(assignId: number, userId: number, siteId?: string): boolean {
        return this.drafts.has(getKey(assignId, userId, siteId));
    }

    discardDraft(assignId: number, userId: number, siteId?: string): void {
        this.drafts.delete(getKey(assignId, userId, siteId));
    }
}

export const AddonModAssignFeedbackCommentsHandler = makeSingleton(AddonModAssignFeedbackCommentsHandlerService);

/**
 * Site 'a', assignment 12 and user 3 give 'a#12#3'; without the separators, assignment 1 and user
 * 23 would share that key. The current site is used only when siteId is undefined, so work for
 * another site must pass its id.
 */
function getKey(assignId: number, userId: number, siteId = CoreSites.getCurrentSiteId()): string {
    return `${siteId}#${assignId}#${userId}`;
}

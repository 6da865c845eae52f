import { Component, type OnInit } from '@angular/core';
import { FormControl } from '@angular/forms';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { ignoreErrors } from '@core/utils/promises';
import { waitWhileThere } from '@core/utils/wait-briefly';
import { AddonModAssignFeedbackPluginBaseComponent } from '../../classes/feedback-plugin-component';
import { ASSIGN_COMPONENT } from '../../component';
import { AddonModAssign } from '../../services/assign';
import { AddonModAssignHelper } from '../../services/assign-helper';
import type { AssignPluginRecord } from '../../services/types';
import { AddonModAssignFeedbackCommentsHandler } from './handler';

/** The teacher's words on a submission: to read them, or to write them. */
@Component({
    selector: 'addon-mod-assign-feedback-comments',
    imports: [
        BASIC_PARTS,
        CoreEditorRichTextEditorComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreNoticeComponent,
    ],
    templateUrl: './comments.html',
    styleUrl: '../../submission/plugins.scss',
})
export class AddonModAssignFeedbackCommentsComponent
    extends AddonModAssignFeedbackPluginBaseComponent
    implements OnInit
{
    protected readonly component = ASSIGN_COMPONENT;
    protected readonly control = new FormControl<string | null>(null);

    /** With the addresses of its files. */
    protected text = '';
    protected loaded = false;

    /** Whether the unfiltered comment couldn't be read, so that the editor may lack some of the comment's languages. */
    protected isFiltered = false;

    /** Once names are shown, somebody else may have the number of a student who was hidden. */
    protected isHidden?: boolean;

    async ngOnInit(): Promise<void> {
        const { assign, userId, plugin } = this;
        const handler = AddonModAssignFeedbackCommentsHandler;
        this.isHidden = AddonModAssign.isBlindMarking(assign) || undefined;
        const draft = this.edit ? handler.getDraft(assign.id, userId) : undefined;
        const written = this.edit ? await this.readWritten() : plugin;
        this.isFiltered = !written;
        const text = this.edit
            ? (draft?.text ?? (await handler.getStartingText(assign.id, userId, written ?? plugin)))
            : AddonModAssign.getSubmissionPluginText(plugin, true);

        this.text = CoreTextUtils.replacePluginfileUrls(text, plugin.fileareas?.at(0)?.files);
        this.control.setValue(this.text);
        if (draft) {
            // Otherwise the editor would take it for the site's text, and not keep it on the device.
            this.control.markAsDirty();
        }
        this.loaded = true;
    }

    protected keepDraft(): void {
        if (!this.control.dirty) {
            return;
        }

        const text = CoreTextUtils.restorePluginfileUrls(this.control.value ?? '', this.plugin.fileareas?.at(0)?.files);
        AddonModAssignFeedbackCommentsHandler.saveDraft(this.assign.id, this.userId, { text });
    }

    /** The comment without the site's filters: the teacher goes on with it. Nothing when it can't be read. */
    private async readWritten(): Promise<AssignPluginRecord | undefined> {
        const { assign, userId, plugin } = this;
        if (!AddonModAssign.getSubmissionPluginText(plugin)) {
            return plugin;
        }

        const reading = AddonModAssignHelper.getFeedbackToEdit(assign.id, {
            userId,
            isBlind: AddonModAssign.isBlindMarking(assign),
            cmId: assign.cmid,
        });
        const feedback = await ignoreErrors(waitWhileThere(reading, CoreSites.getCurrentSite()));

        return feedback?.plugins?.find(({ type }) => type === plugin.type);
    }
}

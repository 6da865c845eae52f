import { Component, type OnInit } from '@angular/core';
import { FormControl } from '@angular/forms';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { CoreTextUtils } from '@core/services/utils/text';
import { AddonModAssignFeedbackPluginBaseComponent } from '../../classes/feedback-plugin-component';
import { ASSIGN_COMPONENT } from '../../component';
import { AddonModAssignFeedbackCommentsHandler } from './handler';

/** The teacher's words on a submission: to read them, or to write them. */
@Component({
    selector: 'addon-mod-assign-feedback-comments',
    imports: [BASIC_PARTS, CoreEditorRichTextEditorComponent, CoreFormatTextDirective],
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

    async ngOnInit(): Promise<void> {
        const { assign, userId, plugin } = this;
        const handler = AddonModAssignFeedbackCommentsHandler;
        const text =
            (this.edit && handler.getDraft(assign.id, userId)?.text) ||
            (await handler.getStartingText(assign.id, userId, plugin));

        this.text = CoreTextUtils.replacePluginfileUrls(text, plugin.fileareas?.at(0)?.files);
        this.control.setValue(this.text);
        this.loaded = true;
    }

    protected keepDraft(): void {
        if (!this.control.dirty) {
            return;
        }

        const text = CoreTextUtils.restorePluginfileUrls(this.control.value ?? '', this.plugin.fileareas?.at(0)?.files);
        AddonModAssignFeedbackCommentsHandler.saveDraft(this.assign.id, this.userId, { text });
    }
}

/*
 * Shows the text of one submission or the editor for it, and supplies the value for the form.
 * `ngOnInit` starts the one load whose promise `ready` waits for; it asks the handler for the text
 * and the word limit and then fills the control. From there on the control follows the editor,
 * while `text` keeps what was loaded.
 */
import { Component, type OnInit } from '@angular/core';
import { FormControl } from '@angular/forms';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { CoreTextUtils } from '@core/services/utils/text';
import { AddonModAssignSubmissionPluginBaseComponent } from '../../classes/submission-plugin-component';
import { ASSIGN_COMPONENT } from '../../component';
import { AddonModAssign } from '../../services/assign';
import { AddonModAssignSubmissionOnlineTextHandler, ONLINE_TEXT_FIELD } from './handler';

/** The text of a submission. What waits to be sent takes the place of what the site has. */
@Component({
    selector: 'addon-mod-assign-submission-onlinetext',
    imports: [BASIC_PARTS, CoreEditorRichTextEditorComponent, CoreFormatTextDirective],
    templateUrl: './onlinetext.html',
    styleUrl: '../plugins.scss',
})
export class AddonModAssignSubmissionOnlineTextComponent
    extends AddonModAssignSubmissionPluginBaseComponent
    implements OnInit
{
    protected readonly component = ASSIGN_COMPONENT;
    protected readonly field = ONLINE_TEXT_FIELD;
    protected readonly control = new FormControl<string | null>(null);
    protected loaded = false;

    /** With the addresses of its files. */
    protected text = '';
    protected isWaiting = false;
    protected wordLimit?: number;
    protected words = 0;

    private loading?: Promise<void>;

    ngOnInit(): void {
        this.loading = this.load();
    }

    override async ready(): Promise<void> {
        await this.loading;
    }

    /** What goes into the form. The editor writes texts in its own way also when nobody changes them. */
    protected getValue(): string {
        // Giving back the loaded text keeps the handler from seeing a change where there is none.
        // An edited control can hold null, which is sent as an empty text.
        return this.control.dirty ? (this.control.value ?? '') : this.text;
    }

    protected countWords(): void {
        this.words = CoreTextUtils.countWords(this.control.value);
    }

    private async load(): Promise<void> {
        const { assign, submission, plugin } = this;
        const handler = AddonModAssignSubmissionOnlineTextHandler;
        const waiting = await handler.getWaitingText(assign.id, submission.userid);
        // Only a form may begin with what the site has refused. For reading, a waiting text comes
        // first even when it is empty, and the site's text is next.
        const text = this.edit
            ? await handler.getStartingText(assign, submission, plugin)
            : (waiting ?? AddonModAssign.getSubmissionPluginText(plugin, true));

        this.isWaiting = waiting !== undefined;
        // Placeholders become addresses that can be shown; the handler reverses this before it
        // compares or sends.
        this.text = CoreTextUtils.replacePluginfileUrls(text, plugin.fileareas?.at(0)?.files);
        this.wordLimit = handler.getWordLimit(assign);
        // Setting a value from code doesn't make the control dirty, so `getValue` still returns
        // `text`. The count reads the control and has to come after.
        this.control.setValue(this.text);
        this.countWords();
        this.loaded = true;
    }
}

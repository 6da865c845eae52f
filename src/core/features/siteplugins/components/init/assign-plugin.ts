/*
 * Puts a plug-in's own template into the feedback and the submission of an assignment. Each
 * component names the data its template works with and finds the plug-in's handler by the type in
 * `plugin`; the base class does the rest. The feedback part also keeps a draft: it is read into
 * `jsData` before the base class starts, and written from the surrounding form as the teacher
 * changes fields.
 */
import { Component, type OnInit } from '@angular/core';
import { AddonModAssignHelper } from '@addons/mod/assign/services/assign-helper';
import { AddonModAssignFeedbackDelegate } from '@addons/mod/assign/services/feedback-delegate';
import { AddonModAssignSubmissionDelegate } from '@addons/mod/assign/services/submission-delegate';
import type { AssignPluginRecord, AssignRecord } from '@addons/mod/assign/services/types';
import { CoreCompileHtmlComponent } from '@core/features/compile/components/compile-html/compile-html';
import { CoreForms } from '@core/singletons/forms';
import { ignoreErrors } from '@core/utils/promises';
import { wait } from '@core/utils/timing';
import { COMPILE_INIT_TEMPLATE, CoreSitePluginsCompileInitComponent } from '../../classes/compile-init-component';

/** Milliseconds until Ionic has written the new value of a list or check box into the form. */
const FIELD_UPDATE_TIME = 50;

/** A part of the feedback for a submission. What a teacher enters into the template's fields is kept until it is sent. */
@Component({
    selector: 'core-site-plugins-assign-feedback',
    imports: [CoreCompileHtmlComponent],
    template: COMPILE_INIT_TEMPLATE,
    host: { '(input)': 'saveDraft()', '(ionChange)': 'saveDraftSoon()' },
})
export class CoreSitePluginsAssignFeedbackComponent extends CoreSitePluginsCompileInitComponent implements OnInit {
    protected readonly dataNames = ['assign', 'submission', 'plugin', 'userId', 'configs', 'edit', 'canEdit'];

    override async ngOnInit(): Promise<void> {
        if (this.getGiven('edit')) {
            // Awaited before the base class starts, so the draft is already in `jsData` when that
            // runs. Without `edit` nothing is read and there is no `draft` entry.
            this.jsData['draft'] = await this.readDraft();
        }
        super.ngOnInit();
    }

    async invalidate(): Promise<void> {
        // Does nothing while there is no compiled template yet. The `false` keeps the call from
        // waiting for a screen that is still to come.
        await this.compileComponent?.callComponentFunction('invalidate', [], false);
    }

    protected getHandlerName(): string {
        return AddonModAssignFeedbackDelegate.getHandlerName(this.getGiven<AssignPluginRecord>('plugin').type);
    }

    protected async saveDraft(): Promise<void> {
        const form = this.hostElement.closest('form');
        if (form && this.getGiven('edit')) {
            const draft = CoreForms.getDataFromForm(form, this.hostElement);
            await AddonModAssignFeedbackDelegate.savePluginFeedbackDraft(...this.getDraftPlace(), draft);
        }
    }

    /**
     * Saving at once would store the value from before the change. The form is read only after the
     * 50 ms, so the draft gets what the fields hold by then.
     */
    protected async saveDraftSoon(): Promise<void> {
        await wait(FIELD_UPDATE_TIME);
        await this.saveDraft();
    }

    /** What the teacher has entered before, or what still waits to be sent. */
    private async readDraft(): Promise<Record<string, unknown>> {
        const [assignId, userId, plugin] = this.getDraftPlace();
        // A failed lookup counts as nothing waiting, and the draft is still read.
        const waiting = await ignoreErrors(AddonModAssignHelper.findGradeForForm(assignId, userId));
        const draft = await AddonModAssignFeedbackDelegate.getPluginFeedbackDraft(assignId, userId, plugin);

        // The draft wins, field by field: `{ text: 'a', format: 1 }` waiting and a draft `{ text:
        // 'b' }` give `{ text: 'b', format: 1 }`.
        return { ...waiting?.plugindata, ...draft };
    }

    /**
     * The order matters: `saveDraft` spreads these three as the first arguments of the delegate's
     * method.
     */
    private getDraftPlace(): [assignId: number, userId: number, plugin: AssignPluginRecord] {
        return [this.getGiven<AssignRecord>('assign').id, this.getGiven('userId'), this.getGiven('plugin')];
    }
}

/** A part of a submission. */
@Component({
    selector: 'core-site-plugins-assign-submission',
    imports: [CoreCompileHtmlComponent],
    template: COMPILE_INIT_TEMPLATE,
})
export class CoreSitePluginsAssignSubmissionComponent extends CoreSitePluginsCompileInitComponent {
    protected readonly dataNames = ['assign', 'submission', 'plugin', 'configs', 'edit', 'allowOffline'];

    async invalidate(): Promise<void> {
        await this.compileComponent?.callComponentFunction('invalidate', [], false);
    }

    protected getHandlerName(): string {
        return AddonModAssignSubmissionDelegate.getHandlerName(this.getGiven<AssignPluginRecord>('plugin').type);
    }
}

import { Component } from '@angular/core';
import { AddonModAssignFeedbackDelegate } from '@addons/mod/assign/services/feedback-delegate';
import { AddonModAssignSubmissionDelegate } from '@addons/mod/assign/services/submission-delegate';
import type { AssignPluginRecord } from '@addons/mod/assign/services/types';
import { CoreCompileHtmlComponent } from '@core/features/compile/components/compile-html/compile-html';
import { COMPILE_INIT_TEMPLATE, CoreSitePluginsCompileInitComponent } from '../../classes/compile-init-component';

/** A part of the feedback for a submission. */
@Component({
    selector: 'core-site-plugins-assign-feedback',
    imports: [CoreCompileHtmlComponent],
    template: COMPILE_INIT_TEMPLATE,
})
export class CoreSitePluginsAssignFeedbackComponent extends CoreSitePluginsCompileInitComponent {
    protected readonly dataNames = ['assign', 'submission', 'plugin', 'userId', 'configs', 'edit', 'canEdit'];

    async invalidate(): Promise<void> {
        await this.compileComponent?.callComponentFunction('invalidate', [], false);
    }

    protected getHandlerName(): string {
        return AddonModAssignFeedbackDelegate.getHandlerName(this.getGiven<AssignPluginRecord>('plugin').type);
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

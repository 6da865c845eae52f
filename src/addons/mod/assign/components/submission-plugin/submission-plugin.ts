import { Component, Input, type Type, ViewEncapsulation } from '@angular/core';
import { ASSIGN_PLUGIN_SUBTYPES } from '@core/site-protocol/assign';
import { AddonModAssignSubmissionDelegate } from '../../services/submission-delegate';
import type { AssignPluginRecord } from '../../services/types';
import { AddonModAssignPluginHost, PLUGIN_HOST_PARTS } from '../plugin-host/plugin-host';

/** One part of a submission, such as its text: to read it, or in a form. */
@Component({
    selector: 'addon-mod-assign-submission-plugin',
    imports: [PLUGIN_HOST_PARTS],
    templateUrl: '../plugin-host/plugin-host.html',
    styleUrl: '../plugin-host/plugin-host.scss',
    encapsulation: ViewEncapsulation.None,
})
export class AddonModAssignSubmissionPluginComponent extends AddonModAssignPluginHost {
    /** Whether what is entered can wait on the device. */
    @Input() allowOffline = false;

    protected readonly delegate = AddonModAssignSubmissionDelegate;
    protected readonly subtype = ASSIGN_PLUGIN_SUBTYPES.SUBMISSION;

    protected getComponent(plugin: AssignPluginRecord): Promise<Type<unknown> | undefined> {
        return AddonModAssignSubmissionDelegate.getComponentForPlugin(plugin, this.edit);
    }

    protected getOwnData(): Record<string, unknown> {
        return { allowOffline: this.allowOffline };
    }
}

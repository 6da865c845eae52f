import { Component, Input, type Type, ViewEncapsulation } from '@angular/core';
import { ASSIGN_PLUGIN_SUBTYPES } from '@core/site-protocol/assign';
import { AddonModAssignFeedbackDelegate } from '../../services/feedback-delegate';
import type { AssignPluginRecord } from '../../services/types';
import { AddonModAssignPluginHost, PLUGIN_HOST_PARTS } from '../plugin-host/plugin-host';

/** One part of the feedback for a submission, such as comments: to read it, or for the teacher to write it. */
@Component({
    selector: 'addon-mod-assign-feedback-plugin',
    imports: [PLUGIN_HOST_PARTS],
    templateUrl: '../plugin-host/plugin-host.html',
    styleUrl: '../plugin-host/plugin-host.scss',
    encapsulation: ViewEncapsulation.None,
})
export class AddonModAssignFeedbackPluginComponent extends AddonModAssignPluginHost {
    /** The student, as the graders' list names them. */
    @Input() userId?: number;
    @Input() canEdit = false;

    protected readonly delegate = AddonModAssignFeedbackDelegate;
    protected readonly subtype = ASSIGN_PLUGIN_SUBTYPES.FEEDBACK;

    protected getComponent(plugin: AssignPluginRecord): Promise<Type<unknown> | undefined> {
        return AddonModAssignFeedbackDelegate.getComponentForPlugin(plugin);
    }

    protected getOwnData(): Record<string, unknown> {
        return { userId: this.userId, canEdit: this.canEdit };
    }
}

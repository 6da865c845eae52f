/*
 * Shows the comments of a submission through the shared comments component, under the name of the
 * plug-in. Nothing appears while the submission has no id, as there is nothing yet that comments
 * could belong to, or if the site has comments disabled.
 */
import { Component } from '@angular/core';
import { CoreCommentsCommentsComponent } from '@core/features/comments/components/comments/comments';
import { CoreComments } from '@core/features/comments/services/comments';
import { ASSIGN_COMMENTS_AREA } from '@core/site-protocol/assign';
import { ASSIGNMENT_COMMENTS_COMPONENT } from '@core/site-protocol/comments';
import { AddonModAssignSubmissionPluginBaseComponent } from '../../classes/submission-plugin-component';

/** Says how many comments a submission has, and opens them. */
@Component({
    selector: 'addon-mod-assign-submission-comments',
    imports: [CoreCommentsCommentsComponent],
    template: `
        @if (submission.id && !isDisabled) {
            <h3>{{ plugin.name }}</h3>
            <core-comments
                contextLevel="module"
                [instanceId]="assign.cmid"
                [component]="component"
                [itemId]="submission.id"
                [area]="area"
                [title]="plugin.name"
                [courseId]="assign.course"
            />
        }
    `,
    styleUrl: '../plugins.scss',
})
export class AddonModAssignSubmissionCommentsComponent extends AddonModAssignSubmissionPluginBaseComponent {
    /**
     * Together with the area and the submission's id this names the thread. The handler's
     * prefetch() passes the same values, so both must change together.
     */
    protected readonly component = ASSIGNMENT_COMMENTS_COMPONENT;
    protected readonly area = ASSIGN_COMMENTS_AREA;
    /**
     * Read once, when the component is created.
     */
    protected readonly isDisabled = CoreComments.areCommentsDisabledInSite();

    override invalidate(): Promise<void> {
        // Goes by the course module, not by this one submission.
        return CoreComments.invalidateCommentsByInstance('module', this.assign.cmid);
    }
}

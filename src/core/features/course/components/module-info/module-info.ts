import { booleanAttribute, Component, Input, type OnChanges, type SimpleChanges } from '@angular/core';
import type { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { CoreModIconComponent } from '@core/features/course/components/mod-icon/mod-icon';
import { CoreCollapsibleItemDirective } from '@core/directives/collapsible-item';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreRemindersDateComponent } from '@core/features/reminders/components/date/date';
import { CoreSites } from '@core/services/sites';
import { CoreCourse } from '../../services/course';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import type { CourseModuleRecord } from '../../services/types';
import { CoreCourseModuleCompletionComponent } from '../module-completion/module-completion';

/**
 * Stands on top of an activity's screen: what it is, its dates, how far the user is, and its description. What is inside is
 * shown below the description.
 *
 *     <core-course-module-info [module]="module" [description]="description" [component]="component" [courseId]="courseId" />
 */
@Component({
    selector: 'core-course-module-info',
    imports: [
        BASIC_PARTS,
        CoreCollapsibleItemDirective,
        CoreCourseModuleCompletionComponent,
        CoreFormatTextDirective,
        CoreModIconComponent,
        CoreRemindersDateComponent,
        CoreUnsentWorkComponent,
        LIST_PARTS,
    ],
    templateUrl: './module-info.html',
    styleUrl: './module-info.scss',
})
export class CoreCourseModuleInfoComponent implements OnChanges {
    @Input({ required: true }) module!: CourseModuleRecord;
    @Input({ required: true }) courseId!: number;

    /** False shows none. */
    @Input() description?: string | false;
    @Input() component?: string;
    @Input() componentId?: string | number;

    /** Shows the whole description. */
    @Input({ transform: booleanAttribute }) expandDescription = false;
    @Input({ transform: booleanAttribute }) showAvailabilityInfo = false;

    /** The user has done something here that has not reached the site. */
    @Input({ transform: booleanAttribute }) hasDataToSync = false;

    /** What the user does here: it is said when the site has refused some of it. */
    @Input() work?: { service: Pick<CoreOutboxSyncProvider, 'component'>; syncId: string | number };

    /** Older sites don't tell with an activity how far the user is, and what the course has told may be old. */
    protected readonly showCompletion = !!CoreSites.getCurrentSite()?.isVersionGreaterEqualThan('3.11');
    protected typeName = '';
    protected icon = '';

    async ngOnChanges(changes: SimpleChanges): Promise<void> {
        const { module } = this;
        if (!changes['module']) {
            return;
        }

        this.typeName = CoreCourse.translateModuleName(module.modname, module.modplural);
        const icon = await CoreCourseModuleDelegate.getModuleIconSrc(module.modname, module.modicon, module);
        if (module === this.module) {
            this.icon = icon;
        }
    }
}

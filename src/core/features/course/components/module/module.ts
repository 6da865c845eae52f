/*
 * Shows one activity as a row and keeps it up to date while its record may be replaced at any
 * time. A new record goes from ngOnChanges to showModule, which gets handler data if there is none
 * and then starts the checks for completion, indentation and download status side by side. The
 * last of these leaves a listener behind that feeds updateModuleStatus, and release ends it. Since
 * a wait can outlast the record it began with, showModule and followStatus compare their record
 * with the current one before they go on.
 */
import {
    booleanAttribute,
    Component,
    EventEmitter,
    Input,
    type OnChanges,
    type OnDestroy,
    Output,
    type SimpleChanges,
} from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreModIconComponent } from '@core/features/course/components/mod-icon/mod-icon';
import { CoreConstants } from '@core/constants';
import { CoreCollapsibleItemDirective } from '@core/directives/collapsible-item';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourse } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import { updateClosedModule } from '../../services/course-helper/closed';
import { CoreCourseModuleDelegate, type ModuleDisplayButton } from '../../services/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '../../services/module-prefetch-delegate';
import type { CourseModuleRecord, CourseSectionRecord, ModuleCompletionData } from '../../services/types';
import { CoreCourseModuleCompletionComponent } from '../module-completion/module-completion';

/** An activity in a list. */
@Component({
    selector: 'core-course-module',
    imports: [
        BASIC_PARTS,
        CoreCollapsibleItemDirective,
        CoreCourseModuleCompletionComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreModIconComponent,
    ],
    templateUrl: './module.html',
    styleUrl: './module.scss',
    host: { '[class.core-module-indented]': 'indented' },
})
export class CoreCourseModuleComponent implements OnChanges, OnDestroy {
    /**
     * Compared by identity: another object, even for the same activity, makes unfinished work for
     * the old one stop.
     */
    @Input({ required: true }) module!: CourseModuleRecord;
    @Input() section?: CourseSectionRecord;
    @Input({ transform: booleanAttribute }) showActivityDates = false;
    @Input({ transform: booleanAttribute }) showCompletionConditions = false;
    @Input({ transform: booleanAttribute }) isLastViewed = false;
    @Output() readonly completionChanged = new EventEmitter<ModuleCompletionData>();

    /**
     * Sets the class on the host element. Stays false until checkIndentation has its answer.
     */
    indented = false;
    modNameTranslated = '';
    showManualCompletion = false;
    /**
     * Empty when there is nothing to show; the text beside it is a language key.
     */
    prefetchStatusIcon = '';
    prefetchStatusText = '';

    /**
     * Holds one listener at a time. It has to be switched off before followStatus stores another,
     * or the old one could no longer be reached.
     */
    private moduleStatusObserver?: ListenerHandle;
    /**
     * Lets work that was still waiting when the row went away stop before it adds a listener that
     * nobody would remove.
     */
    private isDestroyed = false;

    protected get isAvailable(): boolean {
        return CoreCourseHelper.canUserViewModule(this.module, this.section);
    }

    protected get canOpen(): boolean {
        return this.isAvailable && !!this.module.handlerData?.action;
    }

    /**
     * Part of the course's page, not a thing to open. The files of a folder can stand there on the site; here they have a page. A
     * plug-in that comes late may turn its activity into a text.
     */
    protected get isText(): boolean {
        // Worked out at each reading, so handler data that is replaced later counts at once.
        // Without handler data the row is not a text.
        const { handlerData } = this.module;

        return !!handlerData && !handlerData.action && CoreCourse.isModuleText(this.module);
    }

    /** A list that was read again gives its rows new records. */
    async ngOnChanges(changes: SimpleChanges): Promise<void> {
        // The previous value is needed because this.module is already the new record here; at the
        // first change it is undefined, which release accepts. When both inputs change, the first
        // branch is enough, as showModule checks the completion too.
        if (changes['module']) {
            this.release(changes['module'].previousValue);
            await this.showModule(this.module);
        } else if (changes['showCompletionConditions']) {
            await this.checkShowManualCompletion();
        }
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.release(this.module);
    }

    async moduleClicked(event: Event): Promise<void> {
        // Asks whether the activity has opened since. If updateClosedModule rejects, nothing after
        // it runs and nothing opens; availability isn't tested again below. The listener goes off
        // because showModule may add a new one, but onDestroy isn't called, as the record stays
        // the same.
        if (!this.isAvailable) {
            await updateClosedModule(this.module);
            this.moduleStatusObserver?.off();
            await this.showModule(this.module);
        }

        // Without handler data or an action, a tap does nothing.
        await this.module.handlerData?.action?.(event, this.module, this.module.course);
    }

    async buttonClicked(event: Event, button?: ModuleDisplayButton): Promise<void> {
        // Stops the event so that the row around the button doesn't take it as a tap of its own. A
        // button without an action leaves the event alone.
        if (button?.action) {
            event.preventDefault();
            event.stopPropagation();
            await button.action(event, this.module, this.module.course);
        }
    }

    protected updateModuleStatus(prefetchstatus?: string): void {
        // No status leaves the icon and text as they were, while a status without an icon clears
        // them.
        if (!prefetchstatus) {
            return;
        }

        const isOutdated = prefetchstatus === CoreConstants.OUTDATED;
        const isDownloaded = prefetchstatus === CoreConstants.DOWNLOADED;

        // OUTDATED gives its icon and 'core.outdated', DOWNLOADED its icon and 'core.downloaded'.
        // Any other status, such as NOT_DOWNLOADED, makes both empty.
        this.prefetchStatusIcon = isOutdated
            ? CoreConstants.ICON_OUTDATED
            : isDownloaded
              ? CoreConstants.ICON_DOWNLOADED
              : '';
        this.prefetchStatusText = isOutdated ? 'core.outdated' : isDownloaded ? 'core.downloaded' : '';
        // The handler hears these other statuses too, for example to hide a button that needs the
        // files.
        this.module.handlerData?.updateStatus?.(prefetchstatus);
    }

    protected async checkShowManualCompletion(): Promise<void> {
        // The delegate is asked only when the input is off.
        this.showManualCompletion =
            this.showCompletionConditions || (await CoreCourseModuleDelegate.manualCompletionAlwaysShown(this.module));
    }

    private async showModule(module: CourseModuleRecord): Promise<void> {
        this.modNameTranslated = CoreCourse.translateModuleName(module.modname, module.modplural);
        // Waits only if the record has no handler data yet. The result is stored on the record
        // passed in, which may no longer be the current one by then.
        module.handlerData ??= await CoreCourseModuleDelegate.getModuleDataFor(
            module.modname,
            module,
            module.course,
            this.section?.id,
            true,
        );
        // For a replaced record, the later call of showModule does the rest.
        if (this.isDestroyed || module !== this.module) {
            return;
        }

        // None of the three waits for another, so a slow answer about downloads doesn't hold up
        // the tick or the indentation.
        void this.checkShowManualCompletion();
        void this.checkIndentation();
        void ignoreErrors(this.followStatus(module));
    }

    private async checkIndentation(): Promise<void> {
        const site = CoreSites.getCurrentSite();

        // The site is asked only for a record with an indent: with 0 the result is false at once.
        this.indented =
            !!this.module.indent &&
            !!site &&
            !!(await ignoreErrors(CoreCourse.isCourseIndentationEnabled(site, this.module.course)));
    }

    private async followStatus(module: CourseModuleRecord): Promise<void> {
        if (!CoreCourseModuleDelegate.hasHandler(module.modname, true)) {
            // The plug-in that shows the activity can also download it.
            await untilSitePluginsLoaded();
        }

        const handler = CoreCourseModulePrefetchDelegate.getPrefetchHandlerFor(module.modname);
        // Looked at after the wait, in which the row may have got another record or gone away. A
        // listener added for the old record would take the place of the current one's.
        const isGone = this.isDestroyed || module !== this.module;
        // Only an explicit false turns the status off; a handler that leaves showDownloadButton
        // out is followed.
        if (!handler || isGone || module.handlerData?.showDownloadButton === false) {
            return;
        }

        // Listens before it asks for the status, so that a change in the meantime is not missed.
        this.moduleStatusObserver = CoreEvents.on(
            CoreEvents.PACKAGE_STATUS_CHANGED,
            ({ component, componentId, status }) => {
                // The event tells of other packages too, so both the component and the id have to
                // match.
                if (component === handler.component && componentId === module.id) {
                    this.updateModuleStatus(CoreCourseModulePrefetchDelegate.determineModuleStatus(module, status));
                }
            },
            CoreSites.getCurrentSiteId(),
        );

        const status = await CoreCourseModulePrefetchDelegate.getModuleStatus(module, module.course);
        // updateModuleStatus writes to the current record, so an answer about an earlier one must
        // be dropped.
        if (module === this.module) {
            this.updateModuleStatus(status);
        }
    }

    /**
     * Lets the handler clean up what belongs to the record and stops listening. Works without a
     * record, handler data or listener, so it can be called before anything was shown.
     */
    private release(module?: CourseModuleRecord): void {
        module?.handlerData?.onDestroy?.();
        this.moduleStatusObserver?.off();
    }
}

/*
 * Finds the nearest activities before and after the current one and opens them.
 * setNextAndPreviousModules does the finding: it reads the sections, lays their modules out in one
 * list and searches from the current module in both directions. It runs at the start with a
 * preference for the cache, and with one for the network before a move and when a completion event
 * of this course may have opened something. The fields hold the last result, and a failed reading
 * of the sections leaves them as they were.
 */
import { Component, Input, type OnDestroy, type OnInit } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreNavigator, type NavigationOptions } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { CoreCourse } from '../../services/course';
import { CoreCourseHelper } from '../../services/course-helper';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';
import type { CourseModuleRecord, CourseSectionRecord } from '../../services/types';

/**
 * A module together with its section, because the preview page is given both.
 */
interface Place {
    module: CourseModuleRecord;
    section: CourseSectionRecord;
}

/** Leads from an activity to the one before and the one after it in the course. */
@Component({
    selector: 'core-course-module-navigation',
    imports: [BASIC_PARTS],
    template: `
        @if (previousModule) {
            <ion-button fill="clear" [core-action]="() => goToActivity(false)">
                <ion-icon slot="start" name="fas-arrow-left" class="icon-flip-rtl" aria-hidden="true" />
                {{ 'core.previous' | translate }}
                <span class="sr-only">: {{ previousName }}</span>
            </ion-button>
        }
        @if (nextModule) {
            <ion-button fill="clear" class="core-navigation-next" [core-action]="() => goToActivity()">
                {{ 'core.next' | translate }}
                <span class="sr-only">: {{ nextName }}</span>
                <ion-icon slot="end" name="fas-arrow-right" class="icon-flip-rtl" aria-hidden="true" />
            </ion-button>
        }
    `,
    styleUrl: './module-navigation.scss',
    host: { '[class.empty]': 'loaded && !nextModule && !previousModule' },
})
export class CoreCourseModuleNavigationComponent implements OnInit, OnDestroy {
    @Input({ required: true }) courseId!: number;
    @Input({ required: true }) currentModuleId!: number;

    nextModule?: CourseModuleRecord;
    nextModuleSection?: CourseSectionRecord;
    previousModule?: CourseModuleRecord;
    previousModuleSection?: CourseSectionRecord;
    /**
     * Set after the first reading, whether it worked or not. Until then goToActivity does nothing
     * and the host doesn't get its empty class.
     */
    loaded = false;

    protected previousName = '';
    protected nextName = '';
    private readonly completionObservers: ListenerHandle[] = [
        CoreEvents.on(
            CoreEvents.COMPLETION_MODULE_VIEWED,
            ({ courseId }) => this.lookForOpened(courseId),
            CoreSites.getCurrentSiteId(),
        ),
        CoreEvents.on(CoreEvents.MANUAL_COMPLETION_CHANGED, ({ completion }) =>
            this.lookForOpened(completion.courseId),
        ),
    ];

    async ngOnInit(): Promise<void> {
        await ignoreErrors(this.setNextAndPreviousModules(ReadingStrategy.PREFER_CACHE));
        this.loaded = true;
    }

    /**
     * The handlers listen from the component's creation on. Left in place, they would go on
     * reading the course for a screen that is gone.
     */
    ngOnDestroy(): void {
        for (const observer of this.completionObservers) {
            observer.off();
        }
    }

    async goToActivity(next = true): Promise<void> {
        if (!this.loaded) {
            return;
        }

        const modal = await CoreDomUtils.showModalLoading();
        // Looks only for the side that is asked for. If the reading fails, the module found
        // earlier is still there, and the move goes on with that.
        await ignoreErrors(this.setNextAndPreviousModules(ReadingStrategy.PREFER_NETWORK, next, !next));
        await modal.dismiss();

        const module = next ? this.nextModule : this.previousModule;
        const section = next ? this.nextModuleSection : this.previousModuleSection;
        // Also reached when the course has changed since the button was shown and its target is no
        // longer there.
        if (!module) {
            void CoreDomUtils.showErrorModal(
                next ? 'core.course.nextactivitynotfound' : 'core.course.previousactivitynotfound',
                true,
            );

            return;
        }

        const options: NavigationOptions = { replace: true, animationDirection: next ? 'forward' : 'back' };
        // The search doesn't ask whether the user may open a module, so a closed one can be the
        // target. It gets the preview page, which needs the module and section as parameters.
        if (CoreCourseHelper.canUserViewModule(module)) {
            await CoreCourseModuleDelegate.openActivityPage(module.modname, module, this.courseId, options);
        } else {
            await CoreNavigator.navigateToSitePath(`course/${this.courseId}/${module.id}/module-preview`, {
                ...options,
                params: { module, section },
            });
        }
    }

    /** Something that is done can open what comes next. */
    private lookForOpened(courseId?: number): void {
        if (courseId === this.courseId) {
            // A side that is already known isn't looked for again, and with both known the call
            // returns before it reads anything.
            void ignoreErrors(
                this.setNextAndPreviousModules(ReadingStrategy.PREFER_NETWORK, !this.nextModule, !this.previousModule),
            );
        }
    }

    protected async setNextAndPreviousModules(
        strategy: ReadingStrategy,
        checkNext = true,
        checkPrevious = true,
    ): Promise<void> {
        if (!checkNext && !checkPrevious) {
            return;
        }

        const preSets = CoreSites.getReadingStrategyPreSets(strategy);
        const sections = await CoreCourse.getSections(this.courseId, false, true, preSets);
        // One flat list in the order of the course lets the search cross from one section into the
        // next. Modules of sections that are not available drop out here, and the current one may
        // be among them.
        const places: Place[] = sections
            .filter(section => isSectionAvailable(section))
            .flatMap(section => section.modules.map(module => ({ module, section })));
        const current = places.findIndex(({ module }) => module.id === this.currentModuleId);

        // Without a place of its own, the current module has no before or after, and the fields
        // stay as they are.
        if (current < 0) {
            return;
        }

        if (checkNext) {
            // With the places 1, 2 and 5 and the current module 1, the slice holds 2 and 5; if 2
            // has no view, 5 is next. When none is left, undefined takes the button away.
            const next = places.slice(current + 1).find(isPlaceAvailable);

            this.nextModule = next?.module;
            this.nextModuleSection = next?.section;
        }
        if (checkPrevious) {
            // findLast starts at the end of the slice, so it gives the nearest module before the
            // current one and not the first of the course.
            const previous = places.slice(0, current).findLast(isPlaceAvailable);

            this.previousModule = previous?.module;
            this.previousModuleSection = previous?.section;
        }

        // Both names are worked out even if only one side was searched. They come after the
        // modules, so a button can be there before its name is.
        this.nextName = await getPlainName(this.nextModule?.name);
        this.previousName = await getPlainName(this.previousModule?.name);
    }
}

function isSectionAvailable(section: CourseSectionRecord): boolean {
    return CoreCourseHelper.canUserViewSection(section) && !CoreCourseHelper.isSectionStealth(section);
}

/**
 * Asked of the neighbours only. The current module may itself be hidden or without a view and
 * still have a way on.
 */
function isPlaceAvailable({ module }: Place): boolean {
    return !CoreCourseHelper.isModuleStealth(module) && CoreCourse.moduleHasView(module);
}

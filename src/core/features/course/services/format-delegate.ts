import { inject, Injectable, type Type } from '@angular/core';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { makeSingleton } from '@core/singletons/singletons';
import { CoreCourseFormatDefaultHandler } from './handlers/default-format';
import type { CourseAnyRecord, CourseSectionRecord } from './types';

/** The section to open first. */
export interface CurrentSectionChoice {
    section: CourseSectionRecord;

    /** Whether it opens even where all sections could be shown, or another one was read last. */
    forceSelected: boolean;
}

/** How courses of a format are laid out. What a format leaves out is answered by `CoreCourseFormatDefaultHandler`. */
export interface FormatTypeHandler extends DelegateHandler {
    /** The site's name of the format, such as "topics". */
    format: string;

    /** Whether the course offers the list of its sections to jump to. */
    displayCourseIndex?(course: CourseAnyRecord): boolean;

    /** Older name of `displayCourseIndex`. */
    displaySectionSelector?(course: CourseAnyRecord): boolean;
    displayBlocks?(course: CourseAnyRecord): boolean;

    /** Whether all sections can be shown one below the other. */
    canViewAllSections?(course: CourseAnyRecord): boolean;

    /** Whether the course's page brings the gesture to refresh it. */
    displayRefresher?(course: CourseAnyRecord, sections: CourseSectionRecord[]): boolean;

    /** Asked before the sections are read, too. */
    getCourseTitle?(course: CourseAnyRecord, sections?: CourseSectionRecord[]): string;

    /** What the section of `getCurrentSection` is marked with. */
    getSectionHightlightedName?(course: CourseAnyRecord): string | undefined;
    getCurrentSection?(
        course: CourseAnyRecord,
        sections: CourseSectionRecord[],
    ): Promise<CourseSectionRecord | CurrentSectionChoice | undefined>;

    /** Draws the whole course. */
    getCourseFormatComponent?(course: CourseAnyRecord): Promise<Type<object> | undefined>;

    /** Draws one section. */
    getSingleSectionComponent?(course: CourseAnyRecord): Promise<Type<object> | undefined>;

    /** Draws all sections at once. */
    getAllSectionsComponent?(course: CourseAnyRecord): Promise<Type<object> | undefined>;

    /** Whether the course is read anew when an activity's completion changes. */
    shouldRefreshWhenCompletionChanges?(course: CourseAnyRecord): Promise<boolean>;

    /** Expires what the format itself has read of the course. */
    invalidateData?(course: CourseAnyRecord, sections: CourseSectionRecord[]): Promise<void>;
}

type Question = Exclude<keyof FormatTypeHandler, keyof DelegateHandler | 'format'>;

/** After this time a course opens in the usual way. Milliseconds. */
const SLOW_PLUGINS = 5000;

/** Knows how courses are laid out, by their format. */
@Injectable({ providedIn: 'root' })
export class CoreCourseFormatDelegateService extends CoreDelegate<FormatTypeHandler> {
    protected override readonly featurePrefix = 'CoreCourseFormatDelegate_';
    protected override readonly handlerNameProperty = 'format';
    protected override readonly defaultHandler = inject(CoreCourseFormatDefaultHandler);

    constructor() {
        super('CoreCourseFormatDelegate');
    }

    /** Waits for the plug-in that may bring the format. Call this first: the format's options are read at once. */
    async untilKnown({ format = '' }: CourseAnyRecord): Promise<void> {
        await this.handlersInitPromise;
        if (!this.hasHandler(format, true)) {
            await untilSitePluginsLoaded(SLOW_PLUGINS);
        }
    }

    displayCourseIndex(course: CourseAnyRecord): boolean {
        // The default format has an answer to the newer question, but not to the older one.
        const handler = this.getHandler(course.format ?? '', true);
        if (handler?.displaySectionSelector && !handler.displayCourseIndex) {
            return !!handler.displaySectionSelector(course);
        }

        return !!this.ask('displayCourseIndex', course);
    }

    displayBlocks(course: CourseAnyRecord): boolean {
        return !!this.ask('displayBlocks', course);
    }

    canViewAllSections(course: CourseAnyRecord): boolean {
        return !!this.ask('canViewAllSections', course);
    }

    displayRefresher(course: CourseAnyRecord, sections: CourseSectionRecord[]): boolean {
        return !!this.ask('displayRefresher', course, sections);
    }

    getCourseTitle(course: CourseAnyRecord, sections?: CourseSectionRecord[]): string {
        return this.ask<string>('getCourseTitle', course, sections) ?? '';
    }

    getSectionHightlightedName(course: CourseAnyRecord): string | undefined {
        return this.ask('getSectionHightlightedName', course);
    }

    /** The section to open first; the first one when the format doesn't know. */
    async getCurrentSection(course: CourseAnyRecord, sections: CourseSectionRecord[]): Promise<CurrentSectionChoice> {
        try {
            const answer = await this.ask<ReturnType<NonNullable<FormatTypeHandler['getCurrentSection']>>>(
                'getCurrentSection',
                course,
                sections,
            );
            if (answer) {
                return 'forceSelected' in answer ? answer : { section: answer, forceSelected: false };
            }
        } catch (error) {
            this.logger.error('Error getting current section', error);
        }

        return { section: sections[0], forceSelected: false };
    }

    getCourseFormatComponent(course: CourseAnyRecord): Promise<Type<object> | undefined> {
        return this.getComponent('getCourseFormatComponent', course, 'Error getting course format component');
    }

    getSingleSectionComponent(course: CourseAnyRecord): Promise<Type<object> | undefined> {
        return this.getComponent('getSingleSectionComponent', course, 'Error getting single section component');
    }

    getAllSectionsComponent(course: CourseAnyRecord): Promise<Type<object> | undefined> {
        return this.getComponent('getAllSectionsComponent', course, 'Error getting all sections component');
    }

    async shouldRefreshWhenCompletionChanges(course: CourseAnyRecord): Promise<boolean> {
        return !!(await this.ask('shouldRefreshWhenCompletionChanges', course));
    }

    async invalidateData(course: CourseAnyRecord, sections: CourseSectionRecord[]): Promise<void> {
        await this.ask('invalidateData', course, sections);
    }

    private ask<Answer>(question: Question, course: CourseAnyRecord, ...params: unknown[]): Answer | undefined {
        return this.executeFunctionOnEnabled<Answer>(course.format ?? '', question, [course, ...params]);
    }

    private async getComponent(
        question: Question,
        course: CourseAnyRecord,
        message: string,
    ): Promise<Type<object> | undefined> {
        try {
            await this.untilKnown(course);

            return await this.ask<Promise<Type<object>>>(question, course);
        } catch (error) {
            this.logger.error(message, error);

            return undefined;
        }
    }
}

export const CoreCourseFormatDelegate = makeSingleton(CoreCourseFormatDelegateService);

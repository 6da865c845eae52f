import { Injectable } from '@angular/core';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import type { EnrolledCourseRecord } from './types';

const COLORS = 10;

/** Prepares courses for screens. */
@Injectable({ providedIn: 'root' })
export class CoreCoursesHelperProvider {
    /** By site. */
    private readonly siteColors: Record<string, (string | undefined)[]> = {};

    /** The site's own colours for courses without a picture. */
    async loadCourseSiteColors(): Promise<(string | undefined)[]> {
        const site = CoreSites.getRequiredCurrentSite();
        const siteId = site.getId();
        if (this.siteColors[siteId]) {
            return this.siteColors[siteId];
        }

        if (!site.isVersionGreaterEqualThan('3.8')) {
            return (this.siteColors[siteId] = []);
        }

        try {
            const config = await site.getConfig();

            return (this.siteColors[siteId] = Array.from(
                { length: COLORS },
                (_, index) => config[`core_admin_coursecolor${index + 1}`] || undefined,
            ));
        } catch {
            return [];
        }
    }

    /** Gives the course its picture, or its colour. */
    async loadCourseColorAndImage(course: EnrolledCourseRecord): Promise<void> {
        // Older sites send pictures as data in some answers only.
        if (course.courseimage?.startsWith('data')) {
            course.courseimage = undefined;
        }

        course.courseimage ??= course.overviewfiles?.[0]?.fileurl;
        if (course.courseimage !== undefined) {
            course.courseImage = course.courseimage;

            return;
        }

        const colors = await this.loadCourseSiteColors();
        course.colorNumber = course.id % COLORS;
        course.color = colors[course.colorNumber];
    }
}

export const CoreCoursesHelper = makeSingleton(CoreCoursesHelperProvider);

/*
 * Turns HTML that lists courses into records, and supplies the component that draws them.
 */
import { Injectable, type Type } from '@angular/core';
import type { TagAreaHandler } from '@core/features/tag/services/tag-area-delegate';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUrlUtils } from '@core/services/utils/url';
import { makeSingleton } from '@core/singletons/singletons';
import type { TaggedCourse } from '../../components/tag-area/tag-area';

/** Lists courses by their tags. */
@Injectable({ providedIn: 'root' })
export class CoreCourseTagAreaHandlerService implements TagAreaHandler {
    readonly name = 'CoreCourseTagAreaHandler';
    readonly type = 'core/course';

    async isEnabled(): Promise<boolean> {
        return true;
    }

    parseContent(content: string): TaggedCourse[] {
        const element = CoreDomUtils.convertToElement(content);

        // Returning an empty array from `flatMap` drops the box, so one unusable box doesn't spoil
        // the rest of the list.
        return [...element.querySelectorAll('div.coursebox')].flatMap(box => {
            const courseId = Number(box.getAttribute('data-courseid'));
            const link = box.querySelector('.coursename > a');
            // The category is optional. A link with `categoryid=3` gives 3; without a usable
            // number, `|| undefined` keeps NaN and 0 out of the record.
            const category = box.querySelector('.coursecat > a');

            // A missing `data-courseid` becomes 0 and a malformed one NaN, and both fail this
            // test.
            return courseId && link
                ? {
                      courseId,
                      courseName: link.textContent?.trim() ?? '',
                      categoryId:
                          Number(CoreUrlUtils.extractUrlParams(category?.getAttribute('href') ?? '')['categoryid']) ||
                          undefined,
                      categoryName: category?.textContent?.trim(),
                  }
                : [];
        });
    }

    /**
     * Only the type is imported at the top, so the component's code is loaded when it is first
     * asked for.
     */
    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../components/tag-area/tag-area')).CoreCourseTagAreaComponent;
    }
}

export const CoreCourseTagAreaHandler = makeSingleton(CoreCourseTagAreaHandlerService);

import { CoreError } from '@core/classes/errors/error';
import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreSites } from '@core/services/sites';
import { Translate } from '@core/singletons/translate';
import type { ActivityWsOptions } from './types';

/** What every activity's own record has. */
export interface ActivityInstance {
    id: number;

    /** Course module id. */
    coursemodule: number;
    course: number;
    name: string;

    /** Markup. */
    intro: string;
}

export interface ActivityInstancesRequest {
    courseId: number;

    /** The site's function, such as "mod_page_get_pages_by_courses". */
    functionName: string;

    /** Name of the list in its answer. */
    listName: string;
    cacheKey: string;

    /** Under which the type's answers are kept. */
    component: string;
}

/** Finds an activity in what the site tells of all activities of its type in a course. Rejects when it isn't there. */
export async function getActivityInstance<Instance extends ActivityInstance>(
    request: ActivityInstancesRequest,
    key: string & keyof Instance,
    value: unknown,
    options: ActivityWsOptions = {},
): Promise<Instance> {
    const site = await CoreSites.getSite(options.siteId);
    const preSets: WSPreSets = {
        cacheKey: request.cacheKey,
        updateFrequency: CoreSite.FREQUENCY_RARELY,
        component: request.component,
        componentId: options.cmId,
        ...CoreSites.getReadingStrategyPreSets(options.readingStrategy),
    };
    const answer = await site.read<Record<string, Instance[]>>(
        request.functionName,
        { courseids: [request.courseId] },
        preSets,
    );
    const instance = answer[request.listName].find(candidate => String(candidate[key]) === String(value));

    if (!instance) {
        throw new CoreError(Translate.instant('core.course.modulenotfound'));
    }

    return instance;
}

import { filter, merge, type Observable } from 'rxjs';
import { CoreError } from '@core/classes/errors/error';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreLang } from '@core/services/lang';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { convertToElement } from '@core/services/utils/text/html';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import type { RefreshContext } from '@core/utils/refresh-context';
import { isPassingTrouble } from '@core/utils/site-refusals';
import { waitWhileThere } from '@core/utils/wait-briefly';
import { CoreCourse } from '../course';
import { CoreCourseModuleDelegate } from '../module-delegate';
import type { CourseModuleRecord, CourseSectionRecord } from '../types';
import { canUserViewModule, canUserViewSection } from './visibility';

// Teachers can keep an activity or a section closed, for example until a date or until something else is done.

type Closable = Pick<CourseModuleRecord, 'name' | 'availabilityinfo' | 'uservisible'>;

/** Minutes between two looks at a course in which something is closed. */
const CHECK_INTERVAL = 5;

/**
 * For the loader of a page that lists activities: emits when the user returns to the app, and every few minutes while something
 * on the page is closed.
 */
export function whenCourseMayHaveOpened(getSections: () => CourseSectionRecord[]): Observable<void> {
    const hasClosed = (): boolean =>
        getSections().some(
            section => !canUserViewSection(section) || section.modules.some(module => !canUserViewModule(module)),
        );

    return merge(
        CorePlatform.resume,
        CorePlatform.minutes.pipe(filter((_, minute) => (minute + 1) % CHECK_INTERVAL === 0 && hasClosed())),
    );
}

/** Asks the site for an activity that was closed. Rejects with what the course says about it if it still is. */
export async function readOpenedModule(module: CourseModuleRecord, siteId?: string): Promise<CourseModuleRecord> {
    const read = async (): Promise<CourseModuleRecord> => {
        try {
            return await CoreCourse.getModule(module.id, module.course, module.section, false, true, siteId);
        } catch (error) {
            throw await explainMissingModule(error, module, siteId);
        }
    };

    return readOpened(module, read, siteId);
}

/**
 * The user has tapped a closed activity. If it is open by now, its record is changed, so that the activity opens and the list
 * follows. Rejects like `readOpenedModule`.
 */
export async function updateClosedModule(module: CourseModuleRecord): Promise<void> {
    const opened = await CoreDomUtils.whileLoading(() => readOpenedModule(module));
    const handlerData = await CoreCourseModuleDelegate.getModuleDataFor(
        opened.modname,
        opened,
        opened.course,
        opened.section,
        true,
    );

    module.handlerData?.onDestroy?.();
    Object.assign(module, { availabilityinfo: undefined, uservisible: true }, opened, { handlerData });
    // What else is open by now shows when the user returns.
    await CoreCourse.invalidateSections(module.course);
}

/** The user has tapped a closed section. If it is open by now, its page loads again. Rejects like `readOpenedModule`. */
export async function updateClosedSection(
    section: CourseSectionRecord,
    courseId: number,
    page?: RefreshContext | null,
): Promise<void> {
    const preSets = CoreSites.getReadingStrategyPreSets(ReadingStrategy.ONLY_NETWORK);
    const read = async (): Promise<CourseSectionRecord> => {
        const sections = await CoreCourse.getSections(courseId, true, true, preSets);

        return sections.find(({ id }) => id === section.id) ?? section;
    };

    await CoreDomUtils.whileLoading(() => readOpened(section, read));
    await page?.refreshContext();
}

/**
 * For an activity that the site doesn't find: it also leaves closed ones out. Resolves with an error that has the words of the
 * course, or with the given one.
 */
export async function explainMissingModule(
    error: unknown,
    { id, course, section }: Pick<CourseModuleRecord, 'id' | 'course' | 'section'>,
    siteId?: string,
): Promise<unknown> {
    if (isPassingTrouble(error)) {
        return error;
    }

    const preSets = CoreSites.getReadingStrategyPreSets(ReadingStrategy.ONLY_NETWORK);
    const sections = await ignoreErrors(CoreCourse.getSections(course, false, true, preSets, siteId), []);
    const found =
        CoreCourse.getSectionsModules(sections).find(module => module.id === id) ??
        sections.find(candidate => candidate.id === section);

    return found?.uservisible === false ? createClosedError(found) : error;
}

async function readOpened<Item extends Closable>(
    known: Item,
    read: () => Promise<Item>,
    siteId?: string,
): Promise<Item> {
    let newest = known;
    let trouble: unknown;

    try {
        newest = await waitWhileThere(read(), await CoreSites.getSite(siteId));
    } catch (error) {
        if (!isPassingTrouble(error)) {
            throw error;
        }
        trouble = error;
    }
    if (newest.uservisible !== false) {
        return newest;
    }

    throw await createClosedError(newest, trouble);
}

/** What the course says about an activity or a section that isn't open to the user. */
async function createClosedError({ name, availabilityinfo }: Closable, trouble?: unknown): Promise<Error> {
    const reason = convertToElement(await CoreLang.filterMultilang(availabilityinfo ?? ''));
    // Alerts open links in the browser. The course has the same ones, and opens them in the app.
    reason.querySelectorAll('a').forEach(link => link.replaceWith(...link.childNodes));

    const text = reason.innerHTML || Translate.instant('core.notavailable');
    const addition = trouble ? `<p>${CoreTextUtils.getErrorMessageFromError(trouble)}</p>` : '';
    const error = new CoreError(text + addition);
    CoreTextUtils.addTitleToError(error, await getPlainName(name));

    return error;
}

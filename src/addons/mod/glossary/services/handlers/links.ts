/*
 * Turns links to glossary entries and to the glossary's edit form into page paths of the app. Both
 * handlers share one class and differ in their name, their URL pattern and the function that finds
 * the page. When a link is opened, that function looks up the course and the module, and the class
 * puts the glossary's page name in front and navigates on the chosen site.
 */
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { AddonModGlossaryModuleHandlerService } from './module';

type LinkParams = Record<string, string>;

/** Opens a page of a glossary that a link of the site leads to. */
class GlossaryLinkHandler extends CoreContentLinksHandlerBase {
    override featureName = 'CoreCourseModuleDelegate_AddonModGlossary';

    /** Some of these links name the glossary as well, whose own page would open otherwise. */
    override priority = 10;

    /** @param findPage Tells the course, the module and the page inside of the activity. */
    constructor(
        override name: string,
        override pattern: RegExp,
        private readonly findPage: (params: LinkParams, siteId?: string) => Promise<(number | string)[]>,
    ) {
        super();
    }

    /**
     * Nothing is looked up here; the requests wait until the action runs, with the site it is
     * given.
     */
    override getActions(_siteIds: string[], _url: string, params: LinkParams): ContentLinkAction[] {
        return [{ action: siteId => this.open(params, siteId) }];
    }

    /**
     * The lookup and the navigation both run inside tryWhileLoading, so a failure of either falls
     * under the same error message key.
     */
    private async open(params: LinkParams, siteId?: string): Promise<void> {
        await CoreDomUtils.tryWhileLoading(async () => {
            const path = [AddonModGlossaryModuleHandlerService.PAGE_NAME, ...(await this.findPage(params, siteId))];

            await CoreNavigator.navigateToSitePath(path.join('/'), { siteId });
        }, 'addon.mod_glossary.errorloadingentry');
    }
}

/** An entry knows its glossary only. */
export const AddonModGlossaryEntryLinkHandler = new GlossaryLinkHandler(
    'AddonModGlossaryEntryLinkHandler',
    /\/mod\/glossary\/(showentry\.php.*[&?]eid=\d+|view\.php.*[&?]mode=entry.*[&?]hook=\d+)/,
    async ({ eid, hook }, siteId) => {
        const { AddonModGlossary } = await import('../glossary');
        // A showentry.php link carries the entry in eid, a view.php link in hook, so eid=7 and
        // hook=7 both give 7.
        const entryId = Number(eid ?? hook);
        const { entry } = await AddonModGlossary.getEntry(entryId, { siteId });
        const { course, id } = await CoreCourse.getModuleBasicInfoByInstance(entry.glossaryid, 'glossary', {
            readingStrategy: ReadingStrategy.PREFER_CACHE,
            siteId,
        });

        return [course, id, 'entry', entryId];
    },
);

/**
 * The course is missing from these links, so it is read from the module that cmid names. With
 * course 2 and cmid=5, the path ends in 2/5/new; an added id=7 makes it 2/5/entry/7/edit.
 */
export const AddonModGlossaryEditLinkHandler = new GlossaryLinkHandler(
    'AddonModGlossaryEditLinkHandler',
    /\/mod\/glossary\/edit\.php.*[&?]cmid=\d+/,
    async ({ cmid, id }, siteId) => {
        const readingStrategy = ReadingStrategy.PREFER_CACHE;
        const { course } = await CoreCourse.getModuleBasicInfo(Number(cmid), { readingStrategy, siteId });

        return [course, Number(cmid), ...(id ? ['entry', Number(id), 'edit'] : ['new'])];
    },
);

import { ReadingStrategy } from '@core/classes/site/types';
import { CoreContentLinksHandlerBase } from '@core/features/contentlinks/classes/base-handler';
import type { ContentLinkAction } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import type { WikiFormParams } from '../../classes/open-page';
import type { SubwikiKey, WikiRecord } from '../types';
import { AddonModWikiModuleHandlerService } from './module';

type LinkParams = Record<string, string>;

/** Titles and names of sections have "+" in place of spaces. A plus of their own is encoded. */
export const getLinkParams = (url: string): LinkParams =>
    Object.fromEntries(new URLSearchParams(/\?([^#]*)/.exec(url)?.[1]));

/** The map that the site shows as a list of pages, as the app does. */
const PAGE_LIST_OPTION = '5';

/** Opens a page of a wiki, or its form, that a link of the site leads to. */
class WikiLinkHandler extends CoreContentLinksHandlerBase {
    override featureName = 'CoreCourseModuleDelegate_AddonModWiki';

    constructor(
        override name: string,
        override pattern: RegExp,
        private readonly openLink: (params: LinkParams, url: string, siteId?: string) => Promise<unknown>,
    ) {
        super();
    }

    override getActions(_siteIds: string[], url: string): ContentLinkAction[] {
        const open = (siteId?: string): Promise<unknown> => this.openLink(getLinkParams(url), url, siteId);

        return [
            { action: siteId => CoreDomUtils.tryWhileLoading(() => open(siteId), 'addon.mod_wiki.errorloadingpage') },
        ];
    }
}

class WikiPageOrMapLinkHandler extends WikiLinkHandler {
    override async isEnabled(_siteId: string, url: string, { id, option }: LinkParams): Promise<boolean> {
        return isMap(url) ? !option || option === PAGE_LIST_OPTION : !id;
    }
}

export const AddonModWikiPageOrMapLinkHandler = new WikiPageOrMapLinkHandler(
    'AddonModWikiPageOrMapLinkHandler',
    /\/mod\/wiki\/(view|map)\.php.*([&?]pageid=\d+)/,
    async ({ pageid }, url, siteId) => {
        const { AddonModWiki } = await import('../wiki');
        const { openWikiPage } = await import('../../classes/open-page');
        const page = await AddonModWiki.getPageContents(parseInt(pageid, 10), { siteId });
        const { course: courseId, id: cmId } = await findModule(page.wikiid, siteId);

        await openWikiPage(
            { courseId, cmId },
            {
                pageId: page.id,
                pageTitle: page.title,
                subwikiId: page.subwikiid,
                action: isMap(url) ? 'map' : 'page',
            },
            { siteId },
        );
    },
);

export const AddonModWikiEditLinkHandler = new WikiLinkHandler(
    'AddonModWikiEditLinkHandler',
    /\/mod\/wiki\/edit\.php.*([&?]pageid=\d+)/,
    async ({ pageid, section }, _url, siteId) => {
        const { AddonModWiki } = await import('../wiki');
        const { wikiid } = await AddonModWiki.getPageContents(parseInt(pageid, 10), { siteId });

        await openForm(wikiid, { pageId: Number(pageid), section }, siteId);
    },
);

/** The site links so to pages that nobody had written yet when the text was made. Somebody may have done it since. */
export const AddonModWikiCreateLinkHandler = new WikiLinkHandler(
    'AddonModWikiCreateLinkHandler',
    /\/mod\/wiki\/create\.php.*([&?](swid|wid)=\d+)/,
    async ({ swid, wid, group, uid, title = '' }, _url, siteId) => {
        const { AddonModWiki } = await import('../wiki');
        const { AddonModWikiOffline } = await import('../wiki-offline');
        const { openWikiPage } = await import('../../classes/open-page');
        const subwiki = Number(wid)
            ? {
                  wikiId: Number(wid),
                  subwikiId: Number(swid) || undefined,
                  groupId: Number(group) || undefined,
                  userId: Number(uid) || undefined,
              }
            : await findSubwiki(Number(swid), siteId);
        const onSite = await AddonModWiki.findPage(subwiki, title, siteId, ReadingStrategy.PREFER_NETWORK);

        if (onSite || (await AddonModWikiOffline.getNewPage(title, subwiki, siteId))) {
            const { course: courseId, id: cmId } = await findModule(subwiki.wikiId ?? 0, siteId);
            await openWikiPage({ courseId, cmId }, { ...subwiki, pageId: onSite?.id, pageTitle: title }, { siteId });
        } else {
            await openForm(subwiki.wikiId ?? 0, { ...subwiki, pageTitle: title }, siteId);
        }
    },
);

const isMap = (url: string): boolean => url.includes('mod/wiki/map.php');

async function findModule(wikiId: number, siteId?: string): Promise<{ course: number; id: number }> {
    // Most links stand on a page of the same wiki: those work without a connection, too.
    const shown = await findShownWiki(siteId);
    if (shown?.id === wikiId) {
        return { course: shown.course, id: shown.coursemodule };
    }

    const readingStrategy = ReadingStrategy.PREFER_CACHE;

    return CoreCourse.getModuleBasicInfoByInstance(wikiId, 'wiki', { readingStrategy, siteId });
}

async function findShownWiki(siteId?: string): Promise<WikiRecord | undefined> {
    const cmId = CoreNavigator.getRouteNumberParam('cmId');
    const courseId = CoreNavigator.getRouteNumberParam('courseId');
    const isOther = cmId && !CoreNavigator.getCurrentPath().includes(AddonModWikiModuleHandlerService.PAGE_NAME);
    if (!courseId || isOther) {
        return undefined;
    }

    const { AddonModWiki } = await import('../wiki');

    return ignoreErrors(
        cmId
            ? AddonModWiki.getWiki(courseId, cmId, { siteId })
            : // A course can be nothing but a wiki.
              AddonModWiki.getActivityByField(courseId, 'course', courseId, { siteId }),
    );
}

async function openForm(wikiId: number, params: WikiFormParams, siteId?: string): Promise<void> {
    const [{ openWikiForm }, { course: courseId, id: cmId }] = await Promise.all([
        import('../../classes/open-page'),
        findModule(wikiId, siteId),
    ]);

    await openWikiForm({ courseId, cmId }, { wikiId, ...params }, siteId);
}

/** Such a link stands on a page of the wiki that it means, and the site doesn't tell to which wiki a part belongs. */
async function findSubwiki(subwikiId: number, siteId?: string): Promise<SubwikiKey> {
    const { AddonModWiki } = await import('../wiki');
    const { toSubwikiKey } = await import('../wiki-offline');
    const wiki = await findShownWiki(siteId);
    const subwikis = wiki && (await AddonModWiki.getSubwikis(wiki.id, { siteId }));
    const subwiki = subwikis?.find(({ id }) => id === subwikiId);

    if (!subwiki) {
        throw new Error();
    }

    return toSubwikiKey(subwiki);
}

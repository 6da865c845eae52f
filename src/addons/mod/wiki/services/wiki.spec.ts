/*
 * Plays what people do with wiki pages, with and without a connection, against a pretended site
 * whose functions are plain handlers. Pages go through AddonModWiki, wait in AddonModWikiOffline
 * and are sent by AddonModWikiSync; the tests compare what still waits on the device with what the
 * site has taken. The site's pages live in one shared list of titles that is set anew before each
 * test. The last tests turn to links: where a link to create a page leads, and how its title is
 * read.
 */
import { ReadingStrategy } from '@core/classes/site/types';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSync } from '@core/services/sync';
import { useAccounts } from '../../../../testing/unit/account';
import { offline } from '../../../../testing/unit/offline';
import { WIKI_COMPONENT } from '../component';
import { OFFLINE_SITE_SCHEMA } from './database/wiki';
import { AddonModWikiCreateLinkHandler, getLinkParams } from './handlers/links';
import { AddonModWiki } from './wiki';
import { AddonModWikiOffline } from './wiki-offline';
import { AddonModWikiSync } from './wiki-sync';

const WIKI = 5;

describe('Wikis', () => {
    const { network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA], multi: true },
    ]);
    // The pages that the site has. A page's id is its place in the list counted from 1, so Birds
    // is page 1 and the next one taken is page 2.
    let titles: string[];

    // Titles that still wait on the device for one subwiki and one user. An empty list means that
    // nothing is left to send there.
    const getTitles = async (subwikiId: number, userId: number): Promise<string[]> =>
        (await AddonModWikiOffline.getSubwikiNewPages({ subwikiId, wikiId: WIKI, userId })).map(({ title }) => title);

    beforeAll(async () => {
        // Refuses a title that is taken. Otherwise push adds it and gives the new length, which
        // serves as the id: with only Birds there, My birds becomes 2. The handler reads the
        // variable at each call, so it sees the list that beforeEach has put there.
        server.functions['mod_wiki_new_page'] = ({ title }: Record<string, string>) =>
            titles.includes(title)
                ? { exception: 'core_exception', errorcode: 'pageexists', message: 'Taken' }
                : { pageid: titles.push(title) };
        await signIn();
    });
    beforeEach(() => (titles = ['Birds']));

    it('show pages that were written before the site had made their part, in that part only', async () => {
        // While this holds, newPage looks for the title among the pages it knows and then leaves
        // the row waiting. It has to be restored before the sync below, which needs the
        // connection.
        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        await AddonModWiki.newPage('First day', '<p>Wet.</p>', { subwikiId: -1, wikiId: WIKI, userId: 3 });
        await AddonModWiki.newPage('Second day', '<p>Dry.</p>', { subwikiId: 12, wikiId: WIKI, userId: 3 });
        connection.mockRestore();

        // First day was saved under -1 and still has to show in subwiki 12, as wiki and user are
        // the same. User 4 gets nothing, neither for -1 nor for another subwiki.
        expect(await getTitles(12, 3)).toEqual(['First day', 'Second day']);
        expect(await getTitles(-1, 4)).toEqual([]);
        expect(await getTitles(13, 4)).toEqual([]);

        await AddonModWikiSync.syncSite((await signIn()).getId(), true);
        expect(titles).toEqual(['Birds', 'First day', 'Second day']);
    });

    it('send the others while a page is changed that waits', async () => {
        const place = { subwikiId: 12, wikiId: WIKI };
        const siteId = (await signIn()).getId();
        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        await AddonModWiki.newPage('Marsh', '<p>Wet.</p>', place);
        await AddonModWiki.newPage('Moor', '<p>Dry.</p>', place);
        connection.mockRestore();

        // Stands for somebody who has the form of Marsh open. The block is for one page and not
        // for the subwiki, so the first sync passes over Marsh and still sends Moor. Only after
        // the release does a second sync send Marsh, which is why it comes last in the list.
        const release = CoreSync.hold(WIKI_COMPONENT, AddonModWikiSync.getPageBlockId(place, 'Marsh'));
        await AddonModWikiSync.syncSite(siteId, true);
        expect(titles).toEqual(['Birds', 'Moor']);
        release();
        await AddonModWikiSync.syncSite(siteId, true);
        expect(titles).toEqual(['Birds', 'Moor', 'Marsh']);
    });

    it('take a refused page under another title', async () => {
        const place = { subwikiId: 12, wikiId: WIKI };
        // With a connection the title is not looked up first: the row is saved, sent and refused
        // by the site. The error reaches the caller, and the row stays on the device, where the
        // next step finds it.
        await expect(AddonModWiki.newPage('Birds', '<p>Mine.</p>', place)).rejects.toThrow('Taken');

        const refused = await AddonModWikiOffline.getNewPage('Birds', place);
        // Handing over the refused row makes this a change of that row and not a second page. If
        // the old one stayed, Birds would still wait and the list below would not be empty.
        await expect(AddonModWiki.newPage('My birds', '<p>Mine.</p>', place, refused)).resolves.toBe(2);
        expect(await getTitles(12, 0)).toEqual([]);
    });

    it('know a page by the title that people typed', async () => {
        const key = { subwikiId: 12, wikiId: WIKI };
        // The group comes as the text '0' here. getSubwikis turns it into a number, without which
        // the strict comparison with group 0 in findPage would fail for the second search, the one
        // that has no subwiki id.
        server.functions['mod_wiki_get_subwikis'] = () => ({
            subwikis: [{ id: 12, wikiid: WIKI, groupid: '0', userid: 0, canedit: true }],
        });
        // The site tells the title as markup. It is decoded when the list is read, so the search
        // can compare it with the plain & that was typed.
        server.functions['mod_wiki_get_subwiki_pages'] = () => ({
            pages: [{ id: 7, title: 'Questions &amp; answers' }],
        });

        expect(await AddonModWiki.findPage(key, 'Questions & answers')).toMatchObject({ id: 7 });
        // The part was opened before the site had made it.
        expect(await AddonModWiki.findPage({ wikiId: WIKI }, 'Questions & answers')).toMatchObject({ id: 7 });
    });

    it('have a page that was sent in the background also without a connection', async () => {
        Object.assign(server.functions, {
            mod_wiki_get_subwikis: () => ({ subwikis: [{ id: 12, wikiid: WIKI, groupid: '0', userid: 0 }] }),
            mod_wiki_get_subwiki_pages: () => ({ pages: titles.map((title, index) => ({ id: index + 1, title })) }),
            mod_wiki_get_page_contents: ({ pageid }: Record<string, string>) => ({
                page: { id: Number(pageid), title: titles[Number(pageid) - 1] },
            }),
        });
        const siteId = (await signIn()).getId();
        const key = { subwikiId: 12, wikiId: WIKI };
        // Puts the subwikis and the list with only Birds into the cache. Fen is not in that list,
        // so finding it later from the cache alone shows that the list was read again after the
        // sending.
        await AddonModWiki.findPage(key, 'Birds');
        await offline(() => AddonModWiki.newPage('Fen', '<p>Wet.</p>', key));
        await AddonModWikiSync.syncSite(siteId, true);

        // Tries again until the cache has both the new list and the contents of Fen, which is page
        // 2. As long as the list lacks it, id 0 is asked for, which no page here has, and that
        // attempt fails.
        await vi.waitFor(async () => {
            const page = await AddonModWiki.findPage(key, 'Fen', siteId, ReadingStrategy.ONLY_CACHE);
            const contents = AddonModWiki.getPageContents(page?.id ?? 0, {
                readingStrategy: ReadingStrategy.ONLY_CACHE,
            });
            expect(await contents).toMatchObject({ title: 'Fen' });
        });
    });

    it('go on with what was saved when the connection ends right after it', async () => {
        const key = { subwikiId: 12, wikiId: WIKI };
        const siteId = (await signIn()).getId();
        const texts = ['<p>Herons.</p>'];
        Object.assign(server.functions, {
            mod_wiki_get_subwikis: () => ({ subwikis: [{ id: 12, wikiid: WIKI, groupid: '0', userid: 0 }] }),
            mod_wiki_get_subwiki_pages: () => ({ pages: titles.map((title, index) => ({ id: index + 1, title })) }),
            mod_wiki_get_page_contents: ({ pageid }: Record<string, string>) => ({
                page: {
                    id: Number(pageid),
                    title: titles[Number(pageid) - 1],
                    cachedcontent: texts[Number(pageid) - 1],
                },
            }),
            mod_wiki_get_page_for_editing: () => ({ pagesection: { content: '<p>See [[Birds]]</p>', version: '1' } }),
            mod_wiki_edit_page: ({ pageid, content }: Record<string, string>) => {
                // Keeps the text just as it was sent, with the placeholder for the file. A text
                // with the file's full address can therefore come only from the copy on the
                // device.
                texts[Number(pageid) - 1] = content;

                return { pageid: Number(pageid) };
            },
        });
        // Ends the connection right after the named function has been answered. Each call starts
        // with a new flag, so calling it again brings the connection back until the next named
        // function.
        const cutAfter = (name: string): void => {
            let isCut = false;
            network.answer = request => {
                // The answer is taken before the flag changes. In the other order the named
                // function would get no answer itself, and the save would fail instead of
                // succeeding just before the cut.
                const response = isCut ? undefined : server.answer(request);
                isCut ||= request.body['wsfunction'] === name;

                return response;
            };
        };
        const map = '<img src="@@PLUGINFILE@@/map.svg">';
        const files = [{ filename: 'map.svg', fileurl: 'https://campus.example/map.svg' }];

        // Both reads are needed while there is a connection: editPage changes the cached copy of
        // page 1, and there has to be one to change.
        await AddonModWiki.findPage(key, 'Birds');
        await AddonModWiki.getPageContents(1);
        cutAfter('mod_wiki_edit_page');
        await AddonModWiki.editPage(1, map, undefined, siteId, files);
        // editPage has marked the page as outdated, but reading it anew gets no answer. What comes
        // back is the cached copy, in which the placeholder has become the file's address.
        expect((await AddonModWiki.getPageContents(1)).cachedcontent).toContain('https://campus.example/map.svg');

        cutAfter('mod_wiki_new_page');
        await AddonModWiki.newPage('Moss', '<p>See [[Birds]]</p>', key);
        // The site has taken Moss as page 2, yet the row still waits, because what follows the
        // saving got no answer. The sync with the connection back has to clear it, and the site
        // must still have Moss just once.
        expect(await getTitles(12, 0)).toEqual(['Moss']);
        network.answer = server.answer;
        await AddonModWikiSync.syncSite(siteId, true);
        expect(await getTitles(12, 0)).toEqual([]);
        expect(titles).toEqual(['Birds', 'Moss']);
    });

    it('take no answer without an id for a saved page', async () => {
        // An empty list has no pageid, so undefined reaches readId. The edit has to fail then, and
        // not hand on an id that is none.
        server.functions['mod_wiki_edit_page'] = () => [];

        await expect(AddonModWiki.editPage(7, '<p>New.</p>')).rejects.toThrow();
    });

    it('lead to the form of a missing page where a course is nothing but a wiki', async () => {
        const wiki = { id: WIKI, course: 2, coursemodule: 50, firstpagetitle: 'Start' };
        const subwiki = { id: 12, wikiid: WIKI, groupid: '0', userid: 0 };
        Object.assign(server.functions, {
            mod_wiki_get_wikis_by_courses: () => ({ wikis: [wiki] }),
            mod_wiki_get_subwikis: () => ({ subwikis: [subwiki] }),
            mod_wiki_get_subwiki_pages: () => ({ pages: [] }),
        });
        const siteId = (await signIn()).getId();
        // Only the course is in the route here, and no course module. The 50 in the expected path
        // can thus come only from the wiki that the site lists.
        const routes = vi
            .spyOn(CoreNavigator.instance, 'getRouteNumberParam')
            .mockImplementation(name => (name === 'courseId' ? 2 : undefined));
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);

        const url = `${server.url}/mod/wiki/create.php?swid=12&title=Moor&action=new`;
        await AddonModWikiCreateLinkHandler.getActions([siteId], url)[0].action(siteId);
        // Course 2, module 50, then the edit form with something after the last slash, which fits
        // the route with :form. The subwiki has no pages, so Moor counts as missing.
        expect(navigate.mock.lastCall?.[0]).toMatch(/^mod_wiki\/2\/50\/edit\//);
        routes.mockRestore();
    });

    // A plus stands for a space, and what follows # is no part of the title. The second row needs
    // the pluses replaced before the percent codes are decoded: the other way round, the two from
    // %2B would turn into spaces as well.
    it.each([
        ['title=Night+walks&action=new', 'Night walks'],
        ['title=C%2B%2B%20%26+more#top', 'C++ & more'],
    ])('read the title in a link with "%s"', (query, title) => {
        expect(getLinkParams(`https://campus.example/mod/wiki/create.php?swid=1&${query}`)['title']).toBe(title);
    });
});

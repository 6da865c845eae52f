/*
 * Checks the tag service and its helper against a simulated server. The functions set up at the
 * start answer the requests, and the recorded requests show what was really sent, which is how the
 * tests see whether an answer came from the cache. The account is signed in once for all tests, so
 * they share one site and what it has stored; the tests that read a tag's index use different ids
 * for that reason.
 */
import { CoreSites } from '@core/services/sites';
import { NO_TAGS_FOUND, TAG_FEED_CLASSES } from '@core/site-protocol/tag';
import { useAccounts } from '../../../../testing/unit/account';
import { CoreTag } from './tag';
import { CoreTagHelper } from './tag-helper';

describe('CoreTag', () => {
    const { network, server, signIn } = useAccounts();
    const getRequests = (name: string): Record<string, string>[] =>
        network.requests.map(({ body }) => body).filter(({ wsfunction }) => wsfunction === name);

    beforeAll(async () => {
        Object.assign(server.functions, {
            core_tag_get_tag_cloud: () => ({ tags: [], tagscount: 0, totalcount: 0 }),
            core_tag_get_tag_collections: () => ({ collections: [], warnings: [] }),
            // 7 and 0 stand for tags that don't exist. Any other id gets one area whose content
            // names the page, so that the pages can be told apart.
            core_tag_get_tagindex_per_area: ({ 'tagindex[id]': id, 'tagindex[page]': page }: Record<string, string>) =>
                id === '7' || id === '0'
                    ? { exception: 'core_exception', errorcode: NO_TAGS_FOUND, message: 'No tags' }
                    : [{ ta: 1, component: 'core', itemtype: 'post', content: `Page ${page}` }],
        });
        await signIn();
    });

    // The second name merely begins like the one that switches tags off. Looking for that name
    // anywhere in the text would fail here; whole names have to be compared.
    it.each([
        ['', true],
        ['Other,NoDelegate_CoreTagger', true],
        ['Other,NoDelegate_CoreTag', false],
    ])('a site that has switched off "%s" has tags: %s', (features, expected) => {
        const site = CoreSites.getRequiredCurrentSite();
        site.setConfig({ tool_mobile_disabledfeatures: features });

        expect(CoreTag.areTagsAvailableInSite()).toBe(expected);
        // The later tests use the same site, so the setting must not stay.
        site.setConfig({});
    });

    it('names what was searched for when no tag is found', async () => {
        // The message names the id if there is no name, and the name if the id is 0.
        await expect(CoreTag.getTagIndexPerArea(7)).rejects.toThrow('“7”');
        await expect(CoreTag.getTagIndexPerArea(0, 'birds')).rejects.toThrow('“birds”');
    });

    it('reads all pages of a tag anew after one word', async () => {
        const read = async (): Promise<string[]> => [
            (await CoreTag.getTagIndexPerArea(5))[0].content,
            (await CoreTag.getTagIndexPerArea(5, '', 0, 0, 0, 0, true, 1))[0].content,
        ];

        expect(await read()).toEqual(['Page 0', 'Page 1']);
        // This round must come from the cache: the count stays at 2, one request for each page.
        await read();
        expect(getRequests('core_tag_get_tagindex_per_area').filter(body => body['tagindex[id]'] === '5')).toHaveLength(
            2,
        );

        // No page is given here, yet both are forgotten: two more requests make 4.
        await CoreTag.invalidateTagIndexPerArea(5);
        await read();
        expect(getRequests('core_tag_get_tagindex_per_area').filter(body => body['tagindex[id]'] === '5')).toHaveLength(
            4,
        );
    });

    it('takes a limit of 0 for the usual one', async () => {
        await CoreTag.getTagCloud(0, false, 'name', '', 0, 0, true, 0);

        // The limit of 0 must not reach the server, which is sent 150 instead. The last request is
        // the one just made.
        expect(getRequests('core_tag_get_tag_cloud').at(-1)).toMatchObject({ limit: '150', sort: 'name', rec: '1' });
    });

    it('reads what has a tag out of the list that the site has drawn', async () => {
        const { list, picture, heading, details } = TAG_FEED_CLASSES;

        // The rows cover a full entry, one with just a heading and one that has none and is
        // dropped. The first picture is a portrait because its link leads to a user. `toEqual`
        // overlooks undefined properties, so the second item needn't list its missing address,
        // details and picture.
        expect(
            await CoreTagHelper.parseFeedContent(
                `<ul class="${list}"><li>
                    <div class="${picture}"><a href="https://a.example/user/view.php?id=4"><img src="4.png"></a></div>
                    <div class="${heading}"><a href="https://a.example/mod/forum/discuss.php?d=1#p2">Owls <b>&amp; more</b></a></div>
                    <div class="${details}">In <a href="#">Birds</a></div>
                </li><li><div class="${heading}">Larks</div></li><li>Nothing</li></ul>`,
            ),
        ).toEqual([
            {
                heading: 'Owls & more',
                url: 'https://a.example/mod/forum/discuss.php?d=1#p2',
                details: 'In Birds',
                pictureUrl: '4.png',
                isPortrait: true,
            },
            { heading: 'Larks', isPortrait: false },
        ]);
        // Content of another form is no error; it just gives no items.
        expect(await CoreTagHelper.parseFeedContent('<p>Something else</p>')).toEqual([]);
    });
});

/*
 * Tests how ratings are given, kept, sent later and read, against a simulated site. Its rating
 * functions are defined here and keep what they get in `onSite` and `givenAt`, which some tests
 * fill themselves to imitate a rating from another device. Replacing `network.answer` imitates
 * lost or broken answers, and `events` notes what the app was told. Account and listeners are set
 * up once for all tests, so the state they share is renewed before each one.
 */
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreEvents } from '@core/singletons/events';
import { UNSET_RATING } from '@core/site-protocol/rating';
import { useAccounts } from '../../../../testing/unit/account';
import { RATINGS_SITE_SCHEMA, RATINGS_TABLE } from './database/rating';
import { registerRatedResponse } from './rated-responses';
import { CoreRating } from './rating';
import { CoreRatingOffline } from './rating-offline';
import { CoreRatingSync } from './rating-sync';
import type { RatingInfo } from './types';

const FORUM = 50;
/**
 * Serves as the id of the item set.
 */
const DISCUSSION = 9;
const COURSE = 7;

describe('Ratings', () => {
    const { network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [RATINGS_SITE_SCHEMA], multi: true },
    ]);

    /** The user's ratings on the site, by post. */
    let onSite: Record<string, string>;

    /** When they were given, in seconds. */
    let givenAt: Record<string, number>;
    let events: string[];

    // Counts requests, because a rating that was sent twice would look the same in `onSite`.
    const countSent = (): number =>
        network.requests.filter(({ body }) => body['wsfunction'] === 'core_rating_add_rating').length;
    // The arguments are in the order of the table's columns: after the course come the scale 10,
    // the rating, the rated user 4 and the aggregation 1.
    const rate = (postId: number, rating: number) =>
        CoreRating.addRating('mod_forum', 'post', 'module', FORUM, postId, DISCUSSION, COURSE, 10, rating, 4, 1);
    // Without a connection `addRating` resolves with nothing, as it has no answer of the site to
    // give. The connection is restored at once, so that a following `sync` can send.
    const rateOffline = async (postId: number, rating: number): Promise<void> => {
        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        expect(await rate(postId, rating)).toBeUndefined();
        connection.mockRestore();
    };
    // Forced, since a set that was tried a moment ago might be left out otherwise.
    const sync = () => CoreRatingSync.syncRatings('mod_forum', 'post', 'module', FORUM, undefined, true);
    const hasRatings = (itemSetId?: number) =>
        CoreRatingOffline.hasRatings('mod_forum', 'post', 'module', FORUM, itemSetId);

    beforeAll(async () => {
        Object.assign(server.functions, {
            core_rating_add_rating: ({ itemid, rating }: Record<string, string>) => {
                // Gives the tests a way to be refused: 11 is too much, 10 is not.
                if (Number(rating) > 10) {
                    return { exception: 'core_exception', errorcode: 'invalidnum', message: 'Too much praise' };
                }
                onSite[itemid] = rating;
                // The site counts in seconds, a waiting row in milliseconds. Rated at 1000.4 s, a
                // site time of 1000 would seem older than the row (1000000 < 1000400), while 1001
                // is later, and so the rating is recognised as having arrived.
                givenAt[itemid] = CoreTimeUtils.timestamp() + 1;

                return { success: true, aggregate: rating, count: 1, itemid: Number(itemid), warnings: [] };
            },
            // User 3 has to be the one who is signed in, or the sync wouldn't find the user's own
            // rating in this list.
            core_rating_get_item_ratings: ({ itemid }: Record<string, string>) => ({
                ratings: onSite[itemid]
                    ? [
                          {
                              id: 1,
                              userid: 3,
                              userpictureurl: 'old',
                              rating: onSite[itemid],
                              timemodified: givenAt[itemid],
                          },
                      ]
                    : [],
                warnings: [],
            }),
        });
        await signIn();
        // The listeners look up `events` when they run, so they write to the new array of each
        // test.
        CoreEvents.on('core_rating_saved', ({ itemId }) => events.push(`${itemId} waits`));
        CoreEvents.on('core_rating_aggregate_changed', ({ itemId, aggregate }) =>
            events.push(`${itemId}: ${aggregate}`),
        );
        CoreEvents.on('core_rating_synced', ({ itemSetId }) => events.push(`${itemSetId} sent`));
    });

    beforeEach(async () => {
        // `network.answer` is put back too, because several tests replace it and may end without
        // restoring it.
        [onSite, givenAt, events, network.requests, network.answer] = [{}, {}, [], [], server.answer];
        // A row left by one test would be sent by the `sync` of the next.
        await CoreSites.getRequiredCurrentSite().getDb().deleteRecords(RATINGS_TABLE);
    });

    test('Given with a connection, the site has it at once, and who has rated is read anew', async () => {
        const read = () => CoreRating.getItemRatings('module', FORUM, 'mod_forum', 'post', 1, 10);
        // This puts the empty list into the cache, so the last read of the test shows that rating
        // has made it outdated.
        expect(await read()).toEqual([]);

        expect(await rate(1, 7)).toMatchObject({ aggregate: '7', count: 1 });
        expect(await hasRatings()).toBe(false);
        // No "1 waits" here: that event belongs to ratings that are stored for later.
        expect(events).toEqual(['1: 7']);
        expect(await read()).toMatchObject([{ rating: '7' }]);
    });

    test('What the site has is in the cached response with the item, also when its answer got lost', async () => {
        const site = CoreSites.getRequiredCurrentSite();
        const readPosts = () =>
            site.read<{ ratinginfo: RatingInfo }>('mod_forum_get_discussion_posts', {}, { cacheKey: 'posts' });
        server.functions['mod_forum_get_discussion_posts'] = () => ({
            ratinginfo: {
                component: 'mod_forum',
                ratingarea: 'post',
                ratings: [{ itemid: 1, rating: null, count: 0 }],
            },
        });
        registerRatedResponse('mod_forum', async () => 'posts');
        // The response has to be cached before anything is rated, as there would be nothing to
        // change otherwise.
        await readPosts();

        // In the first round the answer arrives and brings the aggregate '7'. In the second the
        // site takes the 8 but the app doesn't learn the new aggregate, so only the user's own
        // rating changes and `aggregatestr` stays '7'.
        for (const [rating, isLost] of [
            [7, false],
            [8, true],
        ] as const) {
            // The server handles the request before its answer is dropped, so the rating does
            // reach the site.
            network.answer = request => {
                const answer = server.answer(request);

                return isLost && request.body['wsfunction'] === 'core_rating_add_rating' ? undefined : answer;
            };
            await rate(1, rating);
            network.answer = server.answer;
            // Has nothing to do in the first round. In the second it finds the 8 on the site and
            // updates the cached response without sending again.
            await sync();

            // With no answer from the network, the read has to fall back on the cached response,
            // although that was invalidated.
            network.answer = () => undefined;
            expect((await readPosts()).ratinginfo.ratings).toEqual([
                { itemid: 1, rating, count: 1, aggregatestr: '7' },
            ]);
        }
    });

    test('Given without a connection, the newest one is sent once', async () => {
        await rateOffline(1, 5);
        // Has the same key as the 5, and so replaces it.
        await rateOffline(1, 6);
        await rateOffline(2, UNSET_RATING);
        expect(await hasRatings(DISCUSSION)).toBe(true);
        expect(await hasRatings(DISCUSSION + 1)).toBe(false);

        expect(await sync()).toMatchObject([{ itemSet: { itemSetId: DISCUSSION }, updated: [1, 2], warnings: [] }]);
        expect(onSite).toEqual({ 1: '6', 2: String(UNSET_RATING) });
        // Three ratings were given, but only two rows were left to send.
        expect(countSent()).toBe(2);
        expect(await sync()).toEqual([]);
        // The simulated site returns the rating as its aggregate, which is why the unset one shows
        // up as -999. The set is reported once, after both of its ratings.
        expect(events).toEqual(['1 waits', '1 waits', '2 waits', '1: 6', '2: -999', `${DISCUSSION} sent`]);
    });

    // Neither a failed request nor an answer without the expected content is a refusal. The rating
    // therefore stays stored, and `sync` rejects instead of giving a warning.
    test.each([{ status: 500 }, { body: [] }])('A broken site keeps none back: %j', async answer => {
        network.answer = request =>
            request.body['wsfunction'] === 'core_rating_add_rating' ? answer : server.answer(request);
        expect(await rate(1, 7)).toBeUndefined();
        await expect(sync()).rejects.toThrow();

        network.answer = server.answer;
        await sync();
        expect(onSite).toEqual({ 1: '7' });
    });

    test('What was refused while the activity was closed is told when it is opened, and not in another one', async () => {
        const tell = vi.spyOn(CoreDomUtils.instance, 'showAlert').mockResolvedValue(undefined as never);
        await rateOffline(1, 11);
        // Sends without the activity being open, so the warning is kept until someone asks for it.
        await CoreRatingSync.syncSite(CoreSites.getCurrentSiteId(), true);

        // Kept warnings are looked up by the beginning of their sync id. The one for activity 51
        // ends in "#51#" and doesn't fit the id of this set, which goes on with "#50#9".
        await CoreRatingSync.syncRatings('mod_forum', 'post', 'module', FORUM + 1);
        // `syncRatings` doesn't wait for the warnings to be shown, so a wrong alert needs some
        // time to appear.
        await new Promise(resolve => setTimeout(resolve, 50));
        expect(tell).not.toHaveBeenCalled();
        await sync();
        await vi.waitFor(() =>
            expect(tell).toHaveBeenCalledWith(undefined, expect.stringContaining('Too much praise')),
        );
        tell.mockRestore();
    });

    test('A refused one is told by who has sent it, or later as a warning, and leaves the others alone', async () => {
        // The caller gets the error right away, so nothing is kept for a later attempt.
        await expect(rate(1, 11)).rejects.toThrow('Too much praise');
        expect(await hasRatings()).toBe(false);

        await rateOffline(1, 11);
        await rateOffline(2, 4);
        // Both are in one set, hence one result. The refused post 1 is among the updated ones too,
        // because its rating waits no more.
        expect(await sync()).toMatchObject([
            { updated: [1, 2], warnings: [expect.stringContaining('Too much praise')] },
        ]);
        expect(onSite).toEqual({ 2: '4' });
    });

    test('One that was given elsewhere since stays, and the user is told', async () => {
        await rateOffline(1, 5);
        await rateOffline(2, 6);
        onSite = { 1: '8', 2: '9' };
        // The 8 was given a minute after the waiting 5 and stays, with a warning. The 9 is a
        // minute older than the waiting 6 and is replaced.
        givenAt = { 1: CoreTimeUtils.timestamp() + 60, 2: CoreTimeUtils.timestamp() - 60 };

        expect(await sync()).toMatchObject([
            { updated: [1, 2], warnings: [expect.stringContaining('changed on the site')] },
        ]);
        expect(onSite).toEqual({ 1: '8', 2: '6' });
    });

    test('One whose receipt got lost is not taken for that of another device', async () => {
        network.answer = request => {
            const answer = server.answer(request);

            return request.body['wsfunction'] === 'core_rating_add_rating' ? undefined : answer;
        };
        expect(await rate(1, 7)).toBeUndefined();

        network.answer = server.answer;
        // The sync finds the 7 on the site, later than the stored row, and takes it as the receipt
        // that was lost. Without that check it would warn of a change made elsewhere.
        expect(await sync()).toMatchObject([{ updated: [1], warnings: [] }]);
        expect(onSite).toEqual({ 1: '7' });
    });

    test('One that the site has taken late is not taken for news when the user has changed it', async () => {
        network.answer = request => {
            const answer = server.answer(request);

            return request.body['wsfunction'] === 'core_rating_add_rating' ? undefined : answer;
        };
        // The 7 reaches the site, but the app can't know. The 3 then replaces it in the app.
        expect(await rate(1, 7)).toBeUndefined();
        await rateOffline(1, 3);

        network.answer = server.answer;
        // The 7 on the site may look newer than the waiting 3. As an attempt to send an earlier
        // rating of this post is on record, it isn't taken for a change from elsewhere, and the 3
        // is sent.
        expect(await sync()).toMatchObject([{ updated: [1], warnings: [] }]);
        expect(onSite).toEqual({ 1: '3' });
    });

    test('Those of a downloaded activity can be read without a connection', async () => {
        const info = { component: 'mod_forum', ratingarea: 'post', canviewall: true };
        onSite = { 21: '5' };
        await CoreRating.prefetchRatings('module', FORUM, 10, COURSE, {
            ...info,
            ratings: [
                { itemid: 21, count: 1 },
                { itemid: 22, count: 0 },
            ],
        });
        // Post 22 has a count of 0, so only the ratings of post 21 are asked for.
        expect(network.requests).toHaveLength(1);

        // From here on, only what was prefetched can answer.
        network.answer = () => undefined;
        expect(await CoreRating.getItemRatings('module', FORUM, 'mod_forum', 'post', 21, 10)).toMatchObject([
            { rating: '5' },
        ]);
    });

    test.each([
        { release: '3.7.0', picture: '' },
        { release: '3.7.1', picture: 'old' },
        { release: '4.3', picture: 'old' },
    ])('A site of release $release has "$picture" as the picture of who has rated', async ({ release, picture }) => {
        const site = CoreSites.getRequiredCurrentSite();
        const info = site.getInfo();
        // Only the version differs between the cases. The simulated site sends 'old' each time, so
        // an empty picture for 3.7.0 comes from the app.
        site.setInfo({ ...info!, version: String(site.getVersionNumber(release)) });
        onSite = { 3: '5' };

        const [rating] = await CoreRating.getItemRatings('module', FORUM, 'mod_forum', 'post', 3, 10, release);
        expect(rating.userpictureurl).toBe(picture);
        // The tests share this site, so it gets its own version back.
        site.setInfo(info);
    });

    test('What came in several answers is one, with the newest of each', () => {
        // Each pair is the id of a thing and its rating.
        const info = (scale: number, ...ratings: [number, number][]): RatingInfo => ({
            component: 'mod_forum',
            ratingarea: 'post',
            scales: [{ id: scale }],
            ratings: ratings.map(([itemid, rating]) => ({ itemid, rating })),
        });

        // With no info at all, the result is undefined rather than an empty info.
        expect(CoreRating.mergeRatingInfos([undefined])).toBeUndefined();
        // Post 5 is in both answers, with 1 and then 3, and the later 3 counts. Scale 1 also came
        // twice but is listed once.
        expect(CoreRating.mergeRatingInfos([undefined, info(1, [5, 1], [2, 1]), info(1, [5, 3])])).toEqual(
            info(1, [2, 1], [5, 3]),
        );
    });
});

/*
 * Takes a rating through a conflict: the user picks one without a connection while the site
 * already holds a newer one. The post begins with 1, the user's 2 waits on the device, and the
 * sync then meets the site's 3. The select has to end on 3, with one alert shown.
 */
import { NgZone } from '@angular/core';
import { RATINGS_SITE_SCHEMA } from '@core/features/rating/services/database/rating';
import { CoreRatingSync } from '@core/features/rating/services/rating-sync';
import { CoreNetwork } from '@core/services/network';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTimeUtils } from '@core/services/utils/time';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import type { ForumPostRecord, ForumRecord } from '../../services/types';
import { AddonModForumPostComponent } from './post';

describe('A post', () => {
    const { app, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [RATINGS_SITE_SCHEMA], multi: true },
    ]);

    test('shows the rating that was given on another device after the one that has waited', async () => {
        const items = [1, 2, 3].map(value => ({ value, name: `${value} birds` }));
        // Item 5 is the post below. The component begins with rating 1 and the server answers with
        // 3, so the value shown tells where it came from.
        const getRatingInfo = (rating: number) => ({
            component: 'mod_forum',
            ratingarea: 'post',
            scales: [{ id: 3, items }],
            ratings: [{ itemid: 5, canrate: true, rating }],
        });
        // A minute ahead, so that the site's rating is newer than the one chosen during the test.
        const timemodified = CoreTimeUtils.timestamp() + 60;
        server.functions = {
            core_rating_get_item_ratings: () => ({ ratings: [{ userid: 3, rating: '3 birds', timemodified }] }),
            // The list of posts can stay empty, because renewPosts() takes only ratinginfo from
            // the answer.
            mod_forum_get_discussion_posts: () => ({ posts: [], ratinginfo: getRatingInfo(3) }),
        };
        await signIn();
        const tell = vi.spyOn(CoreDomUtils.instance, 'showAlert').mockResolvedValue(undefined as never);
        const members = {
            post: { id: 5, discussionid: 9, author: { id: 4 }, subject: 'Coots' } as ForumPostRecord,
            forum: { id: 1, cmid: 50, course: 7, assessed: 1, scale: 3 } as ForumRecord,
            ratingInfo: getRatingInfo(1),
        };
        // Inside the zone, Angular notices the events and promises that the component starts, and
        // updates the view after them.
        const post = app.injector.get(NgZone).run(() => render(app, AddonModForumPostComponent, members));
        const element: HTMLElement = post.location.nativeElement;
        await vi.waitFor(() => expect(element.querySelector('ion-select')?.value).toBe(1));
        const select = element.querySelector('ion-select')!;

        const connection = vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        select.value = 2;
        select.dispatchEvent(new CustomEvent('ionChange', { bubbles: true }));
        // The rating has to be waiting before the connection returns, or the sync could find
        // nothing to send.
        await vi.waitFor(() => expect(element.querySelector('[aria-label="Not sent yet"]')).not.toBeNull());
        connection.mockRestore();
        await CoreRatingSync.syncRatings('mod_forum', 'post', 'module', 50, undefined, true);

        // Neither the first value nor the user's choice is 3, so it can only come from the server.
        await vi.waitFor(() => expect(select.value).toBe(3));
        expect(tell).toHaveBeenCalledOnce();
        post.destroy();
    });
});

import { Component } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreRatingModule } from '@core/features/rating/rating.feature';
import { Router } from '@core/singletons/angular';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { renderPage } from '../../../../../testing/unit/render';
import { AddonModForumModule } from '../../forum.feature';
import { AddonModForum } from '../../services/forum';
import type { ForumAccessInformation } from '../../services/types';
import { AddonModForumDiscussionPage } from './discussion';

@Component({ template: '' })
class AnyPage {}

describe('An open discussion', () => {
    const { app, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonModForumModule, CoreRatingModule] },
    ]);

    it('can be answered after the last date by who may, also while a slow site is asked for that', async () => {
        const capabilities = { reply: true };
        const author = { id: 40, fullname: 'Mia' };
        const post = {
            id: 1,
            discussionid: 3,
            subject: 'Herons',
            message: 'Two',
            author,
            capabilities,
            timecreated: 5,
        };
        server.functions = {
            mod_forum_get_forums_by_courses: () => [
                { id: 12, cmid: 70, course: 7, name: 'Sightings', type: 'general', cutoffdate: 1000 },
            ],
            mod_forum_get_discussion_posts: () => ({ posts: [post], warnings: [] }),
        };
        const site = await signIn();
        // Then the screen waits for half a second.
        vi.spyOn(site, 'isSilent').mockReturnValue(true);
        vi.spyOn(AddonModForum.instance, 'canAddDiscussion').mockRejectedValue(new Error('No'));
        let answer!: (access: ForumAccessInformation) => void;
        vi.spyOn(AddonModForum.instance, 'getAccessInformation').mockImplementation(
            () => new Promise(resolve => (answer = resolve)),
        );
        await Router.navigateByUrl('/talk?courseId=7&cmId=70&discussionId=3');

        const page = renderPage(app, AddonModForumDiscussionPage);
        const canReply = (): boolean => page.instance['canReply'](page.instance['startingPost']!);
        await vi.waitFor(() => expect(page.instance['startingPost']).toBeDefined(), { timeout: 10_000 });
        expect(canReply()).toBe(false);
        answer({ cancanoverridecutoff: true });
        await vi.waitFor(() => expect(canReply()).toBe(true));

        await page.instance['loader'].refresh();
        expect(canReply()).toBe(true);
        page.destroy();
    });
});

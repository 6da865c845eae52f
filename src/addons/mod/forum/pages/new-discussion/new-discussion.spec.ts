/*
 * Plays out the case where a stored discussion is sent by a sync while its text is being changed
 * in the form. Two discussions are stored offline, the form opens the first of them, its message
 * is changed, and then a sync sends both. Pressing send afterwards has to reach the discussion
 * that the site already has, or add another where the site can't change posts. The fake site
 * numbers discussions in the order they arrive, and posts and files are derived from that number.
 */
import { Component } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreFile } from '@core/services/file';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { openFiles } from '../../../../../testing/unit/files';
import { offline } from '../../../../../testing/unit/offline';
import { renderPage } from '../../../../../testing/unit/render';
import { FakeUploads } from '../../../../../testing/unit/uploads';
import { AddonModForumModule } from '../../forum.feature';
import { AddonModForum } from '../../services/forum';
import { AddonModForumSync } from '../../services/forum-sync';
import { AddonModForumNewDiscussionPage } from './new-discussion';

@Component({ template: '' })
class AnyPage {}

describe('The form of a discussion', () => {
    const uploads = new FakeUploads();
    const { app, network, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonModForumModule] },
        uploads.provider,
    ]);

    it.each([
        { site: 'a site', canChange: true },
        { site: 'an older site, which takes it as another discussion', canChange: false },
    ])('goes on with a discussion that was sent while it was being edited, on $site', async ({ canChange }) => {
        // Spied on so that the test can tell which post was changed and with what text.
        const change = vi.fn(() => ({ status: true }));
        const subjects: unknown[] = [];
        // The subject is part of the address, so a file of the wrong discussion would be noticed.
        // Ids start at 1 and the list at 0, hence the subtraction.
        const getFiles = (id: unknown): object[] => [
            { filename: 'map.txt', fileurl: `https://site.example/${String(subjects[Number(id) - 1])}/map.txt` },
        ];
        server.functions = {
            mod_forum_get_forums_by_courses: () => [{ id: 12, cmid: 70, course: 7, name: 'Walks', type: 'general' }],
            core_group_get_activity_groupmode: () => ({ groupmode: 0 }),
            // `push` returns the new length, which serves as the id: the first subject becomes
            // discussion 1, whose first post is 100.
            mod_forum_add_discussion: ({ subject }) => ({ discussionid: subjects.push(subject) }),
            mod_forum_get_discussion_posts: ({ discussionid }) => ({
                posts: [
                    {
                        ...{ id: Number(discussionid) * 100, discussionid, author: { id: 3 } },
                        ...{ subject: 'Sunday', message: 'At nine', attachments: getFiles(discussionid) },
                    },
                ],
            }),
            ...(canChange && { mod_forum_update_discussion_post: change }),
        };
        await signIn();
        await openFiles(app);
        const files = [await CoreFile.writeFile('tmp/map.txt', 'here')];
        const common = { forumid: 12, name: 'Walks', courseid: 7, message: 'At nine', files };
        await offline(async () => {
            await AddonModForum.addNewDiscussion({ ...common, subject: 'Sunday', timecreated: 9 }, [0]);
            await AddonModForum.addNewDiscussion({ ...common, subject: 'Monday', timecreated: 10 }, [0]);
        });
        await Router.navigateByUrl('/new?courseId=7&cmId=70&timeCreated=9');
        const page = renderPage(app, AddonModForumNewDiscussionPage);
        const { instance } = page;
        // The page sets `stored` and the draft without waiting in between, so an edit made from
        // here on isn't overwritten by the loading.
        await vi.waitFor(() => expect(instance['stored']).toBeDefined(), { timeout: 10_000 });
        instance['draft'].message = 'At ten';
        vi.spyOn(CoreDomUtils.instance, 'showAlert').mockResolvedValue(undefined as never);
        // Replaced only now, because the offline calls above need the real method to store their
        // rows.
        const add = vi.spyOn(AddonModForum.instance, 'addNewDiscussion').mockResolvedValue({
            ...{ ids: [3], isWaiting: false, isRefusedSomewhere: false },
        });

        // The posts come late, so the form is sent while the page is still finding out where its
        // files have gone.
        network.answer = async request => {
            if (request.body['wsfunction'] === 'mod_forum_get_discussion_posts') {
                await new Promise(resolve => setTimeout(resolve, 500));
            }

            return server.answer(request);
        };

        await AddonModForumSync.syncItem(AddonModForumSync.getForumSyncId(12));
        await vi.waitFor(() => expect(instance['stored']).toBeUndefined());
        // Before the site has told what it has.
        await instance['send']();
        // Works out the id from the order of arrival, so it doesn't matter which of the two the
        // sync sends first.
        const id = subjects.indexOf('Sunday') + 1;
        if (canChange) {
            expect(add).not.toHaveBeenCalled();
            const changes = { postid: String(id * 100), message: 'At ten' };
            expect(change).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(changes), expect.anything());
        } else {
            // The files must be those of the sent discussion, because the ones on the device went
            // with it.
            expect(add.mock.lastCall?.[0]).toMatchObject({ message: 'At ten', files: getFiles(id) });
        }
        add.mockRestore();
        page.destroy();
    });
});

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

    it('goes on with the files that its discussion has on the site when it was sent while it was being changed', async () => {
        const subjects: unknown[] = [];
        const getFiles = (id: unknown): object[] => [
            { filename: 'map.txt', fileurl: `https://site.example/${String(subjects[Number(id) - 1])}/map.txt` },
        ];
        server.functions = {
            mod_forum_get_forums_by_courses: () => [{ id: 12, cmid: 70, course: 7, name: 'Walks', type: 'general' }],
            core_group_get_activity_groupmode: () => ({ groupmode: 0 }),
            mod_forum_add_discussion: ({ subject }) => ({ discussionid: subjects.push(subject) }),
            mod_forum_get_discussion_posts: ({ discussionid }) => ({
                posts: [{ id: 1, discussionid, author: { id: 3 }, attachments: getFiles(discussionid) }],
            }),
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
        await vi.waitFor(() => expect(instance['stored']).toBeDefined(), { timeout: 10_000 });
        instance['draft'].message = 'At ten';
        vi.spyOn(CoreDomUtils.instance, 'showAlert').mockResolvedValue(undefined as never);
        const add = vi.spyOn(AddonModForum.instance, 'addNewDiscussion').mockResolvedValue({
            ...{ ids: [3], isWaiting: false, isRefusedSomewhere: false },
        });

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
        expect(add.mock.lastCall?.[0]).toMatchObject({
            message: 'At ten',
            files: getFiles(subjects.indexOf('Sunday') + 1),
        });
        page.destroy();
    });
});

/*
 * Runs the forum's writing, storing and syncing against a fake server that keeps what it gets in
 * one array, `sent`. Tests write through `AddonModForum`, with or without a connection, let
 * `AddonModForumSync` send what waits, and then compare `sent`, the uploaded files and the rows
 * that still wait. To cut a request at a chosen moment, a test replaces `network.answer`.
 * `beforeEach` renews the array, the uploads and that answer, but not the tables of waiting posts,
 * so rows that a test leaves behind are still there for the next one.
 */
import { DestroyRef } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { nameDraft } from '@core/features/editor/classes/draft-name';
import { CoreEditorOffline } from '@core/features/editor/services/editor-offline';
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { CoreRefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { FORUM_ALL_PARTICIPANTS } from '@core/site-protocol/forum';
import { CoreFile } from '@core/services/file';
import type { FileEntry } from '@core/native/file-system';
import type { FileItem } from '@core/services/file-helper';
import { useAccounts } from '../../../../testing/unit/account';
import { offline } from '../../../../testing/unit/offline';
import { FakeUploads } from '../../../../testing/unit/uploads';
import { syncWhileStoring } from '../../../../testing/unit/sync-while-storing';
import { openFiles } from '../../../../testing/unit/files';
import { AddonModForumDiscussionsSource } from '../classes/discussions-source';
import { type ForumOfflineDiscussionRow, OFFLINE_SITE_SCHEMA } from './database/offline';
import { AddonModForum, type NewDiscussions } from './forum';
import { AddonModForumOffline, joinGroups } from './forum-offline';
import { AddonModForumSync, getFormName } from './forum-sync';
import type { ForumRecord } from './types';

const FORUM = 12;
const DISCUSSION = 9;
const ME = 3;

/**
 * One post on the fake server. Its id is its place in `sent` plus one. `parent` is the answered
 * post for a reply, and the negated group id for a discussion: group 11 gives -11, and
 * `FORUM_ALL_PARTICIPANTS`, which is sent as -1, gives 1.
 */
interface SentPost {
    parent: number;
    message: string;
    options: Record<string, string>;
}

describe('What people write in forums', () => {
    const uploads = new FakeUploads();
    const { app, network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [OFFLINE_SITE_SCHEMA, SITE_SCHEMA], multi: true },
        uploads.provider,
    ]);

    /** What the site has got. */
    let sent: SentPost[];
    let siteId: string;

    // Turns the flat parameters of a request back into an object. `options[0][name]` =
    // `discussionsubscribe` and `options[0][value]` = `1` become `{ discussionsubscribe: '1' }`.
    // Values stay strings, which is why the tests expect '1' and not `true`.
    const readOptions = (parameters: Record<string, string>): Record<string, string> =>
        Object.fromEntries(
            Object.keys(parameters)
                .filter(key => /^options\[\d+\]\[name\]$/.test(key))
                .map(key => [parameters[key], parameters[key.replace('[name]', '[value]')]]),
        );
    // `push` returns the new length, which serves as the id of the post: the first one gets 1 and
    // lies at index 0. Ids therefore hold only as long as nothing is taken out of `sent`.
    const take = (parent: number, parameters: Record<string, string>): number =>
        sent.push({ parent, message: parameters['message'], options: readOptions(parameters) });
    const common = { forumid: FORUM, name: 'Talk', courseid: 7, subject: 'Hello' };
    // Resolves with `false` when the reply has to wait. Replies with the same `postid` replace
    // each other while they wait, since the table has one row for each post and user.
    const reply = (message: string, files: FileEntry[] = [], postid = 1): Promise<boolean> =>
        AddonModForum.replyPost({ ...common, postid, discussionid: DISCUSSION, message, files });
    const start = (message: string, groupIds: number[]): Promise<NewDiscussions> =>
        AddonModForum.addNewDiscussion({ ...common, message, options: { discussionsubscribe: true } }, groupIds);
    // Needs a reply that waits in the discussion: without one, `row` is undefined and `delete`
    // throws. It touches only the device, so whatever happens on the site afterwards is the work
    // of the sync.
    const discard = async (): Promise<void> => {
        const [row] = await AddonModForumOffline.getDiscussionReplies(DISCUSSION);
        await AddonModForumOffline.delete(row);
    };
    const syncReplies = () => AddonModForumSync.syncItem(AddonModForumSync.getDiscussionSyncId(DISCUSSION));

    beforeAll(async () => {
        Object.assign(server.functions, {
            mod_forum_add_discussion: (parameters: Record<string, string>) => {
                // Group 13 refuses each discussion, so a test can mix it with a group that
                // accepts. Nothing is added to `sent` then, and the refusal uses up no id.
                if (parameters['groupid'] === '13') {
                    return { exception: 'core_exception', errorcode: 'cannotcreatediscussion', message: 'Not here' };
                }

                return { discussionid: take(-Number(parameters['groupid']), parameters) };
            },
            mod_forum_add_discussion_post: (parameters: Record<string, string>) => ({
                postid: take(Number(parameters['postid']), parameters),
            }),
            mod_forum_update_discussion_post: ({ postid, message }: Record<string, string>) => {
                sent[Number(postid) - 1].message = message;

                return { status: true };
            },
            // Overwrites the text instead of removing the entry, because removal would shift the
            // ids of the posts after it. Tests recognise a deleted post by the message 'Deleted'.
            mod_forum_delete_post: ({ postid }: Record<string, string>) => {
                sent[Number(postid) - 1].message = 'Deleted';

                return { status: true };
            },
            // Lists what was sent, whichever discussion is asked for. The attachment has the name
            // and the five bytes of the 'tweet' file that the tests write, so a post with files
            // can be matched with what waits on the device. Times are in seconds here, but in
            // milliseconds in the offline rows.
            mod_forum_get_discussion_posts: () => ({
                posts: sent.map(({ parent, message, options }, index) => ({
                    id: index + 1,
                    parentid: parent,
                    message: `<p>${message}</p>`,
                    attachments: 'attachmentsid' in options ? [{ filename: 'bird.txt', filesize: 5 }] : [],
                    author: { id: ME, fullname: 'Ana' },
                    timecreated: Math.round(Date.now() / 1000),
                })),
            }),
            core_course_get_contents: () => [],
        });
        await openFiles(app);
        siteId = (await signIn()).getId();
    });

    // Ids start at 1 again in each test, so records in `sync` from an earlier test would speak of
    // posts that are now different ones.
    beforeEach(async () => {
        // The site begins anew, and with it the ids.
        await (await CoreSites.getSiteDb(siteId)).deleteRecords('sync');
        [sent, uploads.files, network.answer] = [[], [], server.answer];
    });

    test('A reply without a connection waits, can be changed, and is sent once with its files', async () => {
        const file = await CoreFile.writeFile('tmp/bird.txt', 'tweet');
        expect(await offline(() => reply('Helo', [file]))).toBe(false);
        expect(await offline(() => reply('Hello', [file]))).toBe(false);

        const [row, ...others] = await AddonModForumOffline.getDiscussionReplies(DISCUSSION);
        expect(others).toEqual([]);
        expect(await AddonModForumOffline.getFiles(row)).toMatchObject([{ name: 'bird.txt' }]);

        // Both calls reach the same waiting reply at the same time. The comparison with an array
        // of one post also checks the length, so sending it twice would fail.
        await Promise.all([syncReplies(), AddonModForumSync.syncSite(siteId, true)]);
        expect(sent).toMatchObject([{ parent: 1, message: 'Hello', options: { attachmentsid: '77' } }]);
        expect(uploads.files).toEqual(['tweet']);
        expect(await AddonModForumOffline.getDiscussionReplies(DISCUSSION)).toEqual([]);
        // The row is gone from the table, but the copy in `row` still names its folder and counts
        // its file. An empty result thus shows that the folder was removed too.
        expect(await AddonModForumOffline.getFiles(row)).toEqual([]);
    });

    test('A large file that is still being stored when the saved ones arrive is sent with them', async () => {
        const [bird, film] = [
            await CoreFile.writeFile('tmp/bird.txt', 'tweet'),
            await CoreFile.writeFile('tmp/film.txt', 'fly'),
        ];
        await offline(() => reply('Hello', [bird]));
        const saved = await AddonModForumOffline.getFiles(
            (await AddonModForumOffline.getDiscussionReplies(DISCUSSION))[0],
        );
        // Not awaited yet, so that the next reply is stored while the sync is under way. Only
        // 'Look' may arrive as a post, although 'tweet' is uploaded twice: the first upload
        // belongs to a text that is replaced in the meantime.
        const syncing = syncWhileStoring(syncReplies);

        await reply('Look', [...(saved as FileEntry[]), film]);
        await syncing;
        expect(sent).toMatchObject([{ message: 'Look' }]);
        expect(uploads.files).toEqual(['tweet', 'tweet', 'fly']);
    });

    test('When only the receipt of a reply gets lost, it is not sent again', async () => {
        const answer = network.answer;
        // The server handles the request and adds the post, but the app gets no answer to it. For
        // the app this looks like a lost connection, so the reply goes on waiting although the
        // site has it.
        network.answer = request => {
            void server.answer(request);

            return request.body['wsfunction'] === 'mod_forum_add_discussion_post' ? undefined : answer(request);
        };
        expect(await reply('Only once, please')).toBe(false);
        expect(sent).toHaveLength(1);

        network.answer = answer;
        await syncReplies();
        expect(sent).toHaveLength(1);
        expect(await AddonModForumOffline.getDiscussionReplies(DISCUSSION)).toEqual([]);
    });

    test.each([
        { becomes: 'changed', act: () => offline(() => reply('Hello', [], 9)), expected: ['Hello'] },
        { becomes: 'deleted', act: () => discard(), expected: ['Deleted'] },
        {
            becomes: 'deleted',
            act: async () => {
                // Parent 1 is the id that 'Helo' has just got as the first post, which makes this
                // an answer to it. The text on the site must then stay as it is.
                sent.push({ parent: 1, message: 'Hi Ana', options: {} });
                await discard();
            },
            // The answer of somebody else would be gone as well.
            expected: ['Helo', 'Hi Ana'],
        },
    ])(
        'A reply that is $becomes on its way is so on the site, unless it is answered: $expected',
        async ({ act, expected }) => {
            // Answers post 9, not the default 1. The reply itself gets id 1, so with the default
            // it would appear as an answer to itself.
            await offline(() => reply('Helo', [], 9));
            network.answer = async request => {
                // The order matters: the server takes the post first, then the user changes or
                // deletes it, and only then does the app get the id. The sync has to notice that
                // the row is no longer the one it sent.
                const answer = server.answer(request);
                if (request.body['wsfunction'] === 'mod_forum_add_discussion_post') {
                    await act();
                }

                return answer;
            };
            await syncReplies();
            expect(sent.map(({ message }) => message)).toEqual(expected);
            expect(await AddonModForumOffline.getDiscussionReplies(DISCUSSION)).toEqual([]);
        },
    );

    // Harder than the case before, as the app has no id for the post. It must find it on the site
    // before it can correct or delete it, and after a deletion there is not even a row that waits.
    // A second entry in `sent` would mean that the reply was sent anew.
    test.each([
        { becomes: 'changed', act: () => offline(() => reply('Hello', [], 9)), expected: 'Hello' },
        { becomes: 'deleted', act: () => discard(), expected: 'Deleted' },
    ])('So is one with a file that is $becomes after its receipt got lost', async ({ act, expected }) => {
        network.answer = request => {
            const answer = server.answer(request);

            return request.body['wsfunction'] === 'mod_forum_add_discussion_post' ? undefined : answer;
        };
        expect(await reply('Helo', [await CoreFile.writeFile('tmp/bird.txt', 'tweet')], 9)).toBe(false);
        await act();

        network.answer = server.answer;
        await syncReplies();
        expect(sent.map(({ message }) => message)).toEqual([expected]);
    });

    test('A discussion for several groups is started in each, whatever becomes of the others', async () => {
        expect(await start('Hi', [FORUM_ALL_PARTICIPANTS])).toMatchObject({ ids: [1], isWaiting: false });

        expect(await offline(() => start('Hi all', [11, 12]))).toMatchObject({ ids: [], isWaiting: true });
        await AddonModForumSync.syncItem(AddonModForumSync.getForumSyncId(FORUM));
        expect(sent).toMatchObject([
            { parent: 1, options: { discussionsubscribe: '1' } },
            { parent: -11, message: 'Hi all' },
            { parent: -12, message: 'Hi all' },
        ]);

        // Three posts are there already, so group 11 gets id 4. One group that accepts is enough
        // for the call to resolve; with group 13 alone it rejects, as the next line checks.
        expect(await start('Hi again', [11, 13])).toEqual({ ids: [4], isWaiting: false, isRefusedSomewhere: true });
        await expect(start('Hi again', [13])).rejects.toThrow('Not here');
        expect(sent).toHaveLength(4);

        const refused = await AddonModForumOffline.getNewDiscussions(FORUM);
        expect(refused).toMatchObject([{ groupid: 13 }, { groupid: 13 }]);
        // Both refused rows would otherwise wait on and turn up in later tests of the same forum.
        await Promise.all(refused.map(row => AddonModForumOffline.delete(row)));
    });

    test('What was typed when the app ended comes back for a new discussion, once the site has the one that waited', async () => {
        await offline(() => start('Hi', [FORUM_ALL_PARTICIPANTS]));
        const [{ timecreated }] = await AddonModForumOffline.getNewDiscussions(FORUM);
        // The form of a waiting discussion is named after the time of its row, so the name has to
        // be worked out before the sync removes that row. `findDraft` then asks for the form of a
        // new discussion, which has no time.
        const earlier = getFormName(timecreated);
        await CoreEditorOffline.saveDraft('module', 90, `id_${earlier}`, undefined, 'app', 'Hi all');
        const findDraft = () =>
            nameDraft(app.injector.get(DestroyRef), ['module', 90, getFormName(), undefined], siteId);
        await AddonModForumSync.syncItem(AddonModForumSync.getForumSyncId(FORUM));

        expect(await findDraft()).toBe(earlier);
    });

    // A discussion's folder is named after its `timecreated`, and the rows of several groups get
    // consecutive times: 1000 and 1001 give `newdisc_1000` and `newdisc_1001`. Removing the files
    // of group 11 thus leaves those of group 13.
    test('A discussion keeps its files until all groups have it', async () => {
        const files = [await CoreFile.writeFile('tmp/map.txt', 'here')];
        await offline(() => AddonModForum.addNewDiscussion({ ...common, message: 'Hi', files }, [11, 13]));
        await AddonModForumSync.syncItem(AddonModForumSync.getForumSyncId(FORUM));

        const [refused, ...others] = await AddonModForumOffline.getNewDiscussions(FORUM);
        expect([refused.groupid, others]).toEqual([13, []]);
        expect(await AddonModForumOffline.getFiles(refused)).toMatchObject([{ name: 'map.txt' }]);
        await AddonModForumOffline.delete(refused);
    });

    test('A discussion that is refused in all groups is shown once, and sent again to each of them', async () => {
        await offline(() => start('Boots', [11, 12]));
        const add = vi.spyOn(server.functions, 'mod_forum_add_discussion');
        add.mockReturnValue({ exception: 'core_exception', errorcode: 'locked', message: 'Not now' });
        // Restored even if the sync fails, since `beforeEach` does not reset the server's
        // functions. `sendAgain` below needs the real one to get the posts accepted.
        await AddonModForumSync.syncItem(AddonModForumSync.getForumSyncId(FORUM)).finally(() => add.mockRestore());

        const works = await CoreRefusedWork.getAll(siteId);
        expect(works).toMatchObject([{ text: '<h3>Hello</h3>Boots', reason: 'Not now' }]);
        await AddonModForumSync.sendAgain(works[0].rows, siteId);
        expect(sent.map(({ parent }) => -parent).sort()).toEqual([11, 12]);
    });

    test('A text whose files can’t be read waits, and the user hears why', async () => {
        await offline(async () => reply('Look', [await CoreFile.writeFile('tmp/bird.txt', 'tweet')]));
        const [row] = await AddonModForumOffline.getDiscussionReplies(DISCUSSION);
        // Takes the files away behind the row's back: its options still count one stored file. The
        // text must not be sent without it.
        await CoreFile.removeDir(`${CoreFile.getUnsentFolder(siteId)}/offlineforum`);
        await syncReplies();

        expect(sent).toEqual([]);
        expect(await CoreRefusedWork.getAll(siteId)).toMatchObject([{ reason: 'The file was not found.' }]);
        await AddonModForumOffline.delete(row);
    });

    test('A discussion for several groups waits as one, and is corrected in all of them at once', async () => {
        const file = await CoreFile.writeFile('tmp/map.txt', 'here');
        // Without `rows`, `timecreated` is undefined and the current time is used. With them, the
        // new text takes over the time of the first row, and `rows` tells which ones it replaces.
        const write = (message: string, files: FileItem[], rows: ForumOfflineDiscussionRow[] = []) =>
            offline(() =>
                AddonModForum.addNewDiscussion(
                    { ...common, message, files, timecreated: rows.at(0)?.timecreated },
                    [11, 12],
                    undefined,
                    rows,
                ),
            );
        const readAll = async () => joinGroups(await AddonModForumOffline.getNewDiscussions(FORUM));

        await write('We met at the weir', [file]);
        await offline(() => start('Another one', [11]));
        const [rows, ...others] = await readAll();
        // Two entries: the first joins the rows of groups 11 and 12, the second is the lone
        // 'Another one'. The same numbers after the correction show that rows were replaced, not
        // added.
        expect([rows.length, others.length]).toEqual([2, 1]);

        await write('We meet at the weir', await AddonModForumOffline.getFiles(rows[0]), rows);
        expect((await readAll()).map(({ length }) => length)).toEqual([2, 1]);

        await AddonModForumSync.syncItem(AddonModForumSync.getForumSyncId(FORUM));
        const get = (group: number) => sent.filter(({ parent }) => parent === -group).map(({ message }) => message);
        expect(get(12)).toEqual(['We meet at the weir']);
        expect(get(11).sort()).toEqual(['Another one', 'We meet at the weir']);
        expect(uploads.files).toEqual(['here', 'here']);
        // `allGroups` only joins rows on the device and must not reach the site as an option.
        expect(sent.flatMap(({ options }) => Object.keys(options))).not.toContain('allGroups');
    });

    test('Discussions that wait come first in the list, also when the site cannot be asked', async () => {
        const source = new AddonModForumDiscussionsSource(7, 50);
        const getPaths = (): string[] => (source.getItems() ?? []).map(item => source.getItemPath(item));
        source.forum = { id: FORUM, cmid: 50, type: 'general' } as ForumRecord;
        const [{ timecreated }] = await offline(async () => {
            await start('First', [FORUM_ALL_PARTICIPANTS]);

            return AddonModForumOffline.getNewDiscussions(FORUM);
        });

        // No answer at all and an error of the server must lead to the same list: the entry for a
        // new discussion, then the one that waits, with the error flag set.
        for (const answer of [undefined, { status: 500 }]) {
            network.answer = () => answer;
            await source.reload();
            expect([getPaths(), source.errorLoadingDiscussions]).toEqual([['new/0', `new/${timecreated}`], true]);
        }

        network.answer = server.answer;
        server.functions['mod_forum_get_forum_discussions_paginated'] = () => ({
            discussions: [{ discussion: 5, userid: ME }],
        });
        await source.reload();
        expect([getPaths(), source.errorLoadingDiscussions]).toEqual([['new/0', `new/${timecreated}`, '5'], false]);
    });

    test('A discussion that has moved to the next page since is in the list once', async () => {
        const source = new AddonModForumDiscussionsSource(7, 51);
        source.forum = { id: FORUM + 1, cmid: 51, type: 'general' } as ForumRecord;
        let onSite = Array.from({ length: 25 }, (_, index) => index + 1);
        server.functions['mod_forum_get_forum_discussions_paginated'] = ({ page }: Record<string, string>) => ({
            discussions: onSite
                .slice(Number(page) * 20, (Number(page) + 1) * 20)
                .map(discussion => ({ discussion, userid: ME })),
        });

        await source.load();
        // Page 0 held 1 to 20. With 26 in front, everything moves by one, and page 1 now holds 20
        // to 25. The list must drop the second 20, and 26 stays out because page 0 is not read
        // again.
        onSite = [26, ...onSite];
        await source.load();
        expect(source.getItems()?.map(item => source.getItemPath(item))).toEqual([
            'new/0',
            ...Array.from({ length: 25 }, (_, index) => String(index + 1)),
        ]);
    });

    test('What was sent in the background can be read without a connection, in a forum that was seen before', async () => {
        const forumid = FORUM + 2;
        const list = vi.fn(({ page }: Record<string, string>) => ({
            discussions: page === '0' ? sent.map((_, index) => ({ discussion: index + 1, userid: ME })) : [],
        }));
        server.functions['mod_forum_get_forum_discussions_paginated'] = list;
        const options = { readingStrategy: ReadingStrategy.ONLY_CACHE };
        const readStored = async (discussion: number): Promise<string[]> =>
            (await AddonModForum.getDiscussionPosts(discussion, options)).posts.map(({ message }) => message);

        // Stores the still empty list, which makes this a forum that was seen before.
        await AddonModForum.getDiscussions(forumid);
        await offline(() => AddonModForum.addNewDiscussion({ ...common, forumid, message: 'Hi', options: {} }, [0]));
        await AddonModForumSync.syncItem(AddonModForumSync.getForumSyncId(forumid));
        // The lists are refreshed after the sync without anyone waiting for it, hence the repeated
        // attempts. While the stored list is empty, taking its first element throws, and `waitFor`
        // tries again.
        await vi.waitFor(async () => {
            const [{ discussion }] = (await AddonModForum.getDiscussions(forumid, options)).discussions;
            expect(await readStored(discussion)).toEqual(['<p>Hi</p>']);
        });
        // Once for the first visit and once after sending. The attempts above read only the cache
        // and add no calls.
        expect(list).toHaveBeenCalledTimes(2);

        await AddonModForum.getDiscussionPosts(DISCUSSION);
        await offline(() => reply('Bye'));
        await syncReplies();
        // `toContain`, because the server lists 'Hi' in this discussion as well.
        await vi.waitFor(async () => expect(await readStored(DISCUSSION)).toContain('<p>Bye</p>'));
    });
});

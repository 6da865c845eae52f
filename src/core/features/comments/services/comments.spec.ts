/*
 * Tests comments from writing to syncing, counting and showing them, against a fake site that
 * keeps its comments in the variable onSite. The fake functions read and change that list as calls
 * come in, so a test can fill it first and then check what arrived. Being offline, a broken site
 * and lost answers are played by replacing the network check or the network's answer. State is
 * shared by all tests, so it is reset before each one, and a test that goes offline has to restore
 * the connection itself.
 */
import { NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreNetwork } from '@core/services/network';
import { CoreRefusedWork, type RefusedWork } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreTextUtils } from '@core/services/utils/text';
import { Router } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../../testing/unit/account';
import type { FakeAnswer, SentRequest } from '../../../../testing/unit/network';
import { render } from '../../../../testing/unit/render';
import type { CommentList } from '../classes/comment-list';
import { CoreCommentsViewerPage } from '../pages/viewer/viewer';
import { CoreComments } from './comments';
import { CoreCommentsOffline } from './comments-offline';
import { CoreCommentsSync } from './comments-sync';
import { COMMENTS_DELETED_TABLE, COMMENTS_OFFLINE_SITE_SCHEMA, COMMENTS_TABLE } from './database/comments';
import type { CommentEntry, CommentItem } from './types';

const ADD = 'core_comment_add_comments';
const DELETE = 'core_comment_delete_comments';
/**
 * Has to be the id of the account that signs in, because the search for a comment already sent
 * looks only at the user's own.
 */
const ME = 3;
const ENTRY: CommentItem = { contextlevel: 'module', instanceid: 12, component: 'mod_data', itemid: 5, area: 'entry' };

describe('Comments', () => {
    const { app, network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [COMMENTS_OFFLINE_SITE_SCHEMA], multi: true },
        provideRouter([{ path: '**', children: [] }]),
    ]);

    /** What the site has, newest first. */
    let onSite: CommentEntry[];
    // When false, the fake site leaves the count out of its answer, and the app has to work with
    // the pages alone.
    let tellsCount: boolean;

    const comment = (content: string, id: number, userid = ME): CommentEntry => ({
        id,
        content,
        userid,
        timecreated: Math.round(Date.now() / 1000),
        fullname: 'Ana',
    });
    const refuse = (errorcode: string): object => ({ exception: 'core_exception', errorcode, message: 'Be kind' });
    const getTexts = (): string[] => onSite.map(({ content }) => content);
    const countCalls = (name: string): number =>
        network.requests.filter(({ body }) => body['wsfunction'] === name).length;
    // Returns the spy, and the connection is back only when the caller restores it.
    const goOffline = (): { mockRestore(): void } => vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
    // Only the area can differ from ENTRY; other fields of a given item are ignored. True means
    // that the site has the comment, false that it waits.
    const write = async (text: string, { area } = ENTRY): Promise<boolean> =>
        !!(await CoreComments.addComment(
            text,
            ENTRY.contextlevel,
            ENTRY.instanceid,
            ENTRY.component,
            ENTRY.itemid,
            area,
        ));
    const remove = (id: number): Promise<boolean> => CoreComments.deleteComment({ ...ENTRY, id });
    // Checks that the comment was really kept, so that a test can't go on with one that was sent
    // by mistake.
    const writeOffline = async (text: string, item = ENTRY): Promise<void> => {
        const offline = goOffline();
        expect(await write(text, item)).toBe(false);
        offline.mockRestore();
    };
    /** Answers calls of one function in another way. */
    const interfere = (name: string, handle: (request: SentRequest) => FakeAnswer | undefined): void => {
        // Other functions still reach the fake server. If the handler returns undefined, the app
        // gets no answer. The setup before each test takes this away again.
        network.answer = request => (request.body['wsfunction'] === name ? handle(request) : server.answer(request));
    };

    beforeAll(async () => {
        Object.assign(server.functions, {
            // Pages start at 0 and hold 15 comments, so page 1 gives those at index 15 to 29.
            core_comment_get_comments: ({ page }: Record<string, string>) => ({
                comments: onSite.slice(Number(page) * 15, (Number(page) + 1) * 15),
                ...(tellsCount && { count: onSite.length }),
                canpost: true,
            }),
            [ADD]: (parameters: Record<string, string>) => {
                const content = parameters['comments[0][content]'];
                // This word stands for whatever a site may refuse.
                if (content.includes('stupid')) {
                    return refuse('unkind');
                }
                // New ones go to the front, as the list is kept newest first. With two comments
                // there, the next gets id 102, clear of the small ids that tests choose.
                onSite.unshift(comment(content, onSite.length + 100));

                return [onSite[0]];
            },
            [DELETE]: (parameters: Record<string, string>) => {
                const id = Number(parameters['comments[0]']);
                // An unknown id is refused just as if somebody else had deleted the comment
                // before.
                if (!onSite.some(comment => comment.id === id)) {
                    return refuse('invalidrecord');
                }
                onSite = onSite.filter(comment => comment.id !== id);

                return null;
            },
        });
        // Signs in once for all tests, after the fake functions are in place.
        await signIn();
    });

    beforeEach(async () => {
        const site = CoreSites.getRequiredCurrentSite();

        // Also drops the recorded requests, so countCalls sees just those of the running test.
        [onSite, tellsCount, network.requests, network.answer] = [[], true, [], server.answer];
        // Without this, answers cached by an earlier test or its waiting rows would show up in the
        // next one.
        await Promise.all([
            site.invalidateWsCache(),
            ...[COMMENTS_TABLE, COMMENTS_DELETED_TABLE, 'sync'].map(table => site.getDb().deleteRecords(table)),
        ]);
    });

    test('What is typed arrives as it was typed, and is read back', async () => {
        expect(await CoreComments.getComments('module', 12, 'mod_data', 5, 'entry')).toMatchObject({ comments: [] });

        expect(await write('1 <b and c> 2\nnext "line"')).toBe(true);
        expect(await CoreCommentsOffline.getComments(ENTRY)).toEqual([]);

        const { comments } = await CoreComments.getComments('module', 12, 'mod_data', 5, 'entry');
        // The text is compared after parsing: the angle brackets are still text and no element,
        // and the line break has become a br.
        expect(CoreTextUtils.convertToElement(comments[0].content).innerHTML).toBe(
            '1 &lt;b and c&gt; 2<br>next "line"',
        );
    });

    test('Without a connection, comments and deletions wait, and go once in their order', async () => {
        const events: object[] = [];
        const listener = CoreEvents.on('core_comments_autom_synced', data => void events.push(data));
        onSite = [comment('Old', 1), comment('Older', 2)];

        await writeOffline('Hi');
        await writeOffline('Hello');
        // Another area makes another sync id, so this comment has to stay behind when ENTRY is
        // synced.
        await writeOffline('Elsewhere', { ...ENTRY, area: '' });
        const offline = goOffline();
        expect(await remove(1)).toBe(false);
        await remove(2);
        // Only the wish to delete comment 1 is left, so "Older" has to survive the sync.
        await CoreCommentsOffline.undoDeleteComment(2);
        offline.mockRestore();

        // Two syncs of the same item at once must act as one, or "Hi" and "Hello" would be sent
        // twice.
        await Promise.all([CoreCommentsSync.syncComments(ENTRY), CoreCommentsSync.syncComments(ENTRY)]);
        // Newest first: "Hi" was written and sent before "Hello", and "Old" is gone.
        expect(getTexts()).toEqual(['Hello', 'Hi', 'Older']);
        // One event for both calls, and none for the other area.
        expect(events).toMatchObject([{ componentName: 'mod_data', itemId: 5, area: 'entry', warnings: [] }]);

        await CoreCommentsSync.syncSite(CoreSites.getCurrentSiteId(), true);
        expect(getTexts()).toEqual(['Elsewhere', 'Hello', 'Hi', 'Older']);
        // "Hi", "Hello" and "Elsewhere" make three, so nothing was sent again by the second sync.
        expect(countCalls(ADD)).toBe(3);
        listener.off();
    });

    test('What was sent is there when the connection ends right after it', async () => {
        const read = () => CoreComments.getComments('module', 12, 'mod_data', 5, 'entry');
        onSite = [comment('Old', 1)];
        // Fills the cache with the old state, which would come back below if writing didn't renew
        // it.
        await read();
        await write('New');

        const offline = goOffline();
        expect(await read()).toMatchObject({ comments: [{ content: 'New' }, { content: 'Old' }], count: 2 });
        offline.mockRestore();
    });

    test('What was sent in the background is there without a connection', async () => {
        const read = () => CoreComments.getComments('module', 12, 'mod_data', 5, 'entry');
        onSite = [comment('Old', 1)];
        await read();
        await writeOffline('New');
        const readings = vi.spyOn(server.functions, 'core_comment_get_comments');
        await CoreCommentsSync.syncComments(ENTRY);
        // The reading after a sync runs in the background. The connection may end only once its
        // request has gone out, or there would be nothing to store.
        await vi.waitFor(() => expect(readings).toHaveBeenCalledOnce());

        const offline = goOffline();
        // Tried repeatedly, since the answer may reach the cache a moment after the request was
        // seen.
        await vi.waitFor(async () =>
            expect((await read()).comments.map(({ content }) => content)).toEqual(['New', 'Old']),
        );
        offline.mockRestore();
    });

    test('A broken site keeps it waiting; when only its receipt gets lost, it is not sent again', async () => {
        // The same text from user 4 must not pass for the comment that is about to be sent.
        onSite = [comment('Yes', 1, 4)];
        interfere(ADD, () => ({ status: 503 }));
        expect(await write('Yes')).toBe(false);
        expect(await CoreCommentsOffline.getComments(ENTRY)).toMatchObject([{ content: 'Yes' }]);

        // The server carries out the request, but its answer never reaches the app, so the sync
        // fails although the comment is there.
        interfere(ADD, request => {
            server.answer(request);

            return undefined;
        });
        await expect(CoreCommentsSync.syncComments(ENTRY)).rejects.toThrow();
        expect(getTexts()).toEqual(['Yes', 'Yes']);

        // Many others write meanwhile.
        onSite.unshift(...Array.from({ length: 50 }, (_, index) => comment(`No ${index}`, 200 + index, 4)));
        // With 50 newer comments before it, the own "Yes" is at index 50, on the fourth page of
        // 15. A search of the first page alone would miss it and send the comment again.
        network.answer = server.answer;
        await CoreCommentsSync.syncComments(ENTRY);
        // One is from user 4 and one is the user's own. A third would have been sent twice.
        expect(getTexts().filter(text => text === 'Yes')).toHaveLength(2);
        expect(await CoreCommentsOffline.getComments(ENTRY)).toEqual([]);
    });

    test('A refused one is back in the form of who waits, and stays with the reason when that happens later', async () => {
        const getRefused = (): Promise<RefusedWork[]> => CoreRefusedWork.getAll(CoreSites.getCurrentSiteId());
        // The writer is still there and gets the error directly, so nothing is kept as refused
        // work.
        await expect(write('How stupid')).rejects.toThrow('Be kind');
        expect(await getRefused()).toEqual([]);

        // Here the refusal comes during a sync. The comment no longer waits, and is kept with its
        // escaped text and the site's reason.
        await writeOffline('stupid <thing>');
        await CoreCommentsSync.syncComments(ENTRY);
        expect(await CoreCommentsOffline.getComments(ENTRY)).toEqual([]);
        expect(await getRefused()).toMatchObject([{ text: 'stupid &lt;thing&gt;', reason: 'Be kind' }]);
    });

    test('A refused one leaves the list at once, however slow the site is: the notice has it', async () => {
        const offline = goOffline();
        await write('stupid');
        await Router.navigateByUrl('/?contextLevel=module&instanceId=12&componentName=mod_data&itemId=5&area=entry');
        const page = app.injector.get(NgZone).run(() => render(app, CoreCommentsViewerPage));
        const { list } = page.instance as unknown as { list: CommentList };
        // The page has to show the waiting comment first, or the empty list below would prove
        // nothing.
        await vi.waitFor(() => expect(list.waiting).toHaveLength(1));
        offline.mockRestore();

        // This promise never settles, so no reading from the site can update the list. The comment
        // can leave only through the event about refused work.
        const reading = vi.spyOn(CoreComments.instance, 'getComments').mockReturnValue(new Promise(() => undefined));
        await CoreCommentsSync.syncComments(ENTRY);
        // The spy is taken away even if the wait fails, or later tests would hang on it.
        await vi.waitFor(() => expect(list.waiting).toEqual([])).finally(() => reading.mockRestore());
        page.destroy();
    });

    test('Unsent words are the same in two tabs of the menu', async () => {
        await Router.navigateByUrl('/?contextLevel=module&instanceId=12&componentName=mod_data&itemId=6&area=entry');
        // Both pages are open at the same time, as the second finds the draft only while the first
        // is among the open pages.
        const [first, second] = [1, 2].map(() =>
            app.injector.get(NgZone).run(() => render(app, CoreCommentsViewerPage)),
        );

        first.instance['draft'].change('First');
        expect(second.instance['draft'].text).toBe('First');
        first.destroy();
        second.destroy();
    });

    test('Deleting what somebody else has deleted already is no failure', async () => {
        // The site is empty, so it refuses id 77 as unknown. That still counts as deleted, and no
        // wish is left waiting.
        expect(await remove(77)).toBe(true);
        expect(await CoreCommentsOffline.getDeletedComments(ENTRY)).toEqual([]);
    });

    describe('counted', () => {
        const count = (itemId: number): Promise<string> => CoreComments.getCommentsCount('module', 12, 'x', itemId);
        const fill = (length: number): void => {
            onSite = Array.from({ length }, (_, id) => comment('Hi', id));
        };

        test('are as many as the site says', async () => {
            fill(20);
            expect(await count(1)).toBe('20');
        });

        test('are "many" where the site shows only pages', async () => {
            tellsCount = false;
            fill(3);
            expect(await count(1)).toBe('3');
            // The page of 15 is full and no count comes with it, so the app can say only that
            // there are more than 14. The three comments above don't fill a page and are counted
            // exactly.
            fill(20);
            expect(await count(2)).toBe('14+');

            network.requests = [];
            // An item not asked for yet, so no cached answer helps. One request has to be enough
            // to tell "many".
            expect(await count(3)).toBe('14+');
            expect(countCalls('core_comment_get_comments')).toBe(1);
        });

        test('are unknown without an answer', async () => {
            // No answer comes at all, and the count is then "-1" where an error might be expected.
            network.answer = () => undefined;
            expect(await count(9)).toBe('-1');
        });
    });
});

/*
 * Follows a player's messages from keepTracking through what waits on the device to a simulated
 * site, and back again. That site keeps its scores and one state in variables which the tests
 * read; connect and cut decide whether requests are answered, and sync sends what waits. All tests
 * share one signed-in site and its storage. Only the scores and the state are reset between them,
 * so what one test leaves waiting is still there in the next.
 */
import { CoreConstants, type DownloadStatus } from '@core/constants';
import { SITE_SCHEMA } from '@core/features/xapi/services/database/xapi';
import { CoreXAPI } from '@core/features/xapi/services/xapi';
import { CoreXAPIOffline } from '@core/features/xapi/services/xapi-offline';
import type { XAPIStatement } from '@core/features/h5p/classes/played-content';
import type { CoreSite } from '@core/classes/site/site';
import { CoreFilepool } from '@core/services/filepool';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { H5P_MESSAGE_ACTIONS, H5P_MESSAGE_CONTEXT, H5P_STATE_ID, H5P_TRACK_COMPONENT } from '@core/site-protocol/h5p';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../../testing/unit/account';
import { AddonModH5PActivitySync } from './h5pactivity-sync';
import { downloadPackage } from './download-package';
import { keepTracking } from './keep-tracking';
import type { H5PActivityRecord } from './types';

describe('What players tell of their users', () => {
    const { network, server, signIn } = useAccounts([
        { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
    ]);
    // The same object goes along with each message, so a test that changes isStateKept has to set
    // it back.
    const about = { instanceId: 7, courseId: 3, contextId: 55, name: 'Reeds', isStateKept: true };
    const key = { component: H5P_TRACK_COMPONENT, itemId: 55, stateId: H5P_STATE_ID };

    /** What the site has: scores and the last state. */
    let scores: number[];
    let state: string | undefined;

    /** What arrived there last. */
    let sent: unknown;
    let site: CoreSite;
    let lastRecord = 0;

    const connect = (): void => void (network.answer = server.answer);
    // A request that gets undefined for an answer counts as one without a connection.
    const cut = (): void => void (network.answer = () => undefined);
    // Each message gets a new id unless the test gives one. Giving the same id twice plays a
    // message that is delivered again.
    const tell = (data: object, id = String(++lastRecord)): Promise<void> =>
        keepTracking({ id, siteId: site.getId(), about, data: { context: H5P_MESSAGE_CONTEXT, ...data } });
    const finish = (raw: number, contextId = 55, id?: string, url = site.getURL()): Promise<void> =>
        tell(
            {
                action: H5P_MESSAGE_ACTIONS.POST_STATEMENTS,
                statements: [
                    {
                        object: { id: `${url}/xapi/activity/${contextId}` },
                        result: { score: { raw, max: 9 } },
                    },
                ],
            },
            id,
        );
    const stop = (stateData: string): Promise<void> =>
        tell({
            action: H5P_MESSAGE_ACTIONS.POST_STATE,
            activityId: `${site.getURL()}/xapi/activity/55`,
            stateData,
        });
    const sync = () => AddonModH5PActivitySync.syncItem(7, site.getId());

    beforeAll(async () => {
        Object.assign(server.functions, {
            core_xapi_statement_post: ({ requestjson }: Record<string, string>) => {
                sent = JSON.parse(requestjson);
                scores.push((sent as XAPIStatement[])[0].result!.score!.raw!);

                return [true];
            },
            core_xapi_post_state: ({ stateData }: Record<string, string>) => {
                state = stateData;

                return true;
            },
            // The state is itself JSON text and is encoded once more here. getState takes off that
            // one layer, so the tests get "little" back with its quotes.
            core_xapi_get_state: () => (state === undefined ? null : JSON.stringify(state)),
            // The attempts are made from the scores that have arrived, with the ids 1, 2, 3 in
            // their order, so they show what the site really has. Their time is worked out anew
            // for each request and rounded up to a full second, so it is never before the present
            // moment.
            mod_h5pactivity_get_attempts: () => ({
                usersattempts: [
                    {
                        userid: 1,
                        attempts: scores.map((rawscore, index) => ({
                            id: index + 1,
                            rawscore,
                            maxscore: 9,
                            timecreated: Math.ceil(site.clock.now() / 1000),
                        })),
                    },
                ],
            }),
        });
        site = await signIn();
    });

    beforeEach(() => {
        scores = [];
        state = undefined;
    });

    test('Results reach the site once and in their order, though a receipt gets lost and two are equal', async () => {
        cut();
        await finish(3);
        // The site's own player may write its address in another way.
        await finish(3, 55, undefined, site.getURL().replace('https://', 'http://www.'));
        await finish(5, 55, 'twice');
        await finish(5, 55, 'twice');
        await expect(sync()).rejects.toThrow();
        expect(scores).toEqual([]);

        // The site does its work before the answer is dropped: the score is recorded, but the
        // device doesn't learn of it. The order of these two steps is what makes this a lost
        // receipt and not a lost request.
        network.answer = request => {
            const answer = server.answer(request);

            return request.body['wsfunction'] === 'core_xapi_statement_post' ? undefined : answer;
        };
        await expect(sync()).rejects.toThrow();
        expect(scores).toEqual([3]);

        connect();
        await sync();
        // The first 3 isn't sent again although its receipt was lost. The second 3 has an id of
        // its own and counts as another result, while the two messages called twice make a single
        // 5.
        expect(scores).toEqual([3, 3, 5]);
    });

    test('A result that fails to be sent is announced as waiting', async () => {
        // The listener has to be there before the result is told, or an announcement made during
        // finish would be missed.
        const announced = new Promise(resolve => CoreEvents.once('addon_mod_h5pactivity_tracking_waits', resolve));
        cut();
        await finish(3);
        await expect(announced).resolves.toMatchObject({ instanceId: 7 });

        connect();
        await sync();
        expect(scores).toEqual([3]);
    });

    test('Results for another activity are passed over, and states that the site wants from nobody', async () => {
        connect();
        const about55 = { object: { id: `${site.getURL()}/xapi/activity/55?subContentId=a` }, result: { score: {} } };
        const about56 = { object: { id: `${site.getURL()}/xapi/activity/56` } };
        // Two of the four remain. An address with a subContentId still belongs to activity 55,
        // while 56 and null are dropped; equal statements within one message are both kept.
        await tell({ action: H5P_MESSAGE_ACTIONS.POST_STATEMENTS, statements: [about55, about56, null, about55] });
        await sync();
        expect(sent).toEqual([about55, about55]);

        // None of the next four messages may leave work behind: a result for context 56, a state
        // for an address elsewhere, a message without the H5P context, and a state while
        // isStateKept is false.
        await finish(3, 56);
        await tell({ action: H5P_MESSAGE_ACTIONS.POST_STATE, activityId: 'https://other.example/55', stateData: 'x' });
        await keepTracking({ id: 'other', siteId: site.getId(), about, data: { statements: [] } });
        about.isStateKept = false;
        await stop('"half"');
        about.isStateKept = true;
        expect(await AddonModH5PActivitySync.hasWork(7, site.getId())).toBe(false);
    });

    test.each<[string, DownloadStatus, number, string | undefined]>([
        ['stay when it is the one that was taken off the device', CoreConstants.NOT_DOWNLOADED, -1, '"half"'],
        ['go when the site has replaced it since', CoreConstants.NOT_DOWNLOADED, 1, undefined],
        ['go when the device has an older one', CoreConstants.OUTDATED, -1, undefined],
    ])('Answers that wait for the site while a package is downloaded %s', async (_, status, age, expected) => {
        const activity = { context: 55, coursemodule: 9 } as H5PActivityRecord;
        // The row of the table decides what the device is said to have, and no file is really
        // downloaded.
        vi.spyOn(CoreFilepool.instance, 'getFileStateByUrl').mockResolvedValue(status);
        vi.spyOn(CoreFilepool.instance, 'downloadUrl').mockResolvedValue('');
        cut();
        await stop('"half"');

        // Ten seconds before or after now, in whole seconds: if it is 1000, an age of -1 gives 990
        // and an age of 1 gives 1010. The waiting answer was stored in between. In the last row
        // the package is older than the answer too, so there the status alone makes the answer go.
        const timemodified = Math.floor(site.clock.now() / 1000) + 10 * age;
        await downloadPackage(activity, { fileurl: `${site.getURL()}/reeds.h5p`, timemodified }, site.getId());
        const waiting = await CoreXAPIOffline.getState(key.component, key.itemId, key.stateId, site.getId());
        expect(waiting?.statedata).toBe(expected);
    });

    test('The last state counts: the one that waits here, and then that of the site', async () => {
        connect();
        state = '"little"';
        // This works only if no state waits from earlier tests, since a waiting one would come
        // first. The last row of the table above has removed its own.
        expect(await CoreXAPI.getState(key, {}, site.getId())).toBe('"little"');
        cut();
        await stop('"half & more"');
        await stop('"nearly all"');
        expect(await CoreXAPI.getState(key, {}, site.getId())).toBe('"nearly all"');

        connect();
        // Sending must also renew what the device remembers of the site's state. Otherwise the
        // read without a connection at the end would give "little", which was the last state
        // fetched from there.
        await sync();
        expect(state).toBe('"nearly all"');
        expect(await AddonModH5PActivitySync.hasWork(7, site.getId())).toBe(false);

        // Nobody has read it again since.
        cut();
        expect(await CoreXAPI.getState(key, {}, site.getId())).toBe('"nearly all"');
    });
});

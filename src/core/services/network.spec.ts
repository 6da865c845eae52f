/*
 * Checks what CoreNetwork concludes from the kind of connection, and when it emits. A stub stands
 * in for the native network: `change` sets the kind that it reports and then emits, which makes
 * the service ask for the kind again. The service keeps its last kind, so the order of the changes
 * matters.
 */
import { Subject } from 'rxjs';
import { useApp } from '../../testing/unit/app';
import { CoreNativeNetwork, CoreNetworkConnection as Connection } from '../native/network';
import { CoreNetwork } from './network';

describe('CoreNetwork', () => {
    let connection = Connection.NONE;
    const onChange = new Subject<void>();
    useApp([{ provide: CoreNativeNetwork, useValue: { onChange, getConnection: () => connection } }]);

    const change = (to: Connection): void => {
        // Must come before the emission, as the service calls getConnection() while that runs.
        connection = to;
        onChange.next();
    };

    beforeAll(() => CoreNetwork.initialize());

    it.each([
        { kind: Connection.NONE, online: false, wifi: false, limited: false },
        { kind: Connection.WIFI, online: true, wifi: true, limited: false },
        { kind: Connection.ETHERNET, online: true, wifi: true, limited: false },
        { kind: Connection.CELL_4G, online: true, wifi: false, limited: true },
        { kind: Connection.UNKNOWN, online: true, wifi: false, limited: true },
    ])('knows what $kind means', ({ kind, online, wifi, limited }) => {
        change(kind);

        expect([CoreNetwork.isOnline(), CoreNetwork.isWifi(), CoreNetwork.isNetworkAccessLimited()]).toEqual([
            online,
            wifi,
            limited,
        ]);
    });

    it('tells about changes at once, and later about a connection that lasts', () => {
        vi.useFakeTimers();
        change(Connection.WIFI);
        const [changes, stable]: [boolean[], boolean[]] = [[], []];
        CoreNetwork.onChange().subscribe(() => changes.push(CoreNetwork.isOnline()));
        CoreNetwork.onConnectShouldBeStable().subscribe(() => stable.push(CoreNetwork.isOnline()));

        // The same kind again emits nothing, so three changes remain. Going offline after 1000 of
        // the 2000 milliseconds stops the timer, and nothing counts as stable.
        change(Connection.WIFI);
        change(Connection.NONE);
        change(Connection.WIFI);
        vi.advanceTimersByTime(1000);
        change(Connection.NONE);
        vi.advanceTimersByTime(60000);
        expect([changes, stable]).toEqual([[false, true, false], []]);

        // Both steps start the timer, but the second clears the first one's, so a single stable
        // connection follows.
        change(Connection.CELL);
        change(Connection.WIFI);
        vi.advanceTimersByTime(60000);
        expect([changes.length, stable]).toEqual([5, [true]]);

        // Going from Wi-Fi to mobile data is a change, but no gain, and starts no timer. The way
        // back does.
        change(Connection.CELL);
        vi.advanceTimersByTime(60000);
        expect(stable).toEqual([true]);
        change(Connection.WIFI);
        vi.advanceTimersByTime(60000);
        expect(stable).toEqual([true, true]);
        vi.useRealTimers();
    });
});

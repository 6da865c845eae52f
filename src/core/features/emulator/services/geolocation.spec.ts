/*
 * Checks the browser's position service against a faked `navigator.geolocation`. The fake keeps
 * the callbacks of each running watch in a map by id, so a test can play the browser by calling
 * them, and can read from the keys which watches still run. A fresh map and restored mocks keep
 * the tests apart.
 */
import { GeolocationMock } from './geolocation';

describe('the position of a browser', () => {
    let watches: Map<number, { success: PositionCallback; error?: PositionErrorCallback | null }>;

    beforeEach(() => {
        watches = new Map();
        vi.spyOn(navigator.geolocation, 'watchPosition').mockImplementation((success, error) => {
            const id = watches.size + 1;
            watches.set(id, { success, error });

            return id;
        });
        vi.spyOn(navigator.geolocation, 'clearWatch').mockImplementation(id => void watches.delete(id));
    });

    afterEach(() => {
        vi.restoreAllMocks();
    });

    it('watches once for each subscriber, until that one leaves', () => {
        const positions = new GeolocationMock().watchPosition();
        expect(watches.size).toBe(0);

        const first = vi.fn();
        const firstSubscription = positions.subscribe(first);
        // An error handler is needed here, as rxjs reports an error that no subscriber handles as
        // uncaught.
        positions.subscribe({ error: () => undefined });
        expect([...watches.keys()]).toEqual([1, 2]);

        const position = { coords: { latitude: 1 } } as GeolocationPosition;
        watches.get(1)?.success(position);
        expect(first.mock.calls).toEqual([[position]]);

        firstSubscription.unsubscribe();
        expect([...watches.keys()]).toEqual([2]);

        // An error ends the subscription, so its teardown clears the watch without an unsubscribe.
        watches.get(2)?.error?.({ code: 1, PERMISSION_DENIED: 1 } as GeolocationPositionError);
        expect(watches.size).toBe(0);
    });

    it("passes the browser's own errors on", async () => {
        const error = { code: 1, PERMISSION_DENIED: 1 } as GeolocationPositionError;
        vi.spyOn(navigator.geolocation, 'getCurrentPosition').mockImplementation((_, fail) => fail?.(error));

        await expect(new GeolocationMock().getCurrentPosition({ timeout: 1 })).rejects.toBe(error);
    });
});

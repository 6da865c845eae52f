/*
 * Checks which connection kind the mock reports for several shapes of `navigator.connection`, and
 * that a change event reaches its subscribers.
 */
import { CoreNetworkConnection as Connection } from '@core/native/network';
import { NetworkMock } from './network';

describe('the connection of a browser', () => {
    afterEach(() => void Reflect.deleteProperty(navigator, 'connection'));

    it.each([
        { info: undefined, expected: Connection.WIFI },
        { info: { type: 'wifi' }, expected: Connection.WIFI },
        { info: { type: 'cellular' }, expected: Connection.CELL },
        { info: { saveData: true }, expected: Connection.CELL },
    ])('$info counts as $expected', ({ info, expected }) => {
        const value = info && Object.assign(new EventTarget(), info);
        // Without `configurable`, the cleanup couldn't delete the property and the next case
        // couldn't define it anew.
        Object.defineProperty(navigator, 'connection', { value, configurable: true });
        // Created after the property is in place, because the mock reads it once, during
        // construction.
        const network = new NetworkMock();
        const onChange = vi.fn();
        network.onChange.subscribe(onChange);

        expect(network.getConnection()).toBe(expected);
        value?.dispatchEvent(new Event('change'));
        expect(onChange).toHaveBeenCalledTimes(value ? 1 : 0);
    });
});

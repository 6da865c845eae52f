/*
 * Checks the event bus through its public calls: register a mock, trigger an event, then count the
 * calls and look at what was received. The listeners live in a static map that all these tests
 * share, so each test gets rid of its own, by `off`, by `once` or from within the callback. One
 * left behind would still be called by later tests that use the same event name.
 */
import { CoreEvents } from './events';

describe('CoreEvents', () => {
    it.each([
        { heard: 'A', triggered: 'A', reaches: true },
        { heard: 'B', triggered: 'A', reaches: false },
        { heard: undefined, triggered: 'A', reaches: true },
        { heard: 'A', triggered: undefined, reaches: true },
    ])('site $triggered tells a listener of site $heard: $reaches', ({ heard, triggered, reaches }) => {
        const callback = vi.fn();
        const listener = CoreEvents.on(CoreEvents.LOGIN, callback, heard);
        CoreEvents.trigger(CoreEvents.LOGIN, {}, triggered);
        listener.off();
        // A second `off` must do no harm. The trigger after it shows that the listener is gone, as
        // the count below stays at 1.
        listener.off();
        CoreEvents.trigger(CoreEvents.LOGIN, {}, triggered);

        expect(callback).toHaveBeenCalledTimes(reaches ? 1 : 0);
    });

    it.each([
        { name: 'an object', data: new Map([[1, 2]]), received: expect.objectContaining({ siteId: 'A' }) },
        { name: 'nothing', data: undefined, received: { siteId: 'A' } },
        { name: 'the number 0', data: 0, received: 0 },
    ])('delivers $name, with the site where it can', ({ data, received }) => {
        const callback = vi.fn();
        CoreEvents.once('test_event', callback);
        CoreEvents.trigger('test_event', data, 'A');
        // Uses up nothing more: `once` was spent on the first trigger, so the calls hold a single
        // entry.
        CoreEvents.trigger('test_event', data, 'A');

        expect(callback.mock.calls).toEqual([[received]]);
        // The listener gets the very object that was passed in, not a copy; only for `undefined`
        // is a new record made.
        expect(callback.mock.calls[0][0] === data).toBe(data !== undefined);
    });

    it('stops all events of one registration, also from its own callback', () => {
        // The callback may name `listener` before its declaration because it runs only on a
        // trigger, when the constant is set.
        const callback = vi.fn(() => listener.off());
        const listener = CoreEvents.onMultiple(['test_a', 'test_b'], callback);
        CoreEvents.trigger('test_a');
        CoreEvents.trigger('test_b');

        expect(callback).toHaveBeenCalledOnce();
    });

    it('reaches the others when one listener fails', () => {
        const error = vi.spyOn(console, 'error').mockReturnValue();
        const callback = vi.fn();
        // The failing listener is registered first because listeners are called in order of
        // registration.
        const listeners = [
            CoreEvents.on('test_event', () => {
                throw new Error('No');
            }),
            CoreEvents.on('test_event', callback),
        ];
        CoreEvents.trigger('test_event');
        listeners.forEach(listener => listener.off());

        expect(callback).toHaveBeenCalledOnce();
        expect(error).toHaveBeenCalledOnce();
        error.mockRestore();
    });
});

/*
 * Checks the facade of makeSingleton without an injector, then in a running app and after a
 * restart. The injector is shared by all facades, so the first test clears it itself.
 */
import { Injectable } from '@angular/core';
import { useApp } from '../../testing/unit/app';
import { makeSingleton, setSingletonsInjector } from './singletons';

@Injectable({ providedIn: 'root' })
class CounterService {
    count = 0;
    /**
     * Has the name of one of the facade's own members, which is answered before the service is
     * asked.
     */
    injectionToken = 'a member that the facade hides';

    increase(by = 1): number {
        this.count += by;

        return this.count;
    }
}

const Counter = makeSingleton(CounterService);

describe('a facade', () => {
    it('can be made before there is an injector, but not used', () => {
        const message = "Can't resolve a singleton instance without an injector";
        const Early = makeSingleton(CounterService);
        setSingletonsInjector(undefined as never);

        expect(() => Early.count).toThrow(message);
        expect(() => (Early.count = 1)).toThrow(message);

        // An instance set by hand without an injector has no owner, so it is kept and none is
        // looked up.
        Early.setInstance(new CounterService());
        expect(Early.increase()).toBe(1);
    });

    describe('of a running app', () => {
        const app = useApp();

        it('reads, writes and calls the members of the one instance', () => {
            // Works detached because the facade binds methods to the service.
            const { increase } = Counter;

            expect(increase(2)).toBe(2);
            Counter.count = 5;
            expect(increase()).toBe(6);
            expect(Counter.count).toBe(6);
            expect(Counter.injectionToken).toBe(CounterService);
            expect(Counter.instance).toBe(app.injector.get(CounterService));
        });

        it('follows when the app starts anew', async () => {
            Counter.count = 5;
            await app.restart();

            expect(Counter.count).toBe(0);
        });
    });
});

/*
 * Calls methods on an object whose real instance comes later, and follows how the calls settle
 * while instances are set, reset, made lazily or fail to be made. Table is the class behind it;
 * its methods read a field of their own, so they also show that a forwarded call keeps its `this`.
 * The last block covers lazyMap, whose entries come into being on reading.
 */
import { asyncInstance } from './async-instance';
import { lazyMap } from './lazy-map';

class Table {
    constructor(private readonly name: string) {}

    getName(suffix = ''): string {
        return this.name + suffix;
    }

    fail(): void {
        throw new Error(this.name);
    }
}

describe('asyncInstance', () => {
    it('answers calls made before and between instances from the next one', async () => {
        const table = asyncInstance<Table>();
        const early = [table.getName('1'), table.getName('2')];
        expect(table.instance).toBeUndefined();

        table.setInstance(new Table('first'));
        expect(await Promise.all(early)).toEqual(['first1', 'first2']);
        // The method throws synchronously, but the call goes through an async function, so the
        // error arrives as a rejection.
        await expect(table.fail()).rejects.toThrow('first');

        table.resetInstance();
        expect(table.instance).toBeUndefined();
        // The reset replaced the promise that calls wait on, so this one gets 'second' and not the
        // 'first' that was resolved before.
        const between = table.getName();
        table.setInstance(new Table('second'));
        expect(await between).toBe('second');
    });

    it('makes the instance once, when it is needed first', async () => {
        const make = vi.fn(async () => new Table('lazy'));
        const table = asyncInstance(make);
        expect(make).not.toHaveBeenCalled();

        expect(await Promise.all([table.getName('1'), table.getName('2')])).toEqual(['lazy1', 'lazy2']);
        expect(make).toHaveBeenCalledOnce();
    });

    it('serves calls that came before its constructor', async () => {
        const table = asyncInstance<Table>();
        // Marks the holder as awaited, which makes setLazyConstructor construct at once instead of
        // at the next call.
        const early = table.getName();
        table.setLazyConstructor(() => new Table('late'));

        expect(await early).toBe('late');
    });

    it('tries again after a failed construction', async () => {
        const make = vi.fn<() => Promise<Table>>().mockRejectedValueOnce(new Error('No'));
        make.mockResolvedValue(new Table('ok'));
        const table = asyncInstance(make);

        await expect(table.getName()).rejects.toThrow('No');
        expect(await table.getName()).toBe('ok');
    });

    it('can be handed out by a promise', async () => {
        const table = asyncInstance<Table>();

        // Promise.resolve looks for a `then` method. If the proxy forwarded that name like others,
        // this would wait for an instance that never comes.
        expect(await Promise.resolve(table)).toBe(table);
    });
});

describe('lazyMap', () => {
    it('makes an entry when it is read first, and again after it was deleted', () => {
        const make = vi.fn((key: string) => ({ key }));
        const map = lazyMap(make);

        expect('5' in map).toBe(false);
        expect(Object.keys(map)).toEqual([]);
        expect(map[5]).toBe(map['5']);
        expect(map['toString']).toEqual({ key: 'toString' });

        const entry = map['5'];
        delete map['5'];
        // Both entries have equal contents, so identity is compared. The three calls of make are
        // for '5', 'toString' and '5' again.
        expect(map['5']).not.toBe(entry);
        expect(make).toHaveBeenCalledTimes(3);
    });
});

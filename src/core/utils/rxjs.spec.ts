/*
 * Runs the stream helpers on small rxjs sources and compares what comes out, then does the same
 * for inline styles and number checks. Promises show a single value or a failure, whereas arrays
 * and mocks that collect what subscribers get show order and count. `CoreSubscriptions.once` is
 * tested directly too: `firstValueFrom` is built on it, so a change there can show in both.
 */
import { FormControl } from '@angular/forms';
import { BehaviorSubject, EMPTY, lastValueFrom, NEVER, of, Subject, throwError, toArray } from 'rxjs';
import { CoreSubscriptions } from '../singletons/subscriptions';
import { renderInlineStyles } from './inline-styles';
import {
    asyncObservable,
    firstValueFrom,
    formControlValue,
    ignoreErrors,
    resolved,
    zipIncludingComplete,
} from './rxjs';
import { safeNumber } from './safe-number';

/**
 * Settles only when a stream ends, so a source that stays open would hang the test. After
 * `toArray`, the last value is the whole list.
 */
const all = lastValueFrom;

describe('streams', () => {
    it('give their first value', async () => {
        // A subject that has ended gives late subscribers no value, only its end. The 5 comes from
        // `getValue()` in the callback for the end, while `EMPTY` has nothing to read there and
        // rejects.
        const ended = new BehaviorSubject(5);
        ended.complete();

        expect(await firstValueFrom(of(1, 2))).toBe(1);
        expect(await firstValueFrom(ended)).toBe(5);
        await expect(firstValueFrom(throwError(() => new Error('No')))).rejects.toThrow('No');
        await expect(firstValueFrom(EMPTY)).rejects.toThrow(
            "Couldn't get first value from observable because it's already completed",
        );
    });

    it('are listened to once', async () => {
        const subject = new BehaviorSubject(1);
        const [onValue, onError, onEnd] = [vi.fn(), vi.fn(), vi.fn()];
        CoreSubscriptions.once(subject, onValue, onError, onEnd);
        // The 1 was delivered during the subscription itself, so neither this value nor the end
        // may reach a callback.
        subject.next(2);
        subject.complete();
        expect([onValue.mock.calls, onError.mock.calls, onEnd.mock.calls]).toEqual([[[1]], [], []]);

        const other = new Subject<void>();
        CoreSubscriptions.once(other, onValue)();
        expect(other.observed).toBe(false);
    });

    it('can come later', async () => {
        const create = vi.fn(async () => of(1, 2));
        const stream = asyncObservable(create);

        expect(create).toHaveBeenCalledOnce();
        expect(await all(stream.pipe(toArray()))).toEqual([1, 2]);
        // `of` starts anew for each subscriber, while the promise that holds it is shared: the
        // same list again, without a second call.
        expect(await all(stream.pipe(toArray()))).toEqual([1, 2]);
        expect(create).toHaveBeenCalledOnce();
        await expect(all(asyncObservable(() => Promise.reject(new Error('No'))))).rejects.toThrow('No');
    });

    it('give the values of their promises as they settle', async () => {
        const slow = new Promise<string>(resolve => setTimeout(resolve, 10, 'slow'));

        expect(await all(of(slow, Promise.resolve('fast')).pipe(resolved(), toArray()))).toEqual(['fast', 'slow']);
        await expect(all(of(Promise.reject(new Error('No'))).pipe(resolved()))).rejects.toThrow('No');
        expect(
            await all(
                ignoreErrors(
                    throwError(() => new Error('No')),
                    'fallback',
                ),
            ),
        ).toBe('fallback');
    });

    it('are combined value by value, with the last one of those that ended', async () => {
        const [a, b] = [new Subject<string>(), new Subject<string>()];
        const lists: unknown[] = [];
        const end = vi.fn();
        // `EMPTY` ends at once without values, so its place stays undefined and holds nobody up.
        zipIncludingComplete(a, b, EMPTY).subscribe({ next: list => lists.push(list), complete: end });

        a.next('a0');
        a.next('a1');
        b.next('b0');
        expect(lists).toEqual([['a0', 'b0', undefined]]);
        // 'a1' has waited at position 1 for a second value of b. Now that b has ended, index
        // min(1, 0) = 0 picks 'b0' again.
        b.complete();
        a.next('a2');
        expect(lists.slice(1)).toEqual([
            ['a1', 'b0', undefined],
            ['a2', 'b0', undefined],
        ]);
        a.complete();
        expect(end).toHaveBeenCalledOnce();
    });

    it('are no longer combined after a failure', () => {
        const [a, failing] = [new Subject<string>(), new Subject<string>()];
        const [onList, onError] = [vi.fn(), vi.fn()];
        zipIncludingComplete(a, failing, NEVER).subscribe({ next: onList, error: onError });
        // An error ends the combined stream, which also unsubscribes from the inputs that are
        // still open.
        failing.error(new Error('No'));
        a.next('a0');

        expect([onList.mock.calls.length, onError.mock.calls.length, a.observed]).toEqual([0, 1, false]);
    });

    it('begin with the value of a form control', () => {
        const control = new FormControl('a');
        const values: unknown[] = [];
        formControlValue(control).subscribe(value => values.push(value));
        control.setValue('b');

        expect(values).toEqual(['a', 'b']);
    });
});

it('renders inline styles from the last to the first', () => {
    // Bare numbers get "px", even 0, and text stays as it is.
    expect(renderInlineStyles({ top: 10, left: '5%', width: 0 })).toBe('width:0px;left:5%;top:10px;');
    expect(renderInlineStyles({})).toBe('');
});

it.each([
    { value: 5, safe: 5 },
    { value: Infinity, safe: Infinity },
    { value: '5', safe: undefined },
    { value: NaN, safe: undefined },
])('takes $value for a number: $safe', ({ value, safe }) => {
    expect(safeNumber(value)).toBe(safe);
});

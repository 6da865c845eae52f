/*
 * Feeds small RxJS streams through `chainRequests` and compares everything that comes out, in
 * order. The callback returns the response together with the strategy it was given, so each
 * expected pair shows which strategy the dependent requests would use. Sources differ in when they
 * emit and complete, because that timing decides the strategy for a first response.
 */
import { concat, delay, lastValueFrom, NEVER, type Observable, of, takeUntil, throwError, timer, toArray } from 'rxjs';
import { useApp } from '../../../testing/unit/app';
import { chainRequests } from './chain-requests';
import { ReadingStrategy } from './types';

describe('chainRequests', () => {
    useApp();
    const { STALE_WHILE_REVALIDATE, PREFER_CACHE, ONLY_CACHE } = ReadingStrategy;
    // The 50 milliseconds outlast the single tick after which `chainRequests` decides whether the
    // first response was the only one.
    const later = <T>(value: T) => of(value).pipe(delay(50));

    // In the last case `NEVER` keeps the source open for 50 milliseconds. With `of('a', 'b')`
    // alone, the source would complete within the tick and 'a' would get `STALE_WHILE_REVALIDATE`.
    it.each<{ name: string; strategy?: ReadingStrategy; source: Observable<string>; expected: unknown[] }>([
        {
            name: 'any strategy',
            strategy: ONLY_CACHE,
            source: of('a', 'b'),
            expected: [
                ['a', ONLY_CACHE],
                ['b', ONLY_CACHE],
            ],
        },
        { name: 'no strategy', source: of('a'), expected: [['a', undefined]] },
        {
            name: 'the only answer',
            strategy: STALE_WHILE_REVALIDATE,
            source: of('a'),
            expected: [['a', STALE_WHILE_REVALIDATE]],
        },
        {
            name: 'a stored answer and its update',
            strategy: STALE_WHILE_REVALIDATE,
            source: concat(of('a'), later('b')),
            expected: [
                ['a', PREFER_CACHE],
                ['b', undefined],
            ],
        },
        {
            name: 'an update that comes at once',
            strategy: STALE_WHILE_REVALIDATE,
            source: concat(of('a', 'b'), NEVER.pipe(takeUntil(timer(50)))),
            expected: [
                ['a', PREFER_CACHE],
                ['b', undefined],
            ],
        },
    ])('passes on $name', async ({ strategy, source, expected }) => {
        const results = source.pipe(
            chainRequests(strategy, (answer, further) => later([answer, further])),
            toArray(),
        );

        expect(await lastValueFrom(results)).toEqual(expected);
    });

    it('passes on failures', async () => {
        const source = throwError(() => new Error('Offline'));

        await expect(lastValueFrom(source.pipe(chainRequests(STALE_WHILE_REVALIDATE, of)))).rejects.toThrow('Offline');
    });
});

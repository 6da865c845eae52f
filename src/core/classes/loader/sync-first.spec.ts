/*
 * Races `syncFirst` against a 300 ms timer, with work that never settles. A quiet refresh has to
 * finish first and give false; for a page that opens, the timer has to win and give true.
 */
import { useAccounts } from '../../../testing/unit/account';
import { syncFirst } from './sync-first';

const { signIn } = useAccounts();

it.each([
    { load: 'what the app reads again by itself', options: { isRefresh: true, isQuiet: true }, waits: false },
    { load: 'a page that opens', options: {}, waits: true },
])('While work is on its way to a slow site, $load waits for it: $waits', async ({ options, waits }) => {
    await signIn();
    const loading = syncFirst(new Promise(() => undefined), options).then(() => false);
    const soon = new Promise<boolean>(resolve => setTimeout(() => resolve(true), 300));

    expect(await Promise.race([loading, soon])).toBe(waits);
});

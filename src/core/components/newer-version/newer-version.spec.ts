import { useApp } from '../../../testing/unit/app';
import { confirmReplacing } from './newer-version';

useApp();

it('Nobody writes on, or leaves, while a slow site is asked for what it has', async () => {
    const isBlocked = (): boolean => !!document.querySelector('ion-loading');
    const wasBlocked: boolean[] = [];

    for (const isSlow of [false, true]) {
        await confirmReplacing({
            known: 'Reeds',
            own: 'Reeds and rushes',
            readOnSite: async () => {
                if (isSlow) {
                    await vi.waitFor(() => expect(isBlocked()).toBe(true), 5_000);
                }
                wasBlocked.push(isBlocked());

                return 'Reeds';
            },
        });
        expect(isBlocked()).toBe(false);
    }

    expect(wasBlocked).toEqual([false, true]);
});

import { wait } from '@core/utils/timing';
import { useApp } from '../../../testing/unit/app';
import { confirmReplacing } from './newer-version';

useApp();

it('Nobody writes on, or leaves, while a slow site is asked for what it has', async () => {
    const isBlocked = (): boolean => !!document.querySelector('ion-loading');
    const duringAnswer: boolean[] = [];

    for (const delay of [0, 600]) {
        await confirmReplacing({
            known: 'Reeds',
            own: 'Reeds and rushes',
            readOnSite: async () => {
                await wait(delay);
                duringAnswer.push(isBlocked());

                return 'Reeds';
            },
        });
        expect(isBlocked()).toBe(false);
    }

    expect(duringAnswer).toEqual([false, true]);
});

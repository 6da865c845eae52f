/*
 * Reads an answer, changes it on the server and shows that a plain read still gives the stored
 * one, while the button of the notice gets the new one.
 */
import { wait } from '@core/utils/timing';
import { useAccounts } from '../../../testing/unit/account';
import { render } from '../../../testing/unit/render';
import { CoreLoadErrorComponent } from './load-error';

const { app, server, signIn } = useAccounts();

it('asks the site when somebody tries again, since what is stored may be why it failed', async () => {
    let answer = 'odd';
    server.functions.get = () => ({ answer });
    const site = await signIn();
    const read = async (): Promise<string> => (await site.read<{ answer: string }>('get')).answer;
    expect(await read()).toBe('odd');
    answer = 'right';
    expect(await read()).toBe('odd');
    await wait(2);

    const seen: string[] = [];
    // The same `read` as above: what differs is that `tryAgain` runs it within `readAnew`.
    const notice = render(app, CoreLoadErrorComponent, { retry: async () => seen.push(await read()) });
    (notice.location.nativeElement as HTMLElement).querySelector('ion-button')?.click();
    await vi.waitFor(() => expect(seen).toEqual(['right']));
    notice.destroy();
});

/*
 * Checks the button directive through two small host components. The first test replaces the call
 * and looks at which message each shape of answer leads to. The second lets the call run against a
 * signed-in account and a server function, to see that a remembered answer is never taken for a
 * new one.
 */
import { Component } from '@angular/core';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useAccounts } from '../../../../testing/unit/account';
import { render } from '../../../../testing/unit/render';
import { CoreSitePlugins } from '../services/siteplugins';
import { CoreSitePluginsCallWSDirective } from './call-ws';

@Component({
    imports: [CoreSitePluginsCallWSDirective],
    template: '<button core-site-plugins-call-ws name="vote" successMessage="Thank you!">Vote</button>',
})
class VoteComponent {}

@Component({
    imports: [CoreSitePluginsCallWSDirective],
    template: '<button core-site-plugins-call-ws name="count" (onSuccess)="answers.push($event)">Count me</button>',
})
class CountComponent {
    readonly answers: unknown[] = [];
}

describe('a button of a plug-in', () => {
    const { app, network, server, signIn } = useAccounts();
    const answerOfSite = server.answer;
    // The second test makes the network fail, which would otherwise carry over into whatever runs
    // next.
    afterEach(() => void (network.answer = answerOfSite));

    // Only a false `status` together with a warning that has a message is a refusal; the other
    // answers lead to the thanks.
    it.each([
        [{ status: true, warnings: [] }, ['Thank you!'], []],
        [{ status: false, warnings: [{ message: 'Too late' }] }, [], ['Too late']],
        // Nobody knows what it means here.
        [{ status: false }, ['Thank you!'], []],
        [null, ['Thank you!'], []],
    ])('says what the answer %j means', async (answer, thanks, refusals) => {
        const dialogs = CoreDomUtils.instance;
        const call = vi.spyOn(CoreSitePlugins.instance, 'callWS').mockResolvedValue(answer);
        const toast = vi.spyOn(dialogs, 'showToast').mockResolvedValue(undefined as never);
        const alert = vi.spyOn(dialogs, 'showErrorModal').mockResolvedValue(null);
        const dismiss = vi.fn();
        vi.spyOn(dialogs, 'showModalLoading').mockResolvedValue({ dismiss } as never);
        const host = render(app, VoteComponent);

        (host.location.nativeElement as HTMLElement).querySelector('button')!.click();
        // The loading dialog goes away when the call is over, so the messages can be counted after
        // this.
        await vi.waitFor(() => expect(dismiss).toHaveBeenCalled());
        expect(call).toHaveBeenCalledOnce();
        expect(toast.mock.calls.map(([text]) => text)).toEqual(thanks);
        expect(alert.mock.calls.map(([text]) => text)).toEqual(refusals);

        host.destroy();
        vi.restoreAllMocks();
    });

    it('sends each tap, and reports no success that it only remembers', async () => {
        let count = 0;
        // Counts on the server's side, so an answer from a cache would show up as a second `{
        // count: 1 }`.
        server.functions['count'] = () => ({ count: ++count });
        await signIn();
        const alert = vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
        // Runs the action directly, without a loading dialog.
        vi.spyOn(CoreDomUtils.instance, 'whileLoading').mockImplementation(action => action() as never);
        const host = render(app, CountComponent);
        const button = (host.location.nativeElement as HTMLElement).querySelector('button')!;

        // One tap per round: the list must be 1 after the first, and 1 and 2 after the second.
        for (const answers of [[{ count: 1 }], [{ count: 1 }, { count: 2 }]]) {
            button.click();
            await vi.waitFor(() => expect(host.instance.answers).toEqual(answers));
        }

        // Fails as `fetch` does without a connection. The answer with count 2 must not come back
        // as a success: the error is shown and the list stays at two.
        network.answer = () => Promise.reject(new TypeError('Failed to fetch'));
        button.click();
        await vi.waitFor(() => expect(alert).toHaveBeenCalled());
        expect(host.instance.answers).toHaveLength(2);

        host.destroy();
        vi.restoreAllMocks();
    });
});

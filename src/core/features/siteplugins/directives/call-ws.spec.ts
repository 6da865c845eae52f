import { Component } from '@angular/core';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useApp } from '../../../../testing/unit/app';
import { render } from '../../../../testing/unit/render';
import { CoreSitePlugins } from '../services/siteplugins';
import { CoreSitePluginsCallWSDirective } from './call-ws';

@Component({
    imports: [CoreSitePluginsCallWSDirective],
    template: '<button core-site-plugins-call-ws name="vote" successMessage="Thank you!">Vote</button>',
})
class VoteComponent {}

describe('a button of a plug-in', () => {
    const app = useApp();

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
        await vi.waitFor(() => expect(dismiss).toHaveBeenCalled());
        expect(call).toHaveBeenCalledOnce();
        expect(toast.mock.calls.map(([text]) => text)).toEqual(thanks);
        expect(alert.mock.calls.map(([text]) => text)).toEqual(refusals);

        host.destroy();
        vi.restoreAllMocks();
    });
});

import { Component } from '@angular/core';
import { CoreOutboxJob } from '@core/services/outbox-job';
import type { RefusedPiece } from '@core/services/refused-work';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { useAccounts } from '../../../testing/unit/account';
import { render } from '../../../testing/unit/render';
import { CoreRefusedWorkComponent } from './refused-work';

const makeWork = (row: string, other: Partial<RefusedPiece> = {}): RefusedPiece => ({
    ...{ source: 'letters', row, rows: [], component: 'letters', syncid: '1', whole: null, name: 'Letters' },
    ...{ label: null, reason: 'Too late.', text: '', page: null, folder: null, time: 1, istold: 1 },
    ...other,
});

@Component({
    imports: [CoreRefusedWorkComponent],
    template: `
        <core-refused-work [work]="essay" />
        <core-refused-work [work]="deletion" />
        <form><core-refused-work [work]="edited" /></form>
        <core-refused-work [work]="edited" />
    `,
})
class NoticesComponent {
    protected essay = makeWork('1', { text: '<h3>Title</h3><p>One <b>bold</b> &amp; two</p><p>Three\nfour</p>' });
    protected deletion = makeWork('2', { label: 'Delete your submission' });
    protected edited = makeWork('3');
}

describe('The notice of refused work', () => {
    const { app, signIn } = useAccounts();

    test('It names the action, leaves sending to an open form, and copies paragraphs as lines', async () => {
        await signIn();
        const copy = vi.spyOn(CoreUtils.instance, 'copyToClipboard').mockResolvedValue();
        const notices = render(app, NoticesComponent);
        const element: HTMLElement = notices.location.nativeElement;
        const getButtons = (): string[][] =>
            [...element.querySelectorAll('.core-refused-actions')].map(actions =>
                [...actions.children].map(button => button.textContent.trim()),
            );

        await expect
            .poll(getButtons)
            .toEqual([['Send again', 'Copy', 'Delete'], ['Delete your submission', 'Discard'], ['Delete'], ['Delete']]);

        element.querySelectorAll<HTMLElement>('.core-refused-actions ion-button')[1].click();
        await vi.waitFor(() => expect(copy).toHaveBeenCalledWith('Title\nOne bold & two\nThree\nfour'));
        notices.destroy();
    });

    test.each([
        { isoutdated: 1, isSent: false },
        { isoutdated: 0, isSent: true },
    ])('It asks before resending what newer work once held back: $isoutdated', async ({ isoutdated, isSent }) => {
        await signIn();
        vi.spyOn(CoreOutboxJob.instance, 'findNewerWork').mockResolvedValue(undefined);
        const send = vi.spyOn(CoreOutboxJob.instance, 'sendAgain').mockResolvedValue(true);
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(false);
        const notice = render(app, CoreRefusedWorkComponent, { work: makeWork('4', { isoutdated }) });

        await notice.instance['sendAgain']().catch(() => undefined);
        expect([ask.mock.calls.length, send.mock.calls.length]).toEqual([Number(!isSent), Number(isSent)]);
        notice.destroy();
        vi.restoreAllMocks();
    });
});

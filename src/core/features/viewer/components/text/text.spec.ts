import { CoreTextUtils } from '@core/services/utils/text';
import { useApp } from '../../../../../testing/unit/app';

describe('CoreViewerTextComponent', () => {
    useApp();

    const find = (selector: string): HTMLElement | null => document.querySelector(`page-core-viewer-text ${selector}`);

    it('shows a text with its files until it is closed', async () => {
        await CoreTextUtils.viewText('Nothing', '');
        expect(find('*')).toBeNull();

        const closed = CoreTextUtils.viewText('Instructions', '<p>Read <b>this</b></p>', {
            files: [{ filename: 'plan.pdf', fileurl: 'https://school.example/plan.pdf' }],
            displayCopyButton: true,
        });
        await vi.waitUntil(() => find('core-format-text b') && !document.querySelector('ion-modal.overlay-hidden'));

        expect(find('h1')?.textContent).toBe('Instructions');
        expect(find('core-format-text')?.textContent).toBe('Read this');
        expect(find('ion-item')?.textContent?.trim()).toBe('plan.pdf');
        expect(find('[aria-label="Copy"]')).not.toBeNull();

        find('[aria-label="Close"]')?.click();
        await closed;
    });
});

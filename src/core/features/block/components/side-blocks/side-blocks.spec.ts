/*
 * Checks the drawer through one course whose blocks can't be shown at first, until a handler for
 * one of them is registered while the drawer is open. The delegate, the block helper and the
 * drawer are the real ones; only the answer of the site is made up. The handlers have to be
 * updated after each registration, before anything is expected of them.
 */
import { Component } from '@angular/core';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { CoreBlockDelegate } from '../../services/block-delegate';
import { CoreBlockHelper } from '../../services/block-helper';
import { CoreBlockSideBlocksComponent } from './side-blocks';

@Component({ template: 'High water at noon' })
class TidesComponent {}

describe('the drawer of blocks', () => {
    const { app, server, signIn } = useAccounts();

    test('is never blank: it says so while the app knows none of the types', async () => {
        // Each block fails a different check of hasSupportedBlock: tides has no handler, html is
        // blank once trimmed, and notes is hidden.
        server.functions['core_block_get_course_blocks'] = () => ({
            blocks: [
                { instanceid: 1, name: 'tides', region: 'side-pre', visible: true },
                // Emptied, and hidden.
                { instanceid: 2, name: 'html', region: 'side-pre', visible: true, contents: { content: ' ' } },
                { instanceid: 3, name: 'notes', region: 'side-pre', visible: false },
            ],
            warnings: [],
        });
        // These two types get handlers, so that being unknown can't be the reason why they are
        // left out.
        for (const blockName of ['html', 'notes']) {
            CoreBlockDelegate.registerHandler({ name: blockName, blockName, isEnabled: async () => true });
        }
        await signIn();
        await CoreBlockDelegate.updateHandlers();
        expect(await CoreBlockHelper.hasCourseBlocks(2)).toBe(false);

        const drawer = render(app, CoreBlockSideBlocksComponent, {
            contextLevel: 'course',
            instanceId: 2,
        });
        const content: HTMLElement = drawer.location.nativeElement.querySelector('ion-content');
        const getText = (): string | null => {
            // The poll calls this repeatedly, and the view must be brought up to date each time
            // before its text is read.
            drawer.changeDetectorRef.detectChanges();

            return content.textContent;
        };
        await expect.poll(getText).toContain('There is nothing to show here.');

        CoreBlockDelegate.registerHandler({
            name: 'Tides',
            blockName: 'tides',
            isEnabled: async () => true,
            getDisplayData: () => ({ title: 'Tides', component: TidesComponent }),
        });
        // The drawer is not rendered anew: it has to pick up the new type by itself.
        await CoreBlockDelegate.updateHandlers();
        expect(await CoreBlockHelper.hasCourseBlocks(2)).toBe(true);
        await expect.poll(getText).toContain('High water at noon');
        expect(content.textContent).not.toContain('nothing to show');
        drawer.destroy();
    });
});

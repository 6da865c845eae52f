/*
 * Renders the page against a test server that answers with 100 files, and checks that a long list
 * is drawn in portions. First a part of the rows has to appear, then scrolling has to bring in the
 * rest.
 */
import type { ComponentRef } from '@angular/core';
import { CoreNavigator } from '@core/services/navigator';
import { useAccounts } from '../../../../testing/unit/account';
import { renderPage } from '../../../../testing/unit/render';
import { AddonPrivateFilesIndexPage } from './index';

describe('the page of files', () => {
    const { app, server, signIn } = useAccounts();
    let page: ComponentRef<AddonPrivateFilesIndexPage>;

    afterEach(() => {
        page.destroy();
        vi.restoreAllMocks();
    });

    it('draws a long list as far as somebody scrolls, to the very end', async () => {
        server.functions['core_files_get_files'] = () => ({
            files: Array.from({ length: 100 }, (_, index) => ({
                filename: `${index}.txt`,
                filepath: '/',
                isdir: false,
                url: `${server.url}/pluginfile.php/5/user/private/${index}.txt`,
            })),
        });
        await signIn();
        // With no hash the page takes itself for a root, and "my" makes it read the user's own
        // files.
        vi.spyOn(CoreNavigator.instance, 'getRouteParam').mockImplementation(name =>
            name === 'root' ? ('my' as never) : undefined,
        );

        page = renderPage(app, AddonPrivateFilesIndexPage);
        const element: HTMLElement = page.location.nativeElement;
        const countRows = (): number => element.querySelectorAll('core-file').length;
        await vi.waitFor(() => expect(countRows()).toBeGreaterThan(20));
        // Fails if the page draws all 100 rows at once.
        expect(countRows()).toBeLessThan(100);

        await vi.waitFor(
            () => {
                // Scrolls again at each attempt, because one scroll may bring just one more
                // portion. The failing expect below makes waitFor try again, for up to ten
                // seconds.
                element.querySelector('core-infinite-loading')?.scrollIntoView();
                expect(countRows()).toBe(100);
            },
            { timeout: 10_000 },
        );
    });
});

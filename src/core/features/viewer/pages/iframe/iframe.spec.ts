/*
 * Opens the iframe page with chosen route parameters and checks which address it frames, under
 * which title, and whether it signs the user in. The tests go through `openPage`, which really
 * navigates, so the page reads its parameters from the router as it does in the app. The class is
 * then built without its template, and only its fields are compared.
 */
import { runInInjectionContext } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreMainMenu } from '@core/features/mainmenu/services/mainmenu';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNavigator } from '@core/services/navigator';
import { useFilepool } from '../../../../../testing/unit/filepool';
import { CoreViewerIframePage } from './iframe';

const PAGE = 'https://school.example/plan.html';

describe('CoreViewerIframePage', () => {
    const pool = useFilepool([provideRouter([{ path: 'iframe', component: CoreViewerIframePage }])]);

    // With no custom menu items, only the current site's own address can let a page keep the title
    // from its link.
    beforeEach(() => void vi.spyOn(CoreMainMenu.instance, 'getCustomMenuItems').mockResolvedValue([]));

    const openPage = async (params: object): Promise<CoreViewerIframePage> => {
        await CoreNavigator.navigate('/iframe', { params });
        // `inject(ActivatedRoute)` runs in a field initializer and throws outside an injection
        // context.
        const page = runInInjectionContext(pool.app.injector, () => new CoreViewerIframePage());
        await page.ngOnInit();

        return page;
    };

    // What stands before an "@" is a user name, so the third address leads to other.example, not
    // to the school. URL parsers drop leading spaces and ignore the case of the scheme, hence the
    // fifth row.
    it.each([
        [PAGE, PAGE],
        ['http://school.example', 'http://school.example/'],
        ['https://school.example@other.example/', undefined],
        ['javascript:alert(1)', undefined],
        [' JavaScript:alert(1)', undefined],
        ['data:text/html,<script>alert(1)</script>', undefined],
        ['blob:https://school.example/1', undefined],
    ])('frames only web pages and files of the app: %s', async (url, framed) => {
        expect((await openPage({ url })).url).toBe(framed);
    });

    it("shows a stranger's page under the host that the browser loads it from", async () => {
        const page = await openPage({ url: 'https://other.example\\@school.example', title: 'School' });

        expect(page).toMatchObject({ title: 'other.example', url: 'https://other.example/@school.example' });
    });

    it('shows no stored files but those of the site', async () => {
        const { downloads, getUrl, siteId } = pool;
        const [own, strange] = [getUrl('plan.html'), 'https://stranger.example/login.html'];
        downloads.answer = () => '<h1>Sign in</h1>';
        // Both copies are stored for the same site, so only the address they came from tells them
        // apart.
        const copies = await Promise.all([own, strange].map(url => CoreFilepool.downloadUrl(siteId, url)));
        const unknown = (await CoreFile.writeFile('sites/login.html', '')).toURL();
        const open = async (url: string): Promise<unknown> => (await openPage({ url, title: 'School' })).url;

        // The query and fragment don't hinder the search for the copy, and the framed address
        // comes without them.
        expect(await open(`${copies[0]}?a#b`)).toBe(copies[0]);
        expect(await open(copies[1])).toBeUndefined();
        expect(await open(unknown)).toBeUndefined();
    });

    // Only "no" turns it off: a missing parameter and even the text "false" differ from it and
    // give true.
    it.each([
        [undefined, true],
        ['check', true],
        ['false', true],
        ['no', false],
    ])('signs the user in to the site there, unless told not to: %s', async (autoLogin, expected) => {
        expect((await openPage({ url: PAGE, autoLogin })).autoLogin).toBe(expected);
    });
});

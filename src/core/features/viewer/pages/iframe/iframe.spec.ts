import { runInInjectionContext } from '@angular/core';
import { provideRouter } from '@angular/router';
import { CoreMainMenu } from '@core/features/mainmenu/services/mainmenu';
import { CoreNavigator } from '@core/services/navigator';
import { useApp } from '../../../../../testing/unit/app';
import { CoreViewerIframePage } from './iframe';

const PAGE = 'https://school.example/plan.html';

describe('CoreViewerIframePage', () => {
    const app = useApp([provideRouter([{ path: 'iframe', component: CoreViewerIframePage }])]);

    // Nobody is signed in whose site could have any.
    beforeEach(() => void vi.spyOn(CoreMainMenu.instance, 'getCustomMenuItems').mockResolvedValue([]));

    const open = async (params: object): Promise<CoreViewerIframePage> => {
        await CoreNavigator.navigate('/iframe', { params });
        const page = runInInjectionContext(app.injector, () => new CoreViewerIframePage());
        await page.ngOnInit();

        return page;
    };

    it.each([
        [PAGE, PAGE],
        ['http://school.example', 'http://school.example/'],
        ['https://school.example@other.example/', undefined],
        ['javascript:alert(1)', undefined],
        [' JavaScript:alert(1)', undefined],
        ['data:text/html,<script>alert(1)</script>', undefined],
        ['blob:https://school.example/1', undefined],
    ])('frames only web pages and files of the app: %s', async (url, framed) => {
        expect((await open({ url })).url).toBe(framed);
    });

    it("shows a stranger's page under the host that the browser loads it from", async () => {
        const page = await open({ url: 'https://other.example\\@school.example', title: 'School' });

        expect(page).toMatchObject({ title: 'other.example', url: 'https://other.example/@school.example' });
    });

    it.each([
        [undefined, true],
        ['check', true],
        ['false', true],
        ['no', false],
    ])('signs the user in to the site there, unless told not to: %s', async (autoLogin, expected) => {
        expect((await open({ url: PAGE, autoLogin })).autoLogin).toBe(expected);
    });
});

import { Component, EnvironmentInjector, runInInjectionContext } from '@angular/core';
import { CoreHttpError } from '@core/classes/errors/httperror';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { CoreWSError } from '@core/classes/errors/wserror';
import { CoreLoader } from '@core/classes/loader/loader';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Router } from '@core/singletons/angular';
import { useApp } from '../../../../testing/unit/app';
import { readForPage } from './route-records';

@Component({ selector: 'test-page', template: '' })
class PageComponent {}

describe('a page that can’t read its course', () => {
    const app = useApp();

    const open = async (error: Error, goOn = false): Promise<boolean> => {
        const tell = vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockReset().mockResolvedValue(null);
        const goBack = vi.spyOn(CoreNavigator.instance, 'back').mockReset().mockResolvedValue();
        Router.resetConfig(['course/5', 'grades'].map(path => ({ path, component: PageComponent })));
        await CoreNavigator.navigate('/course/5');
        const route = CoreNavigator.getCurrentRoute();
        const loader: CoreLoader = runInInjectionContext(
            app.injector.get(EnvironmentInjector),
            () =>
                new CoreLoader({
                    read: () =>
                        readForPage(loader, route, async () => {
                            await (goOn && CoreNavigator.navigate('/grades'));
                            throw error;
                        }),
                }),
        );
        await loader.load();
        expect(loader.hasFailed).toBe(!goBack.mock.calls.length && !goOn);
        expect(tell.mock.calls).toEqual(goBack.mock.calls.map(() => [error]));

        return goBack.mock.calls.length > 0;
    };

    it.each([
        ['is left when there is none', new CoreWSError({ errorcode: 'invalidrecord' }), true],
        ['is left when its address lacks something', new Error('No course'), true],
        ['stays without a connection', new CoreNetworkError('Offline'), false],
        ['stays when the site is down', new CoreHttpError('Down', 503), false],
        ['stays when the site is being repaired', new CoreWSError({ errorcode: 'sitemaintenance' }), false],
    ])('%s', async (_name, error, isLeft) => expect(await open(error)).toBe(isLeft));

    it('doesn’t call back those who have gone on', async () => {
        expect(await open(new Error('No course'), true)).toBe(false);
    });
});

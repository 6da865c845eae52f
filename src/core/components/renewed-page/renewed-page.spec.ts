import { Component } from '@angular/core';
import { provideRouter, RouteReuseStrategy } from '@angular/router';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { CanLeaveGuard } from '@core/guards/can-leave';
import { CoreNavigator } from '@core/services/navigator';
import { NgZone, Router } from '@core/singletons/angular';
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { renewedPageRoute } from './renewed-page';

@Component({ selector: 'test-root', imports: [IonRouterOutlet], template: '<ion-router-outlet />' })
class RootComponent {}

@Component({ selector: 'test-form', template: '{{ account }}: <input />' })
class FormPage {
    static canLeave = vi.fn(async () => true);
    protected readonly account = CoreNavigator.getRouteParam('siteId');
    canLeave = FormPage.canLeave;
}

describe('A page that belongs to one account', () => {
    const app = useApp([
        provideRouter([
            { path: 'form', canDeactivate: [CanLeaveGuard], ...renewedPageRoute(['siteId'], async () => FormPage) },
        ]),
        { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
    ]);
    const go = (siteId: string, urlToOpen: string): Promise<boolean> =>
        NgZone.run(() => Router.navigate(['/form'], { queryParams: { siteId, urlToOpen } }));
    const getForm = (): HTMLElement => document.querySelector<HTMLElement>('test-form')!;
    const type = (text: string): unknown => (getForm().querySelector('input')!.value = text);
    const getTyped = (): string => getForm().querySelector('input')!.value;

    beforeAll(() => void render(app, RootComponent));

    it('gives nothing that was typed there to the account of the next link', async () => {
        await go('ana', 'a');
        type('secret');
        await go('ana', 'b');
        expect(getTyped()).toBe('secret');

        FormPage.canLeave.mockResolvedValueOnce(false);
        await go('bo', 'b');
        expect(getForm().textContent).toContain('ana');
        expect(getTyped()).toBe('secret');

        await go('bo', 'b');
        await vi.waitFor(() => expect(getForm().textContent).toContain('bo'));
        expect(document.querySelectorAll('test-form')).toHaveLength(1);
        expect(getTyped()).toBe('');
    });
});

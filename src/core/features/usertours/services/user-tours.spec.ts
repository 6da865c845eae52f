import { Component, type ComponentRef, CUSTOM_ELEMENTS_SCHEMA, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreHistory } from '@core/services/navigator/history';
import { BackPriority } from '@core/utils/back-button';
import { useApp } from '../../../../testing/unit/app';
import { openDatabases } from '../../../../testing/unit/databases';
import { render } from '../../../../testing/unit/render';
import { UserTourAlignment, UserTourSide } from '../classes/options';
import { CoreUserTourDirective } from '../directives/user-tour';
import { CoreUserTours } from './user-tours';

@Component({ template: '<p>About it, and all that else there is to say</p><button class="close">Close</button>' })
class ContentComponent {}

const tour = (id: string) => ({
    id,
    component: ContentComponent as Type<unknown>,
    side: UserTourSide.Bottom,
    alignment: UserTourAlignment.Start,
    delay: 0,
});

@Component({
    imports: [CoreUserTourDirective],
    template: `
        <ion-router-outlet style="display: block">
            @if (hasFirst) {
                <button id="first" style="display: block; margin: 50px; width: 80px" [userTour]="first">1</button>
            }
            <button id="second" [userTour]="second">2</button>
        </ion-router-outlet>
    `,
    schemas: [CUSTOM_ELEMENTS_SCHEMA],
})
class PageComponent {
    hasFirst = true;
    first = tour('first');
    second?: ReturnType<typeof tour>;
}

describe('user tours', () => {
    const app = useApp();
    let page: ComponentRef<PageComponent> | undefined;

    const getShown = (): HTMLElement[] => [
        ...document.querySelectorAll<HTMLElement>('core-user-tours-user-tour.is-active'),
    ];
    const getAll = (): Element[] => [...document.querySelectorAll('core-user-tours-user-tour')];
    const open = (members: Partial<PageComponent> = {}): PageComponent => {
        page = render(app, PageComponent, members);

        return page.instance;
    };
    const isPageHidden = (): boolean => !!document.querySelector('ion-router-outlet[aria-hidden="true"]');

    beforeAll(openDatabases);
    beforeEach(async () => {
        await CoreUserTours.initializeDatabase();
        await CoreUserTours.resetTours();
    });
    afterEach(async () => {
        page?.destroy();
        page = undefined;
        await vi.waitFor(() => expect(getAll()).toEqual([]));
    });

    it('shows a tour beside its control until the user has closed it, and never again', async () => {
        const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now());
        open();
        await vi.waitFor(() => expect(getShown()).toHaveLength(1));
        await vi.waitFor(() => expect(isPageHidden()).toBe(true));

        const control = document.querySelector('#first')!.getBoundingClientRect();
        const focus = getShown()[0].querySelector('.user-tour-focus')!.getBoundingClientRect();
        const getText = (): DOMRect => getShown()[0].querySelector('.user-tour-wrapper')!.getBoundingClientRect();
        expect([focus.left, focus.top, focus.width]).toEqual([control.left, control.top, control.width]);
        await vi.waitFor(() => expect(getText().left).toBeCloseTo(control.left));
        expect(getText().top).toBeGreaterThan(control.bottom);

        expect(getShown()[0].contains(document.activeElement)).toBe(true);
        expect(document.activeElement?.getAttribute('aria-label')).toBe('About it, and all that else there is to say');

        // Too early: it was meant for the page.
        getShown()[0].click();
        expect(getShown()).toHaveLength(1);

        now.mockRestore();
        await new Promise(resolve => setTimeout(resolve, 550));
        getShown()[0].querySelector<HTMLElement>('.close')!.click();
        expect(await CoreUserTours.isPending('first')).toBe(true);
        getShown()[0].click();
        await vi.waitFor(() => expect(getAll()).toEqual([]));
        expect(isPageHidden()).toBe(false);

        page?.destroy();
        open();
        await new Promise(resolve => setTimeout(resolve, 100));
        expect(getAll()).toEqual([]);
    });

    it('closes on "Back", which the browser tells the app as long as a tour is shown', async () => {
        const [addStop, removeStop] = (['addStop', 'removeStop'] as const).map(name =>
            vi.spyOn(CoreHistory.instance, name).mockReturnValue(),
        );

        open();
        await vi.waitFor(() => expect(getShown()).toHaveLength(1));
        expect(addStop).toHaveBeenCalledOnce();
        await new Promise(resolve => setTimeout(resolve, 550));

        // Other components have handlers of their own.
        const register = (priority: number, close: () => void): unknown => priority === BackPriority.TOUR && close();
        document.dispatchEvent(new CustomEvent('ionBackButton', { detail: { register } }));
        await vi.waitFor(() => expect(getAll()).toEqual([]));
        expect(removeStop).toHaveBeenCalledOnce();
        vi.restoreAllMocks();
    });

    it('keeps a text inside of the window that ends where its control does', async () => {
        open({ first: { ...tour('first'), alignment: UserTourAlignment.End } });
        await vi.waitFor(() => expect(getShown()).toHaveLength(1));

        const control = document.querySelector('#first')!.getBoundingClientRect();
        const text = getShown()[0].querySelector('.user-tour-wrapper')!;
        await vi.waitFor(() => expect(text.getBoundingClientRect().right).toBeCloseTo(control.right));
        expect(text.getBoundingClientRect().left).toBeGreaterThanOrEqual(0);
    });

    it('follows a control that moves because something else has grown', async () => {
        open();
        await vi.waitFor(() => expect(getShown()).toHaveLength(1));

        const control = document.querySelector('#first')!;
        const { top } = control.getBoundingClientRect();
        control.parentElement!.style.paddingTop = '30px';
        await vi.waitFor(() => {
            const focus = getShown()[0].querySelector('.user-tour-focus')!;
            expect([control, focus].map(element => element.getBoundingClientRect().top)).toEqual([top + 30, top + 30]);
        });
    });

    it('shows one at a time', async () => {
        open({ second: tour('second') });
        await vi.waitFor(() => expect(getAll()).toHaveLength(2));
        await vi.waitFor(() => expect(getShown()).toHaveLength(1));

        await CoreUserTours.dismiss();
        await vi.waitFor(() => expect(getShown()).toHaveLength(1));
        expect(isPageHidden()).toBe(true);

        await CoreUserTours.dismiss();
        expect(isPageHidden()).toBe(false);
        expect(await Promise.all(['first', 'second'].map(id => CoreUserTours.isPending(id)))).toEqual([false, false]);
    });

    it('closes the same tour of another page with it', async () => {
        open({ second: tour('first') });
        await vi.waitFor(() => expect(getAll()).toHaveLength(2));
        await vi.waitFor(() => expect(getShown()).toHaveLength(1));

        await CoreUserTours.dismiss();

        await vi.waitFor(() => expect(getAll()).toEqual([]));
    });

    it('goes with its control, also before it has come, and stays pending', async () => {
        const { first } = open({ first: { ...tour('first'), delay: 100 } });
        await new Promise(resolve => setTimeout(resolve, 50));
        page?.destroy();
        await new Promise(resolve => setTimeout(resolve, first.delay));
        await vi.waitFor(() => expect(getAll()).toEqual([]));

        open();
        await vi.waitFor(() => expect(getShown()).toHaveLength(1));
        page?.destroy();
        await vi.waitFor(() => expect(getAll()).toEqual([]));
        expect(await CoreUserTours.isPending('first')).toBe(true);
        expect(isPageHidden()).toBe(false);
    });

    it('comes and goes with its control', async () => {
        open();
        await vi.waitFor(() => expect(getShown()).toHaveLength(1));

        const control = document.querySelector<HTMLElement>('#first')!;
        control.style.display = 'none';
        await vi.waitFor(() => expect(getShown()).toEqual([]));
        await vi.waitFor(() => expect(isPageHidden()).toBe(false));

        control.style.display = 'block';
        await vi.waitFor(() => expect(getShown()).toHaveLength(1));
    });

    it('shows what the configuration allows', async () => {
        CoreConstants.CONFIG.disabledUserTours = ['first'];
        expect(await CoreUserTours.isPending('first')).toBe(false);
        expect(await CoreUserTours.isPending('second')).toBe(true);

        await CoreUserTours.acknowledge('second');
        CoreConstants.CONFIG.disableUserTours = true;
        await CoreUserTours.resetTours();
        CoreConstants.CONFIG.disableUserTours = false;
        expect(await CoreUserTours.isPending('second')).toBe(false);
    });
});

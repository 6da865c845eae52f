import { CoreError } from '@core/classes/errors/error';
import { useApp } from '../../../../testing/unit/app';
import { CoreDomUtils } from '../dom';
import { keepPageReadable } from './page-readability';

useApp();

it('An alert that follows a loading modal leaves the page readable', async () => {
    const root = document.body.appendChild(document.createElement('ion-app'));
    const page = root.appendChild(document.createElement('ion-router-outlet'));
    const loading = await CoreDomUtils.showModalLoading();

    // What pages do with a failure.
    const showing = CoreDomUtils.showErrorModal('No such course');
    void loading.dismiss();

    const alert = await showing;
    await vi.waitFor(() => expect(page.getAttribute('aria-hidden')).toBe('true'));
    await alert?.dismiss();
    await vi.waitFor(() => expect(document.querySelector('ion-loading, ion-alert')).toBeNull());

    expect(page.getAttribute('aria-hidden')).toBeNull();
    root.remove();
});

it('Overlays that close together leave the page readable', async () => {
    keepPageReadable();
    const root = document.body.appendChild(document.createElement('ion-app'));
    const page = root.appendChild(document.createElement('ion-router-outlet'));
    const overlays = [await CoreDomUtils.showAlert('', 'Go there?'), await CoreDomUtils.showAlert('', 'Really?')];
    await vi.waitFor(() => expect(page.getAttribute('aria-hidden')).toBe('true'));

    await Promise.all(overlays.map(overlay => overlay?.dismiss()));

    await vi.waitFor(() => expect(page.getAttribute('aria-hidden')).toBeNull());
    root.remove();
});

it('Loading modals stay away while one alert follows another, and come back after the last', async () => {
    const isShown = (): boolean => !!document.querySelector('ion-loading:not(.overlay-hidden)');
    const modals = [await CoreDomUtils.showModalLoading('First'), await CoreDomUtils.showModalLoading('Second')];

    const first = await CoreDomUtils.showAlert('', 'One');
    expect(isShown()).toBe(false);
    await first.dismiss();
    // Meanwhile the modals are on their way back.
    const second = await CoreDomUtils.showAlert('', 'Another');
    await vi.waitFor(() => expect(isShown()).toBe(false));
    const third = await CoreDomUtils.showAlert('', 'A third');
    await second.dismiss();
    expect(isShown()).toBe(false);

    await third.dismiss();
    await vi.waitFor(() => expect(document.querySelectorAll('ion-loading:not(.overlay-hidden)')).toHaveLength(2));
    modals[0].updateText('40 %');
    await vi.waitFor(() => expect(document.querySelector('ion-loading')?.textContent).toContain('40 %'));

    await Promise.all(modals.map(modal => modal.dismiss()));
    expect(document.querySelector('ion-loading')).toBeNull();
});

it('A loading modal that ends while it comes leaves nothing behind', async () => {
    const showing = CoreDomUtils.showModalLoading();
    const alert = await CoreDomUtils.showAlert('', 'Wait');
    const loading = await showing;
    await Promise.all([alert.dismiss(), loading.dismiss()]);

    await vi.waitFor(() => expect(document.querySelector('ion-loading, ion-alert')).toBeNull());
});

it('Work that takes a while blocks the screen until it ends, and its failure is told afterwards', async () => {
    const isBlocked = (): boolean => !!document.querySelector('ion-loading');
    const result = await CoreDomUtils.whileLoading(async () => isBlocked());
    expect([result, isBlocked()]).toEqual([true, false]);

    await CoreDomUtils.tryWhileLoading(async () => {
        throw new CoreError('No such course');
    }, 'core.error');
    expect(isBlocked()).toBe(false);
    await vi.waitFor(() => expect(document.querySelector('ion-alert')?.textContent).toContain('No such course'));
    await document.querySelector('ion-alert')?.dismiss();
});

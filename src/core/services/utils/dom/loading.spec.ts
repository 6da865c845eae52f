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

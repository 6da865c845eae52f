/*
 * Shows a toast above a fixed 150px footer and compares its rendered bottom edge with the free
 * part of the window, before and after the footer grows.
 */
import { useApp } from '../../../../testing/unit/app';
import { showToast, ToastDuration } from './toasts';

describe('notices', () => {
    useApp();

    it('leave free what is at the bottom of the page, also of the one that opens meanwhile', async () => {
        const bar = document.body.appendChild(document.createElement('ion-footer'));
        bar.style.cssText = 'position: fixed; inset: auto 0 0; height: 150px';

        const toast = await showToast({ message: 'Saved', duration: ToastDuration.STICKY });
        const getBottom = (): number =>
            toast.shadowRoot!.querySelector('.toast-wrapper')!.getBoundingClientRect().bottom;
        expect(getBottom()).toBeLessThanOrEqual(innerHeight - 150);

        bar.style.height = '250px';
        // The new height alone moves nothing: the toast measures the bars again on this event,
        // which its capturing listener on the document gets although it doesn't bubble.
        bar.dispatchEvent(new Event('ionViewDidEnter'));
        expect(getBottom()).toBeLessThanOrEqual(innerHeight - 250);

        await toast.dismiss();
        bar.remove();
    });
});

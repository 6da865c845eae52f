import type { TransitionOptions } from '@ionic/core/components';
import { corePageTransition } from './page-transition';

test('A page that still moves takes taps, but not the second half of the one that opened it', async () => {
    const [enteringEl, leavingEl] = ['new', 'old'].map(id => {
        const page = document.createElement('div');
        page.id = id;
        page.className = 'ion-page';
        // As Ionic leaves them until the end.
        page.style.pointerEvents = 'none';

        return page;
    });

    const start = performance.now();
    document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    corePageTransition(document.body, {
        baseEl: document.body,
        enteringEl,
        leavingEl,
        direction: 'forward',
    } as TransitionOptions);

    await vi.waitFor(() => expect(enteringEl.style.pointerEvents).toBe(''));
    expect(performance.now() - start).toBeGreaterThan(290);
    expect(leavingEl.style.pointerEvents).toBe('none');
});

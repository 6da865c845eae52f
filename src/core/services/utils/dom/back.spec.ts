import { closeBelowNotice, leaveOverlayOnBack } from './back';

describe('what lies above a page', () => {
    const dismissed: string[] = [];

    function show(name: string): void {
        const [tag, ...marks] = name.split('.');
        const overlay = Object.assign(document.createElement(tag), {
            presented: !marks.includes('leaving'),
            backdropDismiss: !marks.includes('locked'),
            dismiss: () => dismissed.push(name),
        });
        overlay.className = 'overlay';
        overlay.innerHTML = '<button class="core-modal-close"></button>';
        overlay.querySelector('button')!.onclick = () => dismissed.push(`button of ${name}`);
        document.body.append(overlay);
    }

    afterEach(() => {
        document.querySelectorAll('.overlay').forEach(overlay => overlay.remove());
        dismissed.length = 0;
    });

    it.each([
        { shown: [], closes: ['page'] },
        { shown: ['ion-toast'], closes: ['page'] },
        { shown: ['ion-modal', 'ion-popover', 'ion-toast'], closes: ['ion-popover'] },
        { shown: ['ion-modal', 'ion-modal.locked'], closes: ['button of ion-modal.locked'] },
        { shown: ['ion-modal', 'ion-alert.leaving'], closes: ['ion-modal'] },
        { shown: ['ion-modal.leaving'], closes: ['page'] },
    ])('closes, of $shown, $closes on the way back', ({ shown, closes }) => {
        shown.forEach(show);
        leaveOverlayOnBack(() => dismissed.push('page'));

        expect(dismissed).toEqual(closes);
    });

    it('leaves nothing while the app is busy', () => {
        show('ion-modal');
        show('ion-loading.locked');
        document.querySelector('ion-loading button')!.remove();
        leaveOverlayOnBack(() => dismissed.push('page'));

        expect(dismissed).toEqual([]);
    });

    it.each([
        // Ionic closes it.
        { shown: ['ion-modal'], closes: [] },
        { shown: ['ion-modal', 'ion-popover', 'ion-toast'], closes: ['ion-popover'] },
        { shown: ['ion-modal', 'ion-modal.locked', 'ion-toast'], closes: [] },
        { shown: ['ion-toast', 'ion-modal'], closes: [] },
    ])('closes, of $shown, $closes by the Escape key', ({ shown, closes }) => {
        shown.forEach(show);
        ['a', 'Escape'].forEach(key => closeBelowNotice(new KeyboardEvent('keydown', { key })));

        expect(dismissed).toEqual(closes);
    });
});

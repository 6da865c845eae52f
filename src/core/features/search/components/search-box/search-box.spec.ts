/*
 * Runs the search box against a real history table with one account signed in. It follows one user
 * through searching, clearing, focusing the box and choosing an earlier search, and `searched`
 * collects what the box emits on the way. The steps build on each other, so their order matters.
 */
import { KeyboardMock } from '@core/features/emulator/services/keyboard';
import { CoreKeyboard } from '@core/native/keyboard';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { SITE_SCHEMA } from '../../services/database/search-history';
import { CoreSearchBoxComponent } from './search-box';

const { app, signIn } = useAccounts([
    { provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA] },
    { provide: CoreKeyboard, useExisting: KeyboardMock },
]);

it('searches for enough letters, and offers what was searched for before', async () => {
    await signIn();
    const box = render(app, CoreSearchBoxComponent, { searchArea: 'people' });
    const element: HTMLElement = box.location.nativeElement;
    const searched: string[] = [];
    box.instance.onSubmit.subscribe(text => searched.push(text));

    // With the default minimum of 3, "ab" is too short and the blanks trim to nothing. " Eva " is
    // 3 letters once trimmed, so it just passes.
    for (const text of ['ab', '  ', ' Eva ', 'Marta']) {
        await box.instance.submit(text);
    }
    expect(searched).toEqual(['Eva', 'Marta']);

    box.instance.onClear.subscribe(() => searched.push('all'));
    // Browsers tell twice of a text that goes by its button.
    for (const event of ['ionInput', 'ionClear']) {
        element.querySelector('ion-searchbar')!.dispatchEvent(new CustomEvent(event, { detail: { value: '' } }));
    }
    const input = await vi.waitFor(() => {
        const input = element.querySelector('input');
        expect(input).not.toBeNull();

        return input!;
    });
    input.focus();
    // Pages in the background don't tell of it.
    input.dispatchEvent(new FocusEvent('focusin', { bubbles: true }));
    // "all" stands here once for two events: the first clearing empties `searched` in the
    // component, and the second then finds nothing to clear.
    expect(searched).toEqual(['Eva', 'Marta', 'all']);
    searched.pop();

    const entries = await vi.waitFor(() => {
        box.changeDetectorRef.detectChanges();
        const entries = [...element.querySelectorAll<HTMLElement>('ion-item')];
        // The box is empty, so no entry is filtered out, and the latest search comes first.
        expect(entries.map(({ textContent }) => textContent?.trim())).toEqual(['Marta', 'Eva']);

        return entries;
    });
    entries[1].click();
    // No waiting is needed, because `submit` emits before it first awaits.
    expect(searched).toEqual(['Eva', 'Marta', 'Eva']);
    await vi.waitFor(() => expect(element.querySelector('ion-item')).toBeNull());
    box.destroy();
});

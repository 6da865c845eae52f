/*
 * Opens the page with two accounts, one of which fails to tell its usage, and checks that both are
 * still listed.
 */
import { provideRouter } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import { NgZone } from '@core/singletons/angular';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { CoreSettingsHelper } from '../../services/settings-helper';
import { CoreSettingsSpaceUsagePage } from './space-usage';

const { app, signIn } = useAccounts([provideRouter([])]);

it('tells what the other accounts take when one can’t be opened', async () => {
    const { id } = await signIn('bo');
    await signIn('ana');
    // The first account, 'bo', always fails, and any other takes 2048 bytes, which the page shows
    // as 2 KB.
    vi.spyOn(CoreSettingsHelper.instance, 'getSiteSpaceUsage').mockImplementation(async siteId => {
        if (siteId === id) {
            throw new CoreError('Broken');
        }

        return { cacheEntries: 0, spaceUsage: 2048 };
    });
    const page = NgZone.run(() => render(app, CoreSettingsSpaceUsagePage));
    const getRows = () => [...(page.location.nativeElement as HTMLElement).querySelectorAll('ion-item')];

    await vi.waitFor(() => expect(getRows()).toHaveLength(2));
    // Both rows are there, but only one has a size, and only one has a button.
    expect(getRows().filter(row => row.textContent.includes('2 KB'))).toHaveLength(1);
    expect(getRows().filter(row => row.querySelector('ion-button'))).toHaveLength(1);
    page.destroy();
});

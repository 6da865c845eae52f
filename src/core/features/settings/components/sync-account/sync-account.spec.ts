/*
 * Taps the entry and checks the one message that follows, with the synchronisation and the list of
 * refused work replaced by mocks. No refusal gives the plain success text, one is named, and two
 * are given as a number.
 */
import { CoreConfig } from '@core/services/config';
import { CoreRefusedWork, type RefusedPiece } from '@core/services/refused-work';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useApp } from '../../../../../testing/unit/app';
import { render } from '../../../../../testing/unit/render';
import { CoreSettingsHelper } from '../../services/settings-helper';
import { CoreSettingsSyncAccountComponent } from './sync-account';

describe('The button that synchronises an account', () => {
    const app = useApp();

    // The spies sit on shared service instances, so they are taken off before the next case sets
    // its own.
    afterEach(() => void vi.restoreAllMocks());

    it.each([
        { refused: [], said: 'core.settings.synchronized' },
        { refused: ['Essay'], said: 'Not accepted by the site: Essay' },
        { refused: ['Essay', 'Poem'], said: expect.stringContaining('refused 2 things') },
    ])('says what has become of the work when the site refuses $refused', async ({ refused, said }) => {
        const works = refused.map(name => ({ name }) as RefusedPiece);
        // Stands for the Wi-Fi setting being off.
        vi.spyOn(CoreConfig.instance, 'get').mockResolvedValue(0);
        vi.spyOn(CoreRefusedWork.instance, 'getAll').mockResolvedValue(works);
        vi.spyOn(CoreSettingsHelper.instance, 'synchronizeSite').mockResolvedValue();
        const showToast = vi.spyOn(CoreDomUtils.instance, 'showToast').mockResolvedValue(undefined as never);
        const entry = render(app, CoreSettingsSyncAccountComponent, { siteId: 'a', name: 'Ana' });

        (entry.location.nativeElement as HTMLElement).querySelector('ion-item')!.click();
        // The click returns before `synchronize` is through its awaits, and the toast comes after
        // the last of them.
        await vi.waitFor(() => expect(showToast).toHaveBeenCalledOnce());
        expect(showToast.mock.lastCall![0]).toEqual(said);
        entry.destroy();
    });
});

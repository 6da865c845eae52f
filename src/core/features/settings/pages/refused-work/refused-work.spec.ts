/*
 * Follows one refused piece of work through the page, against the database of a signed-in account.
 * The test changes the rows itself and then triggers the event by which the page learns of it.
 * First the page is empty, then the piece appears, then its row is deleted, and only a new visit
 * says that nothing is left.
 */
import { NgZone } from '@angular/core';
import { markAsRefused } from '@core/classes/outbox/rows';
import { SYNC_TABLE_NAME } from '@core/services/database/sync';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { CoreRefusedWorkPage } from './refused-work';

describe('The page with all refused work', () => {
    const { app, signIn } = useAccounts();

    test('It shows what is refused while somebody looks at it, and says that nothing is left when that is so', async () => {
        await signIn();
        const siteId = CoreSites.getCurrentSiteId();
        const db = await CoreSites.getSiteDb(siteId);
        const row = { component: 'letters', id: '1', time: 1 };
        const zone = app.injector.get(NgZone);
        // Runs in the zone of Angular so that the page is drawn again after its listener has
        // changed something.
        const tell = (): void => zone.run(() => CoreEvents.trigger('refused_work_changed', {}, siteId));
        const page = zone.run(() => render(app, CoreRefusedWorkPage));
        const element: HTMLElement = page.location.nativeElement;
        // Called by hand, since no navigation takes place here that would call it.
        await zone.run(() => page.instance.ionViewWillEnter());
        await expect.poll(() => element.querySelector('core-empty-box')).not.toBeNull();

        await db.insertRecord(SYNC_TABLE_NAME, row);
        const work = {
            ...{ component: 'letters', syncid: '1', whole: null, name: 'A letter', reason: 'Too late.' },
            ...{ label: null, text: '', page: null, folder: null, time: 1, istold: 0 },
        };
        // The event is sent after the write is done, because the page reads the list again as soon
        // as it hears of it.
        await markAsRefused(db, [{ outbox: { table: SYNC_TABLE_NAME }, row, work }]);
        tell();
        await expect.poll(() => element.textContent).toContain('A letter');

        // It is on its way again.
        await db.deleteRecords(SYNC_TABLE_NAME, row);
        tell();
        // A fixed wait, because polling for a missing box would succeed at once, before the page
        // had time to react.
        await new Promise(resolve => setTimeout(resolve, 300));
        expect(element.querySelector('core-empty-box')).toBeNull();

        // Entering the page again also accepts an empty list, which the event alone does not bring
        // about.
        await zone.run(() => page.instance.ionViewWillEnter());
        await expect.poll(() => element.querySelector('core-empty-box')).not.toBeNull();
        page.destroy();
    });
});

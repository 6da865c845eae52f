/*
 * Renders the page of showStartProblem and reads its text. The error is undefined here, which
 * selects UNKNOWN, the one problem that gives way to a loading message while tables are being
 * updated. The text is polled, as it may follow after the promise has resolved.
 */
import { updateTables } from '@core/classes/database/update-tables';
import type { SQLiteDB } from '@core/classes/sqlitedb';
import { CoreConstants } from '@core/constants';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useApp } from '../testing/unit/app';
import { showStartProblem } from './start-problem';

describe('Who waits for the start of the app', () => {
    useApp();
    let root: HTMLElement;

    beforeEach(() => {
        // The component's selector is app-root, and bootstrapping fails without a matching
        // element.
        root = document.body.appendChild(document.createElement('app-root'));
    });

    afterEach(() => root.remove());

    it('is offered another one', async () => {
        await showStartProblem(undefined);

        await vi.waitFor(() => expect(root.innerText).toContain('Try again'));
    });

    it('is asked for patience while the device brings up to date what older versions have stored', async () => {
        const migration = new CorePromisedValue<void>();
        // The migration stays pending until it is resolved below, so the page is created in the
        // middle of an update.
        const update = updateTables({} as SQLiteDB, { migrate: () => migration }, 1);
        await showStartProblem(undefined);

        await vi.waitFor(() => expect(root.innerText).toContain('Loading'));
        expect(root.innerText).not.toContain('Try again');
        migration.resolve();
        await update;
    });

    it('is told in the default language of the app, also with texts that its parent has', async () => {
        CoreConstants.CONFIG.default_lang = 'de-du';
        await showStartProblem(undefined);

        await vi.waitFor(() => expect(root.innerText).toContain('Noch einmal versuchen'));
    });
});

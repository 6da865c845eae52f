/*
 * Renders the detail component with a mocked `loadReport` and checks how it gathers pages and
 * opens cards. Each test queues the pages it needs before it calls `open`; once those are used up,
 * the mock answers with an empty page, which ends the loading.
 */
import { type ComponentRef, NgZone } from '@angular/core';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { CoreReportBuilder, type CoreReportBuilderService } from '../../services/reportbuilder';
import type { LoadedReport } from '../../services/types';
import { CoreReportBuilderReportDetailComponent } from './report-detail';

/**
 * Each number makes a row of two cells: 2 gives 2 and 200. Without numbers the page has no rows.
 */
const page = (...cells: number[]): LoadedReport => ({
    details: { id: 7, name: 'Visits', source: 'core\\reports\\visits', timemodified: 1 },
    data: { headers: ['Name', 'Day'], rows: cells.map(cell => ({ columns: [cell, cell * 100] })) },
});

describe('The rows of a report', () => {
    const { app, server, signIn } = useAccounts();
    const load = vi.fn<CoreReportBuilderService['loadReport']>();
    let view: ComponentRef<CoreReportBuilderReportDetailComponent>;

    const open = (layout: string): void => {
        // Rendering inside Angular's zone lets the view refresh when the mocked promises resolve.
        view = app.injector
            .get(NgZone)
            .run(() => render(app, CoreReportBuilderReportDetailComponent, { reportId: '7', layout }));
    };
    const findAll = (selector: string): HTMLElement[] => [...view.location.nativeElement.querySelectorAll(selector)];

    beforeAll(async () => {
        server.functions['core_filters_get_available_in_context'] = () => ({ filters: [], warnings: [] });
        await signIn();
    });
    beforeEach(() => {
        vi.spyOn(CoreReportBuilder.instance, 'loadReport').mockImplementation(load);
        // The component ignores this failure, so the rows have to appear even when the view can't
        // be reported.
        vi.spyOn(CoreReportBuilder.instance, 'viewReport').mockRejectedValue(new Error('Offline'));
        // The reset also drops queued pages that an earlier test has left unused.
        load.mockReset().mockResolvedValue(page());
    });
    afterEach(() => {
        view.destroy();
        vi.restoreAllMocks();
    });

    it('come page by page, until one is empty', async () => {
        load.mockResolvedValueOnce(page(1, 2)).mockResolvedValueOnce(page(3));
        open('table');

        await vi.waitFor(() => expect(load).toHaveBeenCalledTimes(3));
        // The id arrives as text and is passed on as a number. The third page is the empty one
        // that stops the loading.
        expect(load.mock.calls).toEqual([
            [7, 0],
            [7, 1],
            [7, 2],
        ]);
        expect(findAll('tbody td:first-child').map(cell => cell.innerText.trim())).toEqual(['1', '2', '3']);
    });

    it('open one at a time where they are cards', async () => {
        load.mockResolvedValueOnce(page(1, 2));
        open('card');
        await vi.waitFor(() => expect(findAll('section')).toHaveLength(2));

        findAll('section ion-button')[1].click();
        await vi.waitFor(() => expect(findAll('section')[1].innerText).toContain('200'));
        // A closed card shows one column when the report has no settings, so the 100 of the
        // untouched first card stays hidden.
        expect(findAll('section')[0].innerText).not.toContain('100');
    });
});

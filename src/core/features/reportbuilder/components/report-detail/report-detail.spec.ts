import { CoreDomUtils } from '@core/services/utils/dom';
import { CorePromisedValue } from '@core/utils/promised-value';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import { CoreReportBuilder } from '../../services/reportbuilder';
import type { LoadedReport } from '../../services/types';
import { CoreReportBuilderReportDetailComponent } from './report-detail';

const page = (...cells: string[]): LoadedReport => ({
    details: { id: 7, name: 'Visits', source: 'core\\reports\\visits', timemodified: 1 },
    data: { headers: ['Name', 'Day'], rows: cells.map(cell => ({ columns: [cell, 'Monday'] })) },
});

describe('The rows of a report', () => {
    const { app, server, signIn } = useAccounts();
    const load = vi.fn<(id: number, page: number, limit: number) => Promise<LoadedReport | undefined>>();
    let view: CoreReportBuilderReportDetailComponent;
    let destroy: () => void;

    const getRows = (): unknown[] | undefined => view.state$.value.report?.data.rows.map(({ columns }) => columns[0]);
    const loadMore = async (): Promise<void> => {
        const complete = vi.fn();
        await view.fetchMoreInfo(complete);
        expect(complete).toHaveBeenCalledOnce();
    };

    beforeAll(async () => {
        server.functions['core_filters_get_available_in_context'] = () => ({ filters: [], warnings: [] });
        await signIn();
    });
    beforeEach(async () => {
        vi.spyOn(CoreReportBuilder.instance, 'loadReport').mockImplementation(load as never);
        vi.spyOn(CoreReportBuilder.instance, 'viewReport').mockRejectedValue(new Error('Offline'));
        vi.spyOn(CoreReportBuilder.instance, 'invalidateReport').mockResolvedValue();
        vi.spyOn(CoreDomUtils.instance, 'showErrorModalDefault').mockResolvedValue(null);
        load.mockReset().mockResolvedValueOnce(page('a', 'b'));

        const ref = render(app, CoreReportBuilderReportDetailComponent, { reportId: '7' });
        // An end of the list that is in view asks for more by itself.
        (ref.location.nativeElement as HTMLElement).style.display = 'none';
        view = ref.instance;
        destroy = () => ref.destroy();
        await vi.waitFor(() => expect(view.state$.value.loaded).toBe(true));
    });
    afterEach(() => {
        destroy();
        vi.restoreAllMocks();
    });

    it('come page by page, until one is empty', async () => {
        load.mockResolvedValueOnce(page('c')).mockResolvedValueOnce(page());
        await loadMore();
        await loadMore();
        await loadMore();

        expect(getRows()).toEqual(['a', 'b', 'c']);
        expect(load.mock.calls).toEqual([
            [7, 0, 20],
            [7, 1, 20],
            [7, 2, 20],
        ]);
        expect(view.state$.value).toMatchObject({ page: 2, canLoadMoreRows: false, errorLoadingRows: false });
    });

    it('stop at a failure, and go on after a refresh', async () => {
        load.mockResolvedValueOnce(page('c')).mockRejectedValueOnce(new Error('Down'));
        await loadMore();
        await loadMore();
        expect(view.state$.value).toMatchObject({ page: 2, canLoadMoreRows: false, errorLoadingRows: true });

        load.mockResolvedValueOnce(page('new'));
        await view.refreshReport();
        expect(getRows()).toEqual(['new']);
        expect(view.state$.value).toMatchObject({ page: 0, canLoadMoreRows: true, errorLoadingRows: false });
    });

    it('never come twice: what was asked for before a refresh is left out', async () => {
        const late = new CorePromisedValue<LoadedReport>();
        load.mockReturnValueOnce(late).mockResolvedValueOnce(page('a', 'b'));

        const more = loadMore();
        await view.refreshReport();
        late.resolve(page('c'));
        await more;

        expect(getRows()).toEqual(['a', 'b']);
        expect(view.state$.value.page).toBe(0);
    });

    it('go on where they were when a refresh has failed', async () => {
        load.mockResolvedValueOnce(page('c')).mockRejectedValueOnce(new Error('Down'));
        await loadMore();
        await view.refreshReport();
        load.mockResolvedValueOnce(page('d'));
        await loadMore();

        expect(load.mock.lastCall).toEqual([7, 2, 20]);
        expect(getRows()).toEqual(['a', 'b', 'c', 'd']);
    });

    it('open one at a time', () => {
        view.toggleRow(9);
        view.toggleRow(1);

        expect(view.state$.value.report?.data.rows.map(({ isExpanded }) => !!isExpanded)).toEqual([false, true]);
    });
});

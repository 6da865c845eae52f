/*
 * Turns the table of recordings that a site sends into entries a page can show. parseRecordings
 * reads the rows from JSON and makes one entry of each: the name becomes plain text, readPlaybacks
 * searches the playback cell for links, and the other cells go through readCell to become labelled
 * details. The columns supply label and format, so a cell without a column is dropped.
 */
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { MEETING_PLAYBACK_TYPES } from '@core/site-protocol/meeting';

interface RecordingsColumn {
    key: string;
    label: string;
    formatter?: string;
    allowHTML?: boolean;
}

/** The recordings as the site draws them on its own page. */
export interface RecordingsTable {
    columns: RecordingsColumn[];

    /** A list of rows in JSON. Each has its cells by the keys of their columns. */
    data?: string;

    /** The same rows. */
    parsedData?: Record<string, unknown>[];
}

export interface PlaybackLink {
    name: string;
    url: string;
    icon: string;
}

export interface RecordingDetail {
    label: string;
    value: string;
    allowHTML: boolean;
}

export interface RecordingEntry {
    name: string;
    playbackLabel: string;
    playbacks: PlaybackLink[];
    details: RecordingDetail[];
    expanded: boolean;
}

const PLAYBACK_ICONS: Record<string, string> = {
    [MEETING_PLAYBACK_TYPES.NOTES]: 'far-file-lines',
    [MEETING_PLAYBACK_TYPES.PODCAST]: 'fas-microphone-lines',
    [MEETING_PLAYBACK_TYPES.SCREENSHARE]: 'fas-display',
    [MEETING_PLAYBACK_TYPES.STATISTICS]: 'fas-chart-line',
    [MEETING_PLAYBACK_TYPES.VIDEO]: 'fas-video',
};

/** What is no detail: the links are shown apart, and the tools are the site's. */
const OTHER_CELLS = ['actionbar', 'playback'];

export function parseRecordings({ columns, data }: RecordingsTable): RecordingEntry[] {
    const rows = CoreTextUtils.parseJSON<Record<string, unknown>[]>(data ?? '[]', []);
    const find = (key: string): RecordingsColumn | undefined => columns.find(column => column.key === key);

    return rows.map(row => ({
        name: CoreTextUtils.cleanTags(String(row['recording'] ?? ''), { singleLine: true }),
        playbackLabel: find('playback')?.label ?? '',
        playbacks: readPlaybacks(String(row['playback'] ?? '')),
        details: Object.entries(row).flatMap(([key, value]) => {
            // Undefined both for the keys kept out on purpose and for those without a column. The
            // empty list returned below then makes flatMap leave the cell out.
            const column = OTHER_CELLS.includes(key) ? undefined : find(key);
            // The comparison is strict, so a duration of 0 is still read and shown as "0".
            const text = column && value !== '' ? readCell(column, value) : undefined;

            return column && text !== undefined
                ? { label: column.label, value: text, allowHTML: !!column.allowHTML }
                : [];
        }),
        expanded: false,
    }));
}

function readPlaybacks(html: string): PlaybackLink[] {
    // A link without a data-target, or with one that has no icon above, gets the play icon. A
    // missing href leaves the address empty, and the link stays in the list.
    return [...CoreDomUtils.convertToElement(html).querySelectorAll('a')].map(link => ({
        name: link.textContent?.trim() ?? '',
        url: link.getAttribute('href') ?? '',
        icon: PLAYBACK_ICONS[link.dataset['target'] ?? ''] ?? 'fas-circle-play',
    }));
}

/** Nothing when the cell shows nothing. */
function readCell({ formatter, allowHTML }: RecordingsColumn, value: unknown): string | undefined {
    // '1772366400000' is numeric and becomes a date, whereas 'soon' gives NaN and goes on to be
    // handled like a cell without a formatter.
    if (formatter === 'customDate' && !isNaN(Number(value))) {
        return CoreTimeUtils.userDate(Number(value), 'core.strftimedaydate');
    }
    if (!allowHTML || typeof value !== 'string') {
        return String(value);
    }

    const cell = CoreDomUtils.convertToElement(value);
    // An image counts as content although it has no text. '<p> </p>' has neither, so its detail is
    // left out.
    if (!cell.querySelector('img') && !cell.textContent?.trim()) {
        return undefined;
    }

    // Teachers change it on the site's page with a link beside it.
    const editable = cell.querySelector('.quickeditlink');

    // Only the inside of the first span is kept, which leaves the edit link behind. A cell without
    // that wrapper is returned as it came.
    return editable ? (editable.querySelector('span')?.innerHTML.trim() ?? '') : value;
}

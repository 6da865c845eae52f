/*
 * Gives parseRecordings one row with many kinds of cells, and then tables that hold no usable
 * rows. The details are expected in the order of the row's cells, which is the order the parser
 * goes by.
 */
import { useApp } from '../../../../testing/unit/app';
import { parseRecordings } from './recordings';

describe('recordings of meetings', () => {
    useApp();

    test('are read out of the site’s table', () => {
        const html = { allowHTML: true };
        const [recording] = parseRecordings({
            columns: [
                { key: 'playback', label: 'Playback', ...html },
                { key: 'recording', label: 'Name', ...html },
                { key: 'note', label: 'Note', ...html },
                { key: 'preview', label: 'Preview', ...html },
                { key: 'empty', label: 'Empty', ...html },
                { key: 'date', label: 'Date', formatter: 'customDate' },
                { key: 'later', label: 'Later', formatter: 'customDate' },
                { key: 'duration', label: 'Duration' },
                { key: 'actionbar', label: 'Tools', ...html },
            ],
            data: JSON.stringify([
                {
                    playback:
                        '<a data-target="video" href="https://site.example/1?a=1&amp;b=2"> Film </a><a href="2">Other</a>',
                    recording: 'Fish &amp; <b>boats</b>',
                    note: '<div class="quickeditlink"><span> <i>Bring</i> soup </span><a title="Edit"></a></div>',
                    preview: '<img src="3.png">',
                    empty: '<p> </p>',
                    date: '1772366400000',
                    later: 'soon',
                    duration: 0,
                    actionbar: '<a>Delete</a>',
                    unknown: 'x',
                    missing: '',
                },
            ]),
        });

        // The name has lost its tags and its entity is decoded, while the same cell stays HTML
        // among the details. The first link's data-target picks the video icon; the second link
        // has none and gets the default.
        expect(recording).toMatchObject({
            name: 'Fish & boats',
            playbackLabel: 'Playback',
            playbacks: [
                { name: 'Film', url: 'https://site.example/1?a=1&b=2', icon: 'fas-video' },
                { name: 'Other', url: '2', icon: 'fas-circle-play' },
            ],
        });
        // Six of the eleven cells are left. The playback and actionbar cells are kept out by key,
        // "empty" shows nothing, and "unknown" and "missing" have no column. The number 0 stays,
        // because only an empty string counts as no value.
        expect(recording.details.map(({ label, value }) => `${label}: ${value}`)).toEqual([
            'Name: Fish &amp; <b>boats</b>',
            'Note: <i>Bring</i> soup',
            'Preview: <img src="3.png">',
            expect.stringMatching(/^Date: \w+day, .* 2026$/),
            'Later: soon',
            'Duration: 0',
        ]);
    });

    // Missing data is read as an empty list, and broken JSON falls back to one.
    test.each([undefined, '[oh', '[]'])('are none for %s', data => {
        expect(parseRecordings({ columns: [], data })).toEqual([]);
    });
});

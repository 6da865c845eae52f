/*
 * Checks where the parts of an unpacked package are shown from, when its archive has to be fetched
 * again, and which packages are refused. The files are written once, into the folder that the code
 * under test works out itself, and shared by the cases. The test about fetching deletes that
 * folder, so the cases that look for files have to come before it.
 */
import { CoreConstants } from '@core/constants';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { useFilepool } from '../../../../../testing/unit/filepool';
import { SCORM_COMPONENT } from '../../component';
import type { ScormRecord, ScormSco } from '../types';
import { getScormFolder, getScoSrc, isScormUnsupported, shouldDownloadMainFile } from './package';

const { DOWNLOADED, DOWNLOADING, OUTDATED } = CoreConstants;

describe('The archive of a learning package', () => {
    const pool = useFilepool();
    const scorm = { id: 7, coursemodule: 50, sha1hash: 'one' } as ScormRecord;
    let folder: string;

    beforeAll(async () => {
        folder = await getScormFolder(scorm, pool.siteId);
        // These names hold spaces, `#` or `%`, and only for such paths does `getScoSrc` look for a
        // file. `parts/start.htm` needs none, so it isn't written.
        await CoreFile.writeFile(`${folder}/parts/Übung #1.htm`, 'Wer geht zuletzt?');
        await CoreFile.writeFile(`${folder}/my parts/start.htm`, 'Start');
        await CoreFile.writeFile(`${folder}/100%/start.htm`, 'Start');
    });

    // A leading `?` is dropped, and parameters join an existing query with `&`. `my%20parts` stays
    // as it is, because encoding it again gives `my%2520parts`, where there is no file; `100%`
    // does name a folder and becomes `100%25`.
    test.each([
        ['parts/start.htm', '?a=1', 'parts/start.htm?a=1'],
        ['parts/page.htm?x=2', 'b=3', 'parts/page.htm?x=2&b=3'],
        ['parts/Übung #1.htm', '', `parts/${encodeURIComponent('Übung #1.htm')}`],
        ['my parts/start.htm', '', 'my%20parts/start.htm'],
        ['my%20parts/start.htm', 'a=1', 'my%20parts/start.htm?a=1'],
        ['100%/start.htm', '', '100%25/start.htm'],
    ])('shows the part "%s" with "%s"', async (launch, value, end) => {
        const src = await getScoSrc(scorm, { launch, extradata: [{ element: 'parameters', value }] } as ScormSco);

        // Only the end is compared, as the beginning depends on where the folder lies.
        expect(src.endsWith(`/${end}`)).toBe(true);
    });

    test.each([
        ['www.example.org/course', 'https://www.example.org/course'],
        ['HTTPS://example.org/course', 'HTTPS://example.org/course'],
    ])('leaves %s where it is', async (launch, src) => {
        expect(await getScoSrc(scorm, { launch } as ScormSco)).toBe(src);
    });

    test('is fetched again only when it has changed, or its files are gone', async () => {
        // The hash is given only with the first status. The later answers of false need the stored
        // row to keep it.
        const store = (status: string, hash?: string): Promise<void> =>
            CoreFilepool.storePackageStatus(pool.siteId, status, SCORM_COMPONENT, 50, hash);
        expect(await shouldDownloadMainFile(scorm)).toBe(true);

        await store(DOWNLOADED, 'one');
        // Somebody wants it anew.
        expect(await shouldDownloadMainFile(scorm)).toBe(true);
        // Outdated with an unchanged hash means that something else of the activity is new, so the
        // unpacked files still serve.
        await store(OUTDATED);
        expect(await shouldDownloadMainFile(scorm)).toBe(false);
        // During a download the status before it counts, which is outdated here, so the answer
        // stays the same.
        await store(DOWNLOADING);
        expect(await shouldDownloadMainFile(scorm)).toBe(false);
        expect(await shouldDownloadMainFile({ ...scorm, sha1hash: 'two' })).toBe(true);

        // Row and hash are as before; the missing folder alone changes the answer.
        await CoreFile.removeDir(folder);
        expect(await shouldDownloadMainFile(scorm)).toBe(true);
    });

    test.each([
        [{ version: 'SCORM_1.3' }, 'errorinvalidversion'],
        [{ protectpackagedownloads: true }, 'errornotdownloadable'],
        [{ packageurl: 'https://a.example/imsmanifest.xml' }, 'errorpackagefile'],
        [{}, undefined],
    ])('of %o is refused with %s', (fields, reason) => {
        // Each case spoils one field of a playable record. The address shows that capitals and a
        // query after the ending are accepted.
        const record = { ...scorm, version: 'SCORM_1.2', packageurl: 'https://a.example/A.ZIP?token=1', ...fields };

        expect(isScormUnsupported(record)).toBe(reason && `addon.mod_scorm.${reason}`);
    });
});

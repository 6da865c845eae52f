/*
 * Tests how the uploader fills draft areas, keeps files that have to wait, reads lists of accepted
 * types and names recordings. The site is played by a map of draft areas, which the fake transfer
 * fills and the fake delete function empties, so a test can look at exactly what arrived. Files
 * are written through CoreFile, and site files come from the download of the same transfer. The
 * areas, the files and the signed-in site are shared by the tests, which is why they use paths,
 * lists and folders of their own.
 */
import { CoreOutdatedWorkError } from '@core/classes/outbox/outbox';
import { CoreFileTransfer, FileTransferError } from '@core/native/file-transfer';
import type { FileEntry } from '@core/native/file-system';
import { CoreConstants } from '@core/constants';
import { CoreFile, CoreFileProvider } from '@core/services/file';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useFilepool } from '../../../../testing/unit/filepool';
import { FILE_UPLOADER_SITE_SCHEMA } from './database/drafts';
import { CoreFileUploader } from './fileuploader';
import { getDraftFolder } from './fileuploader/form-files';

/** The site's draft areas: contents by name. */
const areas = new Map<number, Record<string, string>>();
/**
 * Set by a test to lose one answer. The next upload that stores its file resets it and throws, so
 * the site has the file although the app sees a failure.
 */
let isAnswerLost = false;

const transfer = {
    onProgress: () => undefined,
    async download(url: string, target: string) {
        return CoreFile.writeFile(target, `content of ${url.split('/').at(-1)?.split('?')[0]}`);
    },
    async upload(uri: string, _url: string, { fileName, params }: { fileName: string; params: { itemid: string } }) {
        // An itemid that is 0 or no number opens a new area. Its number is fresh because the map
        // only grows: with no areas it is 100, with one it is 101.
        const id = Number(params.itemid) || areas.size + 100;
        const area = areas.get(id) ?? {};
        areas.set(id, area);

        // A name that is taken is refused with an error in the answer, and the old content stays.
        // To replace a file, the uploader must therefore delete it first.
        if (fileName in area) {
            return { response: JSON.stringify([{ error: 'fileexist', errortype: 'fileexist' }]) };
        }
        area[fileName] = await CoreFile.readFile(uri);

        if (isAnswerLost) {
            isAnswerLost = false;
            throw new FileTransferError(-1, '', '', 0, '', '');
        }

        return { response: JSON.stringify([{ itemid: id }]) };
    },
};

const pool = useFilepool([
    { provide: CoreFileTransfer, useValue: { create: () => transfer } },
    { provide: CORE_SITE_SCHEMAS, useValue: [FILE_UPLOADER_SITE_SCHEMA], multi: true },
]);
const { server } = pool;

// Reads only the first name of the list, so it removes one file per call, and the area has to
// exist.
server.functions['core_files_delete_draft_files'] = parameters => {
    delete areas.get(Number(parameters['draftitemid']))![parameters['files[0][filename]']];

    return { parentpaths: ['/'], warnings: [] };
};

/**
 * The content is the path unless something else is given, so files from different paths can be
 * told apart after the upload.
 */
const write = (path: string, content = path): Promise<FileEntry> => CoreFile.writeFile(path, content);
const onSite = (filename: string): RemoteFileInfo => ({
    filename,
    fileurl: `${server.url}/pluginfile.php/5/mod_forum/attachment/7/${filename}`,
    timemodified: 1000,
});
const getNames = async (folder: string): Promise<string[]> =>
    (await CoreFile.getDirectoryContents(folder)).map(({ name }) => name).sort();

describe('The files of a form', () => {
    it('reach a new draft area, each under a name of its own, and stay on the device', async () => {
        const [kept, fetched] = [onSite('Report.pdf'), onSite('plan.txt')];
        await CoreFilepool.downloadUrl(pool.siteId, kept.fileurl!, false, undefined, undefined, 1000);
        const photo = await write('tmp/a/photo.jpg', 'other');

        // The names report.pdf and Report.pdf differ only in case, which counts as a clash. The
        // new file gives way and becomes report(1).pdf, while the one from the site keeps its
        // name.
        const id = await CoreFileUploader.uploadOrReuploadFiles([await write('tmp/report.pdf'), photo, kept, fetched]);

        expect(areas.get(id)).toEqual({
            'report(1).pdf': 'tmp/report.pdf',
            'photo.jpg': 'other',
            'Report.pdf': 'content of Report.pdf',
            'plan.txt': 'content of plan.txt',
        });
        // toEqual ignores the order of keys, so the order of the uploads is compared separately.
        expect(Object.keys(areas.get(id)!)).toEqual(['report(1).pdf', 'photo.jpg', 'Report.pdf', 'plan.txt']);
        expect(await CoreFile.readFile(photo.toURL())).toBe('other');

        // Only what was fetched to be sent goes again.
        const getState = ({ fileurl = '' }: RemoteFileInfo) =>
            CoreFilepool.getFileStateByUrl(pool.siteId, fileurl, 1000);
        await vi.waitFor(async () => expect(await getState(fetched)).toBe(CoreConstants.NOT_DOWNLOADED));
        expect(await getState(kept)).toBe(CoreConstants.DOWNLOADED);
    });

    // The device's copy is recorded with time 1000 and has 19 bytes. It is used if the site
    // reports the same time and size, or no longer has the file. A time of 1010, a time of 990
    // with 3 bytes, or an answer without these headers leads to one download.
    it.each([
        { title: 'the same file', time: 1000, isFetched: false },
        { title: 'a newer one of the same name', time: 1010, isFetched: true },
        { title: 'an older one of the same name', time: 990, size: 3, isFetched: true },
        { title: 'one that it tells nothing about', isFetched: true },
        { title: 'no such file any more', status: 404, isFetched: false },
    ])('are fetched from the site unless the device has the same ones: the site has $title', async expected => {
        const { isFetched, size = 'content of film.mp4'.length, status, time } = expected;
        const film = onSite('film.mp4');
        await CoreFilepool.removeFileByUrl(pool.siteId, film.fileurl!);
        await CoreFilepool.downloadUrl(pool.siteId, film.fileurl!, false, undefined, undefined, 1000);
        const headers = time && {
            'Last-Modified': new Date(time * 1000).toUTCString(),
            'Content-Length': String(size),
        };
        pool.network.answer = request =>
            request.method === 'HEAD' && request.url.includes('film.mp4')
                ? { status, headers: headers || undefined }
                : server.answer(request);
        // The spy starts after the download that prepared the copy, so only those made by the
        // upload are counted.
        const download = vi.spyOn(transfer, 'download');

        // The second file is named after the case, which makes each list a new one. The same list
        // again would go on with the earlier draft area and send nothing.
        const id = await CoreFileUploader.uploadOrReuploadFiles([film, await write(`tmp/${expected.title}.txt`)]);
        expect(areas.get(id)).toMatchObject({ 'film.mp4': 'content of film.mp4' });
        expect(download).toHaveBeenCalledTimes(isFetched ? 1 : 0);
        download.mockRestore();
    });

    it('are refused if neither the site nor the device has one of them', async () => {
        pool.network.answer = request => (request.method === 'HEAD' ? { status: 404 } : server.answer(request));
        const files = [onSite('gone.txt'), await write('tmp/h/new.txt')];

        await expect(CoreFileUploader.uploadOrReuploadFiles(files)).rejects.toBeInstanceOf(CoreOutdatedWorkError);
        pool.network.answer = server.answer;
    });

    it('go on where a try has ended, unless the list is another one', async () => {
        const files = [await write('tmp/g/1.txt'), await write('tmp/g/2.txt'), await write('tmp/g/3.txt')];
        const count = areas.size;
        // Taken before spyOn replaces the method, so that the mocks below can still store files in
        // the areas.
        const original = transfer.upload;
        const upload = vi.spyOn(transfer, 'upload');
        // The site gets the second one, and its answer is lost.
        upload.mockImplementationOnce(original).mockImplementationOnce((...args) => {
            isAnswerLost = true;

            return original(...args);
        });
        await expect(CoreFileUploader.uploadOrReuploadFiles(files)).rejects.toBeDefined();
        upload.mockClear();

        const id = await CoreFileUploader.uploadOrReuploadFiles(files);
        expect(Object.keys(areas.get(id)!)).toEqual(['1.txt', '2.txt', '3.txt']);
        // The second try leaves out 1.txt, whose answer had arrived. A third call with the
        // unchanged list returns the same area, so all three calls have opened just one.
        expect(upload.mock.calls.map(([, , { fileName }]) => fileName)).not.toContain('1.txt');
        expect(await CoreFileUploader.uploadOrReuploadFiles(files)).toBe(id);
        expect(areas.size).toBe(count + 1);

        // The path stays the same and only the content changes, which is enough to make it another
        // list. A new area is opened, and 1.txt is sent again too.
        await write('tmp/g/3.txt', 'changed since');
        const other = await CoreFileUploader.uploadOrReuploadFiles(files);
        expect(areas.get(other)).toMatchObject({ '1.txt': 'tmp/g/1.txt', '3.txt': 'changed since' });
        expect(other).not.toBe(id);
        upload.mockRestore();
    });

    it('need no draft area when there are none', async () => {
        const count = areas.size;

        expect(await CoreFileUploader.uploadOrReuploadFiles([])).toBe(1);
        expect(areas.size).toBe(count);
    });

    it('arrive once in an area that exists, also when an answer got lost', async () => {
        // Photo.JPG clashes with photo.jpg and becomes Photo(1).jpg. The first try stores it as
        // "new" but loses the answer. As the fake site never overwrites, "newer" can only get
        // there if the second try deletes that file first, and the full comparison rules out a
        // further copy.
        areas.set(50, { 'photo.jpg': 'old' });
        const files = [onSite('photo.jpg'), await write('tmp/b/Photo.JPG', 'new')];

        isAnswerLost = true;
        await expect(CoreFileUploader.uploadFiles(50, files)).rejects.toBeDefined();
        await write('tmp/b/Photo.JPG', 'newer');
        await CoreFileUploader.uploadFiles(50, files);

        expect(areas.get(50)).toEqual({ 'photo.jpg': 'old', 'Photo(1).jpg': 'newer' });
    });

    it('are compared by their names, places and order', async () => {
        const [a, b] = [onSite('a'), onSite('b')];

        expect(CoreFileUploader.areFileListDifferent([a, b], [b, a])).toBe(true);
        expect(CoreFileUploader.areFileListDifferent([a, b], [onSite('a'), b])).toBe(false);
        expect(CoreFileUploader.areFileListDifferent([a, b], [await write('tmp/e/a'), b])).toBe(true);
        expect(CoreFileUploader.areFileListDifferent(undefined, [])).toBe(false);
        expect(CoreFileUploader.getFilesToDelete([a, b], [b, await write('tmp/e/a')])).toEqual([
            { filepath: '', filename: 'a' },
        ]);
    });
});

describe('The files of an item that has to wait', () => {
    it('lie in its folder, all of them, until the form is saved without them', async () => {
        const folder = `${CoreFile.getUnsentFolder(pool.siteId)}/forum/1`;
        // This folder is forum/12, whose path begins with that of forum/1. Its file must not be
        // touched when forum/1 is cleaned up.
        await write(`${folder}2/other.txt`);
        const summary = await CoreFileUploader.storeFilesToUpload(folder, [
            onSite('photo.jpg'),
            await write('tmp/photo.jpg', 'first'),
            await write('tmp/c/photo.jpg', 'second'),
        ]);

        expect(summary).toEqual({
            online: [{ filename: 'photo.jpg', fileurl: expect.any(String), timemodified: 1000 }],
            offline: 2,
        });
        expect(await getNames(folder)).toEqual(['photo(1).jpg', 'photo(2).jpg']);

        const [, first, second] = await CoreFileUploader.getStoredFilesFromOfflineFilesObject(summary, folder);
        const removed = CoreFile.getFileName(first)!;
        // The second file already lies in the folder and has to stay, while the first is no longer
        // in the list. Its name becomes free, so the new file with the same name gets it without
        // another number.
        await CoreFileUploader.storeFilesToUpload(folder, [second, await write(`tmp/d/${removed}`, 'third')]);

        expect(await CoreFile.readFile(`${folder}/${removed}`)).toBe('third');
        expect(await getNames(folder)).toEqual(['photo(1).jpg', 'photo(2).jpg']);
        expect(await getNames(`${folder}2`)).toEqual(['other.txt']);
    });

    it('keep the order in which they were added', async () => {
        const folder = `${CoreFile.getUnsentFolder(pool.siteId)}/forum/3`;
        // The order is deliberately not that of the names, so a list read back in alphabetical
        // order would fail.
        const pages = [await write('tmp/f/2.jpg'), await write('tmp/f/3.jpg'), await write('tmp/f/1.jpg')];
        const summary = await CoreFileUploader.storeFilesToUpload(folder, pages);
        const stored = await CoreFileUploader.getStoredFilesFromOfflineFilesObject(summary, folder);

        expect(stored.map(file => CoreFile.getFileName(file))).toEqual(['2.jpg', '3.jpg', '1.jpg']);
    });

    it('outlive the site’s copies, but not the account', async () => {
        const folder = `${CoreFile.getUnsentFolder(pool.siteId)}/notes`;
        await CoreFileUploader.storeFilesToUpload(folder, [await write('tmp/essay.txt')]);

        // Deleting the site's folder leaves unsent work alone. Deleting the site removes it too,
        // and reading the folder then rejects.
        await (await CoreSites.getSite(pool.siteId)).deleteFolder();
        expect(await getNames(folder)).toEqual(['essay.txt']);

        await CoreSites.deleteSite(pool.siteId);
        await expect(getNames(folder)).rejects.toBeDefined();
        await pool.signIn();
    });

    it('stay where they are when a form’s temporary copies go', async () => {
        const stored = await write(`${CoreFile.getUnsentFolder(pool.siteId)}/kept.txt`);
        const copies = [
            await write(`${CoreFileProvider.TMPFOLDER}/gone.txt`),
            await write(`${getDraftFolder('forum/1')}/gone.txt`),
        ];

        CoreFileUploader.clearTmpFiles([stored, ...copies, onSite('online.txt')]);

        // clearTmpFiles returns before the files are gone, so each copy is waited for.
        for (const copy of copies) {
            await vi.waitFor(() => expect(CoreFile.getFile(copy.toURL())).rejects.toBeDefined());
        }
        expect(await CoreFile.readFile(stored.toURL())).toBe(stored.fullPath.slice(1));
    });
});

describe('Accepted types', () => {
    // Commas, semicolons and spaces all separate entries, and a lone * means no restriction, just
    // like an empty setting. An unknown extension stays in the info for the user but adds no media
    // type, hence two types for three entries.
    it.each([
        ['', undefined],
        [' * ', undefined],
        [
            'application/pdf; .png,unheardof',
            [
                ['application/pdf', 'image/png'],
                ['.pdf', '.png', '.unheardof'],
            ],
        ],
    ])('are read from the setting "%s"', (setting, expected) => {
        const list = CoreFileUploader.prepareFiletypeList(setting);

        expect(list && [list.mimetypes, list.info.map(({ extlist }) => extlist)]).toEqual(expected);
    });

    it('can be groups, whose types count once', () => {
        const { info, mimetypes } = CoreFileUploader.prepareFiletypeList('image/png web_image')!;

        expect(info).toHaveLength(2);
        expect(info[1].extlist).toContain('.jpg');
        expect(mimetypes.filter(type => type === 'image/png')).toHaveLength(1);
    });

    // No list accepts everything, whereas an empty list refuses a file of a known type. Case
    // doesn't matter in extensions, and audio/mp3 counts as audio/mpeg. A file whose type can't be
    // told from its extension is accepted.
    it.each([
        [undefined, 'a.exe', undefined, true],
        [['application/pdf'], 'a.PDF', undefined, true],
        [['application/pdf'], 'a.png', undefined, false],
        [['audio/mpeg'], undefined, 'audio/mp3', true],
        [[], 'a.png', undefined, false],
        [[], 'a.unheardof', undefined, true],
    ])('%s: %s %s', (types, path, type, isAccepted) => {
        expect(!CoreFileUploader.isInvalidMimetype(types, path, type)).toBe(isAccepted);
    });
});

describe('What was recorded or photographed', () => {
    // Fourteen digits are put before the first dot, so my.first.mp3 keeps .first.mp3 as its end. A
    // name that already carries such digits stays as it is.
    it.each([
        ['recording.mp3', /^recording_\d{14}\.mp3$/],
        ['my.first.mp3', /^my_\d{14}\.first\.mp3$/],
        ['image_20260102030405.jpg', /^image_20260102030405\.jpg$/],
    ])('gets a name of its own: %s', (name, expected) => {
        expect(CoreFileUploader.getMediaUploadOptions({ name, fullPath: name, type: '' }).fileName).toMatch(expected);
    });

    it('is deleted once it is sent, unless it is in the user’s album', () => {
        vi.spyOn(CorePlatform.instance, 'isAndroid').mockReturnValue(true);
        const getOptions = (uri: string, isFromAlbum: boolean) =>
            CoreFileUploader.getCameraUploadOptions(uri, isFromAlbum);

        expect(getOptions('file:///album/a.jpg?123', true)).toMatchObject({
            fileName: 'a.jpg',
            deleteAfterUpload: false,
        });
        // A picture chosen from the album can also be a copy in the app's own folder. That one is
        // deleted after the upload, unlike the file in the album itself.
        expect(getOptions(`${CoreFile.getBasePathInstant()}/tmp/a.jpg`, true).deleteAfterUpload).toBe(true);
        expect(getOptions('file:///camera/a.jpg', false)).toMatchObject({
            mimeType: 'image/jpeg',
            deleteAfterUpload: true,
        });
        vi.restoreAllMocks();
    });
});

/*
 * Runs the essay handler through the file session of a form, the folders of the device and the
 * draft area of the site. The first group looks at what an answer counts as and how its text is
 * sent. The second follows files through repeated saves, with uploads and deletions in draft areas
 * mocked, so that it can check what would travel. A signed-in account and opened file storage are
 * needed before either group runs.
 */
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { CoreQuestion } from '@core/features/question/services/question';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile, CoreFileProvider } from '@core/services/file';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import { CoreFileSession } from '@core/services/file-session';
import { CoreSites } from '@core/services/sites';
import { useAccounts } from '../../../../../testing/unit/account';
import { openFiles } from '../../../../../testing/unit/files';
import { AddonQtypeEssayHandler } from './essay';

const COMPONENT = 'quiz';
const CMID = 8;
const DRAFT = 55;
/**
 * The key of the file list: the module's id and the slot of the question, here 8_2. It has to
 * match what the handler works out for slot 2, or it would never see the files set here.
 */
const SESSION = `${CMID}_2`;

const { app, signIn } = useAccounts();
let siteId: string;

beforeAll(async () => {
    await openFiles(app);
    siteId = (await signIn()).getId();
});

const onSite: RemoteFileInfo = {
    filename: 'site.pdf',
    filepath: '/',
    fileurl: 'https://a.example/pluginfile.php/site.pdf',
};

/**
 * Without `files` the question has no file areas at all, as on a site that takes no files from the
 * app. An empty list means that the site takes them but has none yet. The HTML holds the three
 * things that the handler searches for: the text field, the file manager and the hidden draft id.
 */
const createQuestion = (
    settings: AttemptQuestion['parsedSettings'] = {},
    files?: RemoteFileInfo[],
): AttemptQuestion => ({
    slot: 2,
    page: 0,
    type: 'essay',
    parsedSettings: { responseformat: 'editor', attachments: '0', ...settings },
    html:
        '<div class="answer"><textarea name="q1:2_answer"></textarea></div><div class="attachments">' +
        `<div id="filemanager-1"></div><input type="hidden" name="q1:2_attachments" value="${DRAFT}"></div>`,
    ...(files && { responsefileareas: [{ area: 'attachments', files }] }),
});
const pick = (name: string): Promise<FileEntry> => CoreFile.writeFile(`${CoreFileProvider.TMPFOLDER}/${name}`, name);
const setFiles = (...files: FileItem[]): void => CoreFileSession.setFiles(COMPONENT, SESSION, files);

describe('An essay', () => {
    const NO_TEXT = { answer: '' };
    // Three words, so a minimum of 4 and a maximum of 2 both turn it down.
    const TEXT = { answer: '<p>one two three</p>' };

    // The columns are the settings, the answers, the number of files, and then whether the answer
    // is complete and gradable. Limits are given as numbers, strings and null, because the handler
    // has to cope with each. Three words against a minimum of 4 are not complete (0) but can be
    // graded (1).
    it.each([
        ['a text', {}, TEXT, 0, 1, 1],
        ['no text', {}, NO_TEXT, 0, 0, 0],
        ['too few words', { minwordlimit: 4, maxwordlimit: 0 }, TEXT, 0, 0, 1],
        ['too many words', { minwordlimit: null, maxwordlimit: '2' }, TEXT, 0, 0, 1],
        ['no file where one is required', { attachments: -1, attachmentsrequired: 1 }, TEXT, 0, 0, 1],
        ['only a file where both are', { attachments: 1, attachmentsrequired: 1 }, NO_TEXT, 1, 0, 1],
        [
            'a file and a text that is optional',
            { attachments: 1, attachmentsrequired: 1, responserequired: 0 },
            NO_TEXT,
            1,
            1,
            1,
        ],
        ['files alone', { responseformat: 'noinline', attachments: 2, attachmentsrequired: '2' }, {}, 2, 1, 1],
    ])('with %s', async (_, settings, answers, fileCount, complete, gradable) => {
        const question = createQuestion(settings, []);
        // The same file may be repeated, as only the length of the list is counted.
        setFiles(...Array.from({ length: fileCount }, () => onSite));

        expect([
            AddonQtypeEssayHandler.isCompleteResponse(question, answers as QuestionAnswersMap, COMPONENT, CMID),
            AddonQtypeEssayHandler.isGradableResponse(question, answers as QuestionAnswersMap, COMPONENT, CMID),
        ]).toEqual([complete, gradable]);
    });

    // A line break becomes markup for the editor, while a plain format keeps the text as typed,
    // even where it looks like a tag.
    it.each([
        ['editor', 'a\nb', '<p>a<br>b</p>'],
        ['plain', 'a <b>\nb', 'a <b>\nb'],
        // Markup alone would count as an answer.
        ['editor', '', ''],
    ])('is sent as its format wants it: %s %s', async (responseformat, typed, sent) => {
        // The form has an attachments field, so a list left by another test would start an upload,
        // which isn't mocked in this group.
        CoreFileSession.clearFiles(COMPONENT, SESSION);
        const answers = { 'q1:2_answer': typed };
        await AddonQtypeEssayHandler.prepareAnswers(
            createQuestion({ responseformat }),
            answers,
            false,
            COMPONENT,
            CMID,
        );

        expect(answers).toEqual({ 'q1:2_answer': sent });
    });

    it('keeps the pictures of its text, which have another address in each form', async () => {
        CoreFileSession.clearFiles(COMPONENT, SESSION);
        const siteUrl = CoreSites.getRequiredCurrentSite().getURL();
        // One picture has two kinds of address: the lasting one of the saved answer, and one in a
        // draft area, whose number changes with each form.
        const getDraftUrl = (draft: number): string => `${siteUrl}/draftfile.php/5/user/draft/${draft}/my%20cloud.png`;
        const fileurl = `${siteUrl}/pluginfile.php/9/question/response_answer/1/my%20cloud.png`;
        // The HTML replaces the one of `createQuestion` and has no attachments field, so only the
        // text is prepared. The quotes and brackets are escaped, as they are in a real text field.
        const createForm = (draft: number): AttemptQuestion => ({
            ...createQuestion({ responseformat: 'editorfilepicker' }),
            html: `<textarea name="q1:2_answer">&lt;img src=&quot;${getDraftUrl(draft)}&quot;&gt;</textarea>`,
            responsefileareas: [{ area: 'answer', files: [{ filename: 'my cloud.png', fileurl }] }],
        });
        const prepare = async (offline: boolean): Promise<string> => {
            const answers = { 'q1:2_answer': `<p><img src="${fileurl}"></p>` };
            await AddonQtypeEssayHandler.prepareAnswers(createForm(1), answers, offline, COMPONENT, CMID);

            return answers['q1:2_answer'];
        };

        expect(await prepare(false)).toContain(getDraftUrl(1));

        // The first form's draft is long gone when the answer is sent.
        const stored = { answer: await prepare(true) };
        // Stored answers have names without the prefix of the form, so the key is `answer` here.
        // The second form has draft 2, and the picture has to move there.
        await AddonQtypeEssayHandler.prepareSyncData(createForm(2), stored, COMPONENT, CMID);
        expect(stored.answer).toBe(`<p><img src="${getDraftUrl(2)}"></p>`);
    });

    it('says that the site takes no files from the app, if it is too old', () => {
        expect(AddonQtypeEssayHandler.getPreventSubmitMessage(createQuestion({}, []))).toBeUndefined();
        expect(AddonQtypeEssayHandler.getPreventSubmitMessage(createQuestion())).toBe(
            'core.question.errorattachmentsnotsupportedinsite',
        );
    });
});

describe('The files of an essay', () => {
    const upload = vi.fn<typeof CoreFileUploader.uploadFiles>();
    const remove = vi.fn<typeof CoreFileUploader.deleteDraftFiles>();
    const question = createQuestion({ attachments: 3 }, [onSite]);
    // Gives one list of names for each call. Items without `file` are left out: they stand for
    // files that are on the site already and are passed on only to keep their names.
    const getUploads = (): string[][] =>
        upload.mock.calls.map(([, files]) => files.flatMap(file => ('file' in file ? [file.name] : [])));
    const prepare = async (offline: boolean, shown = question): Promise<QuestionAnswersMap> => {
        const answers = {};
        await AddonQtypeEssayHandler.prepareAnswers(shown, answers, offline, COMPONENT, CMID);

        return answers;
    };

    // Resetting drops the recorded calls and any rejection still waiting. The spies are set again
    // each time because `afterEach` takes them off.
    beforeEach(() => {
        [upload, remove].forEach(mock => mock.mockReset().mockResolvedValue(undefined));
        vi.spyOn(CoreFileUploader.instance, 'uploadFiles').mockImplementation(upload);
        vi.spyOn(CoreFileUploader.instance, 'deleteDraftFiles').mockImplementation(remove);
    });
    afterEach(() => vi.restoreAllMocks());

    it('reach the site once, however often the page is saved', async () => {
        const [photo, sound] = [await pick('photo.jpg'), await pick('sound.mp3')];
        setFiles(onSite, photo);
        // Only the first call fails. The photo must not be noted as sent then, so the second save
        // uploads it again and the third has nothing left to upload.
        upload.mockRejectedValueOnce(new Error('No connection'));

        await expect(prepare(false)).rejects.toThrow('No connection');
        await prepare(false);
        await prepare(false);
        expect(getUploads()).toEqual([['photo.jpg'], ['photo.jpg'], []]);

        // The new list lacks both the site's file and the photo sent before. They go in a single
        // deletion, and the last save must not repeat it.
        setFiles(sound);
        await prepare(false);
        await prepare(false);
        expect(getUploads().slice(3)).toEqual([['sound.mp3'], []]);
        expect(remove.mock.calls.map(([draft, files]) => [draft, files.map(({ filename }) => filename)])).toEqual([
            [DRAFT, ['site.pdf', 'photo.jpg']],
        ]);
    });

    it('stay on the site when a page that has let go of them is saved again', async () => {
        setFiles();
        // This drops the list itself. An empty list would mean that somebody took out the site's
        // file, but no list means that nothing was changed.
        AddonQtypeEssayHandler.clearTmpData(question, COMPONENT, CMID);
        await prepare(false);

        expect(remove).not.toHaveBeenCalled();
    });

    it('wait on the device, also when the answer is changed again before it is sent', async () => {
        // Sorted, so that the order in which the folder is listed doesn't matter.
        const read = async (): Promise<string[]> =>
            (await CoreFileUploader.getStoredFiles(CoreQuestion.getQuestionFolder('essay', COMPONENT, SESSION, siteId)))
                .map(({ name }) => name)
                .sort();
        const [photo, other] = [await pick('photo.jpg'), await pick('other.jpg')];
        setFiles(onSite, photo);
        const answers = await prepare(true);
        // Clears the temporary files, so from here on the photo can only come from its copy in the
        // question's folder.
        AddonQtypeEssayHandler.clearTmpData(question, COMPONENT, CMID);

        expect(await read()).toEqual(['photo.jpg']);
        expect(JSON.parse(String(answers['q1:2_attachments_offline']))).toMatchObject({
            online: [{ filename: 'site.pdf' }],
            offline: 1,
        });

        // The page stays, because the next one can't be loaded. The first copy is no longer where it was picked.
        setFiles(photo, other);
        // The names lose their prefix, as `prepareSyncData` expects. Draft 1 belongs to an earlier
        // form and has to give way to the one of the question, 55.
        const local = {
            attachments_offline: String((await prepare(true))['q1:2_attachments_offline']),
            attachments: '1',
        };
        expect(await read()).toEqual(['other.jpg', 'photo.jpg']);

        // The second summary keeps no file of the site and has two that wait. So the site's file
        // is deleted, both copies are uploaded, and the summary is gone from the answers.
        await AddonQtypeEssayHandler.prepareSyncData(question, local, COMPONENT, CMID);
        expect(local).toEqual({ attachments: String(DRAFT) });
        expect(getUploads()[0].sort()).toEqual(['other.jpg', 'photo.jpg']);
        expect(remove.mock.calls[0][1]).toMatchObject([{ filename: 'site.pdf' }]);
    });

    // A broken summary must not be taken for an empty one, which would delete the site's file.
    it('are left alone when it can not be read what became of them', async () => {
        await AddonQtypeEssayHandler.prepareSyncData(question, { attachments_offline: '{' }, COMPONENT, CMID);

        expect([upload.mock.calls, remove.mock.calls]).toEqual([[], []]);
    });
});

/*
 * Tests the upload helper with real files, while the transfer, the confirmations and the network
 * state are replaced. The fake transfer notes the content that reaches it and can be told to fail
 * first; the fake confirmation notes each question and takes its answer from a queue. Both are
 * reset before each test, so a test sets only the failures and answers it needs. The cases cover
 * retries, confirmation by size, copies for a form, recordings that are too large and failed
 * captures.
 */
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreCaptureError } from '@core/classes/errors/captureerror';
import { CoreFileTransfer, FileTransferError } from '@core/native/file-transfer';
import { CoreFile } from '@core/services/file';
import { CoreNetwork } from '@core/services/network';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { useAccounts } from '../../../../testing/unit/account';
import { openFiles } from '../../../../testing/unit/files';
import { CoreFileUploader } from './fileuploader';
import { CoreFileUploaderHelper } from './fileuploader-helper';

const MEGABYTE = 1024 * 1024;

/** What the site got, and how many attempts fail before. */
const arrived: string[] = [];
/**
 * Counted down by each attempt: with 2, the first and second fail and the third gets through.
 */
let failures = 0;

const transfer = {
    onProgress: () => undefined,
    async upload(uri: string) {
        if (failures-- > 0) {
            throw new FileTransferError(-1, '', '', 0, '', '');
        }
        // Read only after the check for failures, so a failed attempt leaves no trace in the list.
        arrived.push(await CoreFile.readFile(uri));

        return { response: '[{"itemid":8}]' };
    },
};

const { app, server, signIn } = useAccounts([{ provide: CoreFileTransfer, useValue: { create: () => transfer } }]);

/** The questions that the user was asked, and the answers to the next ones. */
let questions: string[] = [];
let answers: boolean[] = [];

beforeAll(async () => {
    // The site's limit in bytes, which the size tests below rely on.
    server.info = { usermaxuploadfilesize: 100 };
    await openFiles(app);
    await signIn();
});

beforeEach(() => {
    questions = [];
    answers = [];
    arrived.length = 0;
    failures = 0;
    vi.spyOn(CoreDomUtils.instance, 'showConfirm').mockImplementation(async message => {
        questions.push(message);
        // An empty queue counts as a no, so a question that a test didn't expect cancels the
        // action and doesn't leave it hanging.
        if (!answers.shift()) {
            throw new CoreCanceledError();
        }
    });
});

afterEach(() => void vi.restoreAllMocks());

describe('An upload', () => {
    const upload = async (path: string) => {
        // The content of the file is its own path, so the list of arrivals tells which file was
        // sent.
        const entry = await CoreFile.writeFile(path, path);

        return CoreFileUploaderHelper.uploadFile(entry.toURL(), -1, true, { fileName: 'a', deleteAfterUpload: true });
    };
    const exists = (path: string) =>
        CoreFile.getFile(path).then(
            () => true,
            () => false,
        );

    it('is tried again as often as the user wants, and arrives once', async () => {
        failures = 2;
        answers = [true, true];

        expect(await upload('tmp/cut.txt')).toMatchObject({ itemid: 8 });
        expect(questions).toHaveLength(2);
        expect(arrived).toEqual(['tmp/cut.txt']);
        // Polled, because the copy may be deleted only after the upload has given its result.
        await vi.waitFor(async () => expect(await exists('tmp/cut.txt')).toBe(false));
    });

    it('waits for a connection, or is given up together with its copy', async () => {
        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);

        // No answer is queued, so the question about the connection is declined.
        await expect(upload('tmp/offline.txt')).rejects.toBeInstanceOf(CoreCanceledError);
        expect(questions).toEqual(['You have to be online to upload files.']);
        await vi.waitFor(async () => expect(await exists('tmp/offline.txt')).toBe(false));
    });

    // Size, network, whether to ask in any case, and the expected question. One megabyte passes
    // silently over wifi but is asked about on a limited network, and 10 MB are asked about even
    // over wifi. An empty file raises no question although asking is switched on, and a size of -1
    // is reported as not known.
    it.each([
        [0, 'wifi', true, undefined],
        [-1, 'wifi', false, /not known/],
        [MEGABYTE, 'wifi', false, undefined],
        [MEGABYTE, 'limited', false, /1 MB/],
        [10 * MEGABYTE, 'wifi', false, /10 MB/],
        [5, 'wifi', true, /sure/],
    ])('of %s bytes over %s is confirmed where that is needed', async (size, network, always, question) => {
        vi.spyOn(CoreNetwork.instance, 'isNetworkAccessLimited').mockReturnValue(network === 'limited');
        answers = [true];

        await CoreFileUploaderHelper.confirmUploadFile(size, always);

        // Compares the whole list, so a second question would fail the test too.
        expect(questions).toEqual(question ? [expect.stringMatching(question)] : []);
    });
});

describe('A file for a form', () => {
    const pick = (name: string, size: number, maxSize?: number) =>
        CoreFileUploaderHelper.uploadFileObject(new File(['x'.repeat(size)], name), maxSize, false, true);

    it('is copied under a free name', async () => {
        // One after the other, so that the first copy already holds the name when the second looks
        // for a free one.
        const copies = [await pick('b.txt', 3), await pick('b.txt', 3)];

        expect(copies).toMatchObject([{ name: 'b.txt' }, { name: 'b(1).txt' }]);
    });

    // 101 bytes are one more than the site allows, and 11 are one more than the form's own limit
    // of 10.
    it.each([
        [101, 0],
        [11, 10],
    ])('with %s bytes is too large for a limit of %s', async (size, limit) => {
        // The name has to appear escaped, or its angle brackets would be taken as markup in the
        // message.
        await expect(pick('<b>.txt', size, limit)).rejects.toThrow('"&lt;b&gt;.txt" is too large');
    });
});

it('A recording that is too large for the form stays with who has made it', async () => {
    const entry = await CoreFile.writeFile('tmp/song.mp3', 'la la la');
    const media = { name: entry.name, fullPath: entry.toURL(), type: 'audio/mpeg' };
    vi.spyOn(CoreFileUploader.instance, 'captureAudio').mockResolvedValue([media]);
    const open = vi.spyOn(CoreUtils.instance, 'openFile').mockResolvedValue();
    // The text has 8 bytes and the limit below is 5. The yes given here leads to the recording
    // being opened, and the call still ends as canceled.
    answers = [true];

    await expect(CoreFileUploaderHelper.uploadAudioOrVideo(true, 5)).rejects.toThrow(CoreCanceledError);
    expect(questions).toEqual([expect.stringContaining('"song.mp3" is too large')]);
    expect(open).toHaveBeenCalledWith(media.fullPath);
    expect(await CoreFile.readFile('tmp/song.mp3')).toBe('la la la');
});

describe('A recording without a result', () => {
    it('says why, unless the user has given it up', () => {
        const treat = (error?: CoreCaptureError) => () =>
            CoreFileUploaderHelper.treatCaptureError(error, 'core.fileuploader.errorcapturingvideo');

        // Code 3 counts as given up by the user. With -1 the error's own message is shown, or the
        // text of the given key if it has none; without an error there is a general message.
        expect(treat(new CoreCaptureError(3, 'Canceled.'))).toThrow(CoreCanceledError);
        expect(treat(new CoreCaptureError(-1, 'No webcam'))).toThrow('No webcam');
        expect(treat(new CoreCaptureError(-1))).toThrow('The video could not be recorded.');
        expect(treat()).toThrow('Error capturing media');
    });
});

/*
 * Tests how typed submissions are turned into what the site receives, with one submission and one
 * plug-in record with a picture for all cases. They all go through `prepare`, which calls
 * `prepareSubmissionData` as if online and returns the entry it wrote, or undefined if it wrote
 * none.
 */
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { useApp } from '../../../../../testing/unit/app';
import type { AssignPluginData, AssignPluginRecord, AssignRecord, AssignSubmissionRecord } from '../../services/types';
import { AddonModAssignSubmissionOnlineTextHandler, ONLINE_TEXT_FIELD } from './handler';

describe('The text of a submission', () => {
    const submission = { userid: 3 } as AssignSubmissionRecord;
    const fileurl = 'https://site/files/5/dog.png';
    const plugin: AssignPluginRecord = {
        type: 'onlinetext',
        name: 'Text',
        fileareas: [{ area: 'text', files: [{ filename: 'dog.png', fileurl }] }],
    };
    // Settings come as a list of names with text values. The default in `prepare` has the limit
    // switched off by '0', so its 1 has no effect.
    const getAssign = (wordlimitenabled: string, wordlimit: string): AssignRecord =>
        ({
            id: 12,
            configs: Object.entries({ wordlimitenabled, wordlimit }).map(([name, value]) => ({
                ...{ plugin: 'onlinetext', subtype: 'assignsubmission', name, value },
            })),
        }) as AssignRecord;
    const prepare = async (text: string | undefined, assign = getAssign('0', '1')): Promise<unknown> => {
        const data: AssignPluginData = {};
        const input = { [ONLINE_TEXT_FIELD]: text };
        await AddonModAssignSubmissionOnlineTextHandler.prepareSubmissionData(assign, submission, plugin, input, data);

        return data['onlinetext_editor'];
    };

    useApp();

    // The last case matters for clearing a text: an empty one is still sent, and without a
    // paragraph around it.
    test.each([
        ['Hello', '<p>Hello</p>'],
        ['one\ntwo', '<p>one<br>two</p>'],
        ['<p class="a">x</p><p>y</p>', '<p class="a">x</p><p>y</p>'],
        ['', ''],
    ])('%j is sent as %j', async (text, expected) => {
        expect(await prepare(text)).toEqual({ text: expected, format: 1, itemid: 0 });
    });

    test('A form without the field leaves the text of the site alone', async () => {
        expect(await prepare(undefined)).toBeUndefined();
    });

    test('Pictures that the site has go with the text again', async () => {
        // No real upload takes place. The 77 must come back as `itemid`.
        const upload = vi.spyOn(CoreFileUploader.instance, 'uploadOrReuploadFiles').mockResolvedValue(77);

        expect(await prepare(`<p><img src="${fileurl}"></p>`)).toEqual({
            text: '<p><img src="@@PLUGINFILE@@/dog.png"></p>',
            format: 1,
            itemid: 77,
        });
        expect(upload.mock.calls[0][0]).toMatchObject([{ fileurl }]);
    });

    test('The limit counts words, and says both numbers', async () => {
        const limit = getAssign('1', '2');

        await expect(prepare('one<br>two', limit)).resolves.toBeTruthy();
        // The line break separates words, so the limit of 2 is kept by the first text and broken
        // by the 3 words here. In the next case the limit is switched on but empty, which sets
        // none.
        await expect(prepare('one<br>two three', limit)).rejects.toThrow(/3.*2/);
        await expect(prepare('one two three', getAssign('1', ''))).resolves.toBeTruthy();
    });
});

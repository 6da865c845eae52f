/*
 * Checks how CoreMimetypeUtils gets from names, addresses and types of files to extensions, icons,
 * descriptions, groups and HTML. The cases run against the app's real table of types, so they fail
 * both when the code changes and when the generated data does. Tables of inputs cover the parsing,
 * and single tests cover groups and embedding, where results are also written into the file's
 * record.
 */
import { useApp } from '../../../testing/unit/app';
import { CoreMimetypeUtils, type EmbeddableFile } from './mimetype';

describe('CoreMimetypeUtils', () => {
    useApp();

    // Has exactly 32 characters, the length that cleanExtension cuts off after an underscore. With
    // 31 the ending stays.
    const digest = '0123456789abcdef0123456789abcdef';

    it.each([
        ['.pdf?forcedownload=1#page=2', 'pdf'],
        ['pdf#a?b', 'pdf'],
        [`pdf_${digest}`, 'pdf'],
        [`pdf_${digest.slice(1)}`, `pdf_${digest.slice(1)}`],
        ['', ''],
        [undefined, undefined],
    ])('cleans the extension "%s"', (extension, clean) => {
        expect(CoreMimetypeUtils.cleanExtension(extension)).toBe(clean);
    });

    // Only a known extension is split off: "5" in "Chapter 1.5" has no type, and after the last
    // dot of "folder.jpg/name" comes "jpg/name", which is none either.
    it.each([
        ['Report.PDF', 'pdf', 'Report'],
        [`a.b/photo.jpg_${digest}`, 'jpg', 'a.b/photo'],
        ['archive.tar.gz', 'gz', 'archive.tar'],
        ['Chapter 1.5', undefined, 'Chapter 1.5'],
        ['folder.jpg/name', undefined, 'folder.jpg/name'],
        ['name', undefined, 'name'],
    ])('takes "%s" apart', (name, extension, rest) => {
        expect(CoreMimetypeUtils.getFileExtension(name)).toBe(extension);
        expect(CoreMimetypeUtils.removeExtension(name)).toBe(rest);
    });

    // The text after the last dot counts. For "file.mp4?v=1.5" that is "5", so the result is
    // undefined although the path ends in mp4.
    it.each([
        ['https://s.example/file.MP4?token=abc#t=10', 'mp4'],
        ['https://school.example/course/view', undefined],
        ['https://s.example/file.mp4?v=1.5', undefined],
        ['https://s.example', undefined],
    ])('guesses the extension of "%s"', (url, extension) => {
        expect(CoreMimetypeUtils.guessExtensionFromUrl(url)).toBe(extension);
    });

    // An address decides only among the extensions of its type: jpeg belongs to image/jpeg and
    // wins, png doesn't and gives way to the main one, jpg. Types for forced downloads say
    // nothing, so there the address alone counts.
    it.each([
        ['application/x-forcedownload', 'https://s.example/a.docx', 'docx'],
        ['application/x-forcedownload', undefined, undefined],
        ['image/jpeg', 'https://s.example/a.jpeg', 'jpeg'],
        ['image/jpeg', 'https://s.example/a.png', 'jpg'],
        ['video/webm; codecs="vp8"', undefined, 'webm'],
        ['unknown/type', 'https://s.example/a.png', undefined],
        [undefined, undefined, undefined],
    ])('finds the extension of the type "%s" at "%s"', (type, url, extension) => {
        expect(CoreMimetypeUtils.getExtension(type, url)).toBe(extension);
    });

    // The types that people of a course use must be right, whatever the package's data says of others.
    it.each([
        ['doc', 'application/msword', 'document', 'Document (DOC)'],
        [
            'xlsx',
            'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
            'spreadsheet',
            'Spreadsheet (XLSX)',
        ],
        ['pdf', 'application/pdf', 'pdf', 'PDF document'],
        ['jpg', 'image/jpeg', 'image', 'Image (JPG)'],
        ['svg', 'image/svg+xml', 'image', 'Image (SVG)'],
        ['mp3', 'audio/mpeg', 'audio', 'Sound (MP3)'],
        ['mp4', 'video/mp4', 'video', 'Video (MP4)'],
        ['txt', 'text/plain', 'text', 'Text file'],
        ['zip', 'application/zip', 'archive', 'Archive (ZIP)'],
        ['html', 'text/html', 'html', 'Web page'],
        ['h5p', 'application/zip.h5p', 'unknown', 'File (application/zip.h5p)'],
    ])('knows "%s"', (extension, type, icon, description) => {
        expect(CoreMimetypeUtils.getMimeType(extension)).toBe(type);
        // Dot and capitals are removed before the lookup, so ".PDF" finds the entry of "pdf".
        expect(CoreMimetypeUtils.getMimeType(`.${extension.toUpperCase()}`)).toBe(type);
        // Holds only if the extension is the first of its type. In alphabetical order jpeg would
        // come before jpg, so the table of other types has to set that order.
        expect(CoreMimetypeUtils.getExtension(type)).toBe(extension);
        expect(CoreMimetypeUtils.getFileIcon(`a.${extension}`)).toBe(`assets/img/files/${icon}.svg`);
        expect(CoreMimetypeUtils.getMimetypeIcon(type)).toBe(`assets/img/files/${icon}.svg`);
        expect(CoreMimetypeUtils.getMimetypeDescription(type)).toBe(description);
        expect(CoreMimetypeUtils.getMimetypeDescription({ filename: `a.${extension}` })).toBe(description);
    });

    it('has an icon for each kind of file', async () => {
        // The method is passed without its object, which works because it doesn't use "this". The
        // same goes for isStreamedMimetype below.
        const icons = ['folder', 'unknown', 'html', 'code', 'presentation'].map(CoreMimetypeUtils.getFileIconForType);

        for (const icon of [...icons, CoreMimetypeUtils.getFolderIcon()]) {
            // A fetch also resolves when the server answers with an error, so the content has to
            // show that the icon exists.
            expect(await (await fetch(icon)).text()).toContain('<svg');
        }
    });

    it('says nothing of a file without name and type', () => {
        expect(CoreMimetypeUtils.getMimetypeDescription({})).toBe('');
        // A type missing from the table still gets the general text, with its own name filled in.
        expect(CoreMimetypeUtils.getMimetypeDescription('own/type')).toBe('File (own/type)');
    });

    it('groups types', () => {
        const { mimetypes, extensions } = CoreMimetypeUtils.getGroupMimeInfo('web_image');

        expect(extensions).toEqual(expect.arrayContaining(['jpg', 'jpeg', 'png', 'gif', 'svg', 'webp']));
        // Several extensions share image/jpeg, yet the group lists the type once.
        expect(mimetypes.filter(type => type === 'image/jpeg')).toHaveLength(1);
        expect(mimetypes).not.toContain('image/tiff');
        expect(CoreMimetypeUtils.getGroupMimeInfo('image', 'mimetypes')).toContain('image/tiff');
        // An unknown group gives empty lists, not undefined.
        expect(CoreMimetypeUtils.getGroupMimeInfo('nothing', 'extensions')).toEqual([]);
        expect(CoreMimetypeUtils.isExtensionInGroup('.png', ['web_video', 'web_image'])).toBe(true);
        expect(CoreMimetypeUtils.isExtensionInGroup(undefined, ['web_image'])).toBe(false);
        expect(CoreMimetypeUtils.getTranslatedGroupName('web_image')).toBe('Images used on the web');
        // Without a translation the group's own name is returned rather than the key of the text.
        expect(CoreMimetypeUtils.getTranslatedGroupName('nothing')).toBe('nothing');
    });

    it('shows pictures, sounds and videos in their place', () => {
        const video: EmbeddableFile = { filename: 'A "b".mp4', fileurl: 'https://s.example/a.mp4?x=1&y=2' };
        expect(CoreMimetypeUtils.getEmbeddedHtml(video)).toBe(
            '<video controls title="A &quot;b&quot;.mp4" src="https://s.example/a.mp4?x=1&amp;y=2" controlsList="nodownload">' +
                '<source src="https://s.example/a.mp4?x=1&amp;y=2" type="video/mp4"></video>',
        );
        // The call has completed the record that was passed in, so callers can read both fields
        // afterwards.
        expect(video).toMatchObject({ mimetype: 'video/mp4', embedType: 'video' });

        // The name has no extension, so the given type leads to png. The path replaces the file's
        // own address, which is missing here.
        expect(
            CoreMimetypeUtils.getEmbeddedHtml({ filename: 'a', mimetype: 'image/png' }, 'local/a.png', 'A "b"'),
        ).toBe('<img src="local/a.png" alt="A &quot;b&quot;">');

        const document: EmbeddableFile = { filename: 'a.pdf', fileurl: 'https://s.example/a.pdf' };
        expect(CoreMimetypeUtils.getEmbeddedHtml(document)).toBe('');
        // The type is noted before the method finds that a PDF can't be embedded, so it is there
        // even with empty HTML.
        expect(document.mimetype).toBe('application/pdf');
    });

    it('plays sound and video while they load', () => {
        expect(
            ['video/mp4', 'audio/ogg', 'image/png', '', undefined].map(CoreMimetypeUtils.isStreamedMimetype),
        ).toEqual([true, true, false, false, false]);
    });
});

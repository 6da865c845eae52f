/*
 * Checks how getPageHtml turns the relative addresses in a page's text into those of the site, and
 * that it fails without a main file. Storage is reported as unavailable in the first test, so the
 * text comes through the faked network.
 */
import { CoreFile } from '@core/services/file';
import { useAccounts } from '../../../../testing/unit/account';
import { AddonModPageHelper } from './page-helper';

describe('the text of a page', () => {
    const { network, server, signIn } = useAccounts();
    // Only index.html goes without the '/3' in its address, because isMainPage looks for
    // '/mod_page/content/index.html' in one piece. With the path '/sub/' it becomes
    // '/content/sub/index.html' and is an ordinary file.
    const getFile = (filename: string, filepath = '/') => ({
        filename,
        filepath,
        fileurl: `${server.url}/webservice/pluginfile.php/5/mod_page/content${
            filename === 'index.html' ? '' : '/3'
        }${filepath}${encodeURIComponent(filename)}`,
    });

    beforeAll(async () => {
        await signIn();
    });

    test('names its pictures, films and documents by their addresses on the site', async () => {
        // Without a place for files the text comes straight from the site.
        const storage = vi.spyOn(CoreFile.instance, 'isAvailable').mockReturnValue(false);
        network.answer = request =>
            request.url.includes('/mod_page/content/index.html')
                ? {
                      body:
                          '<img src="old%20pictures/a%20b.jpg"><a href="notes.pdf?forcedownload=1">Notes</a>' +
                          '<video poster="a.jpg"><source src="film.mp4"></video><img src="missing.jpg">',
                  }
                : server.answer(request);

        const [picture, notes, film, other] = [
            getFile('a b.jpg', '/old pictures/'),
            getFile('notes.pdf'),
            getFile('film.mp4'),
            getFile('index.html', '/sub/'),
        ];
        // The main file stands second here, and another index.html last, so neither place nor name
        // alone can decide.
        const html = await AddonModPageHelper.getPageHtml([picture, getFile('index.html'), notes, film, other], 1);
        const content = document.createElement('template');
        content.innerHTML = html;
        storage.mockRestore();

        // Gives the first element that matches, so 'img' is the picture from the folder.
        const read = (selector: string, name: string) => content.content.querySelector(selector)?.getAttribute(name);
        expect(read('img', 'src')).toBe(picture.fileurl);
        expect(read('a', 'href')).toBe(notes.fileurl);
        expect(read('source', 'src')).toBe(film.fileurl);
        // No file in the list has this name, so the address stays as it was written.
        expect(read('img:last-of-type', 'src')).toBe('missing.jpg');
    });

    test('can’t be told without the file that holds it', async () => {
        await expect(AddonModPageHelper.getPageHtml([getFile('index.html', '/sub/')], 1)).rejects.toThrow(
            'Could not locate the index page',
        );
    });
});

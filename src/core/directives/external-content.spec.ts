/*
 * Renders the directive in two small host components, signed in at a test site, and checks which
 * address ends up on the elements. Where a test needs a certain address, file state or failure, it
 * puts a spy on the file pool, and it triggers the file events itself by the name that the pool
 * gives for an address. The site and the file store are set up once and shared by the tests, while
 * the spies are undone after each. The directive works asynchronously, so a test often waits for a
 * visible sign of progress before it changes the next answer.
 */
import { Component, ViewChild } from '@angular/core';
import { Subject } from 'rxjs';
import type { CoreSite } from '@core/classes/site/site';
import { CoreConstants } from '@core/constants';
import { FileMock } from '@core/features/emulator/services/file-system';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { useAccounts } from '../../testing/unit/account';
import { render } from '../../testing/unit/render';
import { CoreExternalContentDirective } from './external-content';

const PIXEL = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

/**
 * The template binds src to the directive's input and not to the picture itself, so an address on
 * the picture was written by the directive. Each onLoad adds one to loads.
 */
@Component({
    imports: [CoreExternalContentDirective],
    template: '<img core-external-content [src]="src" (onLoad)="loads = loads + 1" alt="" />',
})
class ImageComponent {
    src = '';
    loads = 0;

    @ViewChild(CoreExternalContentDirective) directive!: CoreExternalContentDirective;
}

/**
 * One address in four places: a link inside a vector graphic, whose tag name comes in lower case,
 * a plain link, a film through targetSrc, and a background that names it twice.
 */
@Component({
    imports: [CoreExternalContentDirective],
    template: `
        <svg><a core-external-content [href]="url">Out</a></svg>
        <a core-external-content [href]="url">Out</a>
        <video core-external-content [targetSrc]="url"></video>
        <p core-external-content [style]="'background-image: url(' + url + '), url(' + url + ')'"></p>
    `,
})
class FilesComponent {
    url = '';
}

describe('files inside of site texts', () => {
    const { app, server, signIn } = useAccounts();
    let site: CoreSite;

    // Waits until the first treatment is over. The picture is looked up only then, so it is null
    // when the directive has removed it, whatever the cast says.
    const show = async (src: string) => {
        const page = NgZone.run(() => render(app, ImageComponent, { src }));
        await page.instance.directive.ready();

        return { page, image: page.location.nativeElement.querySelector('img') as HTMLImageElement };
    };
    const spy = <T extends keyof typeof CoreFilepool.instance>(name: T) => vi.spyOn(CoreFilepool.instance, name);

    beforeAll(async () => {
        Object.assign(server.info, { downloadfiles: 1 });
        await CoreFilepool.initializeDatabase();
        CoreFile.setHTMLBasePath(await app.injector.get(FileMock).load(`files-${crypto.randomUUID()}`));
        site = await signIn();
    });
    afterEach(() => vi.restoreAllMocks());

    it('that hold their own data are shown without asking for a file, and an older answer changes nothing', async () => {
        // Holding back the resolver keeps the first treatment waiting inside getUrlToUse until the
        // test calls answer.
        let answer!: (url: string) => void;
        const getSrc = spy('getSrcByUrl').mockReturnValue(new Promise(resolve => (answer = resolve)));

        const page = NgZone.run(() => render(app, ImageComponent, { src: `${server.url}/pluginfile.php/1/a.png` }));
        const image = page.location.nativeElement.querySelector('img') as HTMLImageElement;
        await vi.waitFor(() => expect(getSrc).toHaveBeenCalledOnce());

        NgZone.run(() => (page.instance.src = PIXEL));
        await vi.waitFor(() => expect(image.src).toBe(PIXEL));
        // One and not two: the data: address reports its load directly, and the first address
        // never got as far as waitForLoad.
        expect(page.instance.loads).toBe(1);

        answer('https://late.example/a.png');
        await page.instance.directive.ready();
        // A turn of the event loop lets the steps behind the late answer run, so that the next
        // check would notice a wrong change.
        await new Promise(resolve => setTimeout(resolve));
        expect(image.src).toBe(PIXEL);
        expect(getSrc).toHaveBeenCalledOnce();
        page.destroy();
    });

    it("follow the template from one of the app's own pictures to the next", async () => {
        const { page, image } = await show('assets/one.png');
        expect(image.getAttribute('src')).toBe('assets/one.png');

        NgZone.run(() => (page.instance.src = 'assets/two.png'));
        await vi.waitFor(() => expect(image.getAttribute('src')).toBe('assets/two.png'));
        page.destroy();
    });

    it('go where the site lets nobody download files', async () => {
        // The directive takes the picture out of the page before it throws, so the fallback with
        // the plain address finds no parent and writes nothing.
        vi.spyOn(site, 'canDownloadFiles').mockReturnValue(false);

        const { page, image } = await show(`${server.url}/pluginfile.php/1/secret.png`);
        expect(image).toBeNull();
        page.destroy();
    });

    it('leave links to web pages alone, and mark the addresses of what is embedded', async () => {
        // The added token shows which addresses went through the pool. The rejected download
        // forces the background to fall back from a copy to getSrcByUrl.
        const getUrl = spy('getUrlByUrl').mockImplementation(async (_siteId, url) => `${url}?token=t`);
        const getSrc = spy('getSrcByUrl').mockImplementation(async (_siteId, url) => `${url}?token=t`);
        const download = spy('downloadUrl').mockRejectedValue(new Error('Too large'));
        const showFiles = async (url: string) => {
            const page = NgZone.run(() => render(app, FilesComponent, { url }));
            const element: HTMLElement = page.location.nativeElement;
            await vi.waitFor(() => expect(element.querySelector('video')?.src).toBeTruthy());
            await vi.waitFor(() => expect(element.querySelector('p')?.style.backgroundImage).toContain('token=t'));
            const found = {
                links: [...element.querySelectorAll('a')].map(link => link.getAttribute('href')),
                video: element.querySelector('video')?.src,
                style: element.querySelector('p')?.getAttribute('style'),
            };
            page.destroy();

            return found;
        };

        const page = 'https://elsewhere.example/page';
        expect((await showFiles(page)).links).toEqual([page, page]);
        // The film alone asks: both links are turned down before the pool is reached, and the
        // background uses getSrcByUrl.
        expect(getUrl).toHaveBeenCalledOnce();
        getSrc.mockClear();

        const file = `${server.url}/pluginfile.php/1/a.webm`;
        expect(await showFiles(file)).toEqual({
            links: [file, file],
            video: `${file}?token=t#orvelamobile-embedded`,
            style: `background-image: url("${file}?token=t"), url("${file}?token=t");`,
        });
        // The two equal addresses in the style are merged before anything is requested, which
        // makes one failed download and one fallback.
        expect(getSrc).toHaveBeenCalledOnce();
        expect(download).toHaveBeenCalledOnce();
    });

    it('switch to the copy on the device once it is there, and stay when a download fails', async () => {
        const url = `${server.url}/pluginfile.php/1/b.png`;
        const getSrc = spy('getSrcByUrl').mockResolvedValue('https://online.example/b.png');
        const getState = spy('getFileStateByUrl').mockResolvedValue(CoreConstants.NOT_DOWNLOADED);
        const { page, image } = await show(url);
        const eventName = await CoreFilepool.getFileEventNameByUrl(site.getId(), url);
        await vi.waitFor(() => expect(getState).toHaveBeenCalledOnce());
        // The event listener is added some steps after the state was asked for; an event triggered
        // earlier would go unheard.
        await new Promise(resolve => setTimeout(resolve, 20));

        getSrc.mockResolvedValue('blob:copy');
        // This state differs from the remembered one, so without the check on success the picture
        // would now change to the copy.
        getState.mockResolvedValue(CoreConstants.OUTDATED);
        CoreEvents.trigger(eventName, { action: 'download', success: false });
        await new Promise(resolve => setTimeout(resolve, 20));
        expect(image.src).toBe('https://online.example/b.png#orvelamobile-embedded');

        getState.mockResolvedValue(CoreConstants.DOWNLOADED);
        CoreEvents.trigger(eventName, { action: 'download', success: true });
        await vi.waitFor(() => expect(image.src).toContain('blob:copy'));
        expect(image.dataset['originalSrc']).toBe(url);
        page.destroy();
    });

    it('come when there is a connection again, where it was gone', async () => {
        const connections = new Subject<void>();
        vi.spyOn(CoreNetwork.instance, 'onConnectShouldBeStable').mockReturnValue(connections);
        const getSrc = spy('getSrcByUrl').mockResolvedValue('http://localhost:1/gone.png');
        const getUrl = spy('getUrlByUrl').mockResolvedValue('http://localhost:1/gone.webm');
        const { page, image } = await show(`${server.url}/pluginfile.php/1/c.png`);
        const files = NgZone.run(() => render(app, FilesComponent, { url: `${server.url}/pluginfile.php/1/c.webm` }));
        const video = files.location.nativeElement.querySelector('video') as HTMLVideoElement;
        // A failed load also ends the wait, which is why loads reaches 1 though no picture has
        // come.
        await vi.waitFor(() => expect([page.instance.loads, !!video.error]).toEqual([1, true]));
        await vi.waitFor(() => expect(connections.observed).toBe(true));
        await new Promise(resolve => setTimeout(resolve, 50));

        getSrc.mockResolvedValue(PIXEL);
        getUrl.mockResolvedValue('http://localhost:1/there.webm');
        connections.next();
        await vi.waitFor(() => expect(image.naturalWidth).toBe(1));
        await vi.waitFor(() => expect(video.src).toContain('there.webm'));
        page.destroy();
        files.destroy();
        // Both hosts subscribed to the same subject, so this fails if either leaves its
        // subscription behind.
        expect(connections.observed).toBe(false);
    });

    it('are fetched when they are played, on Wi-Fi only', async () => {
        const isWifi = vi.spyOn(CoreNetwork.instance, 'isWifi').mockReturnValue(true);
        spy('getFileStateByUrl').mockResolvedValue(CoreConstants.NOT_DOWNLOADED);
        spy('getSrcByUrl').mockImplementation(async (_siteId, url) => url);
        const getUrl = spy('getUrlByUrl').mockImplementation(async (_siteId, url) => url);

        const page = NgZone.run(() => render(app, FilesComponent, { url: `${server.url}/pluginfile.php/1/film.webm` }));
        const video: HTMLVideoElement = page.location.nativeElement.querySelector('video');
        await vi.waitFor(() => expect(video.src).toBeTruthy());

        getUrl.mockClear();
        // The play listener comes only after asynchronous steps, so the event is sent again until
        // one is heard. Attempts before that call nothing, hence exactly one call.
        await vi.waitFor(() => {
            video.dispatchEvent(new Event('play'));
            expect(getUrl).toHaveBeenCalledOnce();
        });

        // The state is still not downloaded, so the connection alone decides that this second play
        // adds no call.
        isWifi.mockReturnValue(false);
        video.dispatchEvent(new Event('play'));
        expect(getUrl).toHaveBeenCalledOnce();
        page.destroy();
    });

    it('go on playing when their copy has come, which they use once the connection drops', async () => {
        const silence = `data:audio/wav;base64,${btoa('RIFF\x64\x1f\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\x40\x1f\0\0\x40\x1f\0\0\x01\0\x08\0data\x40\x1f\0\0'.padEnd(8044, '\x80'))}`;
        const url = `${server.url}/pluginfile.php/1/song.wav`;
        const getUrl = spy('getUrlByUrl').mockResolvedValue(silence);
        const getState = spy('getFileStateByUrl').mockResolvedValue(CoreConstants.NOT_DOWNLOADED);
        const page = NgZone.run(() => render(app, FilesComponent, { url }));
        const video: HTMLVideoElement = page.location.nativeElement.querySelector('video');
        // Browsers let a muted medium play without a gesture of the user.
        video.muted = true;
        await vi.waitFor(() => expect(video.readyState).toBeGreaterThan(0));
        await video.play();
        // isPlaying looks at the played ranges, so some sound must really have run before the
        // event is triggered.
        await vi.waitFor(() => expect(video.currentTime).toBeGreaterThan(0));

        getUrl.mockResolvedValue('blob:copy');
        getState.mockResolvedValue(CoreConstants.DOWNLOADED);
        CoreEvents.trigger(await CoreFilepool.getFileEventNameByUrl(site.getId(), url), {
            action: 'download',
            success: true,
        });
        await new Promise(resolve => setTimeout(resolve, 50));
        expect(video.src).toContain('data:');

        // Sets off the one-time error listener that the event handler has added, and this starts
        // the treatment with the new answer.
        video.dispatchEvent(new Event('error'));
        await vi.waitFor(() => expect(video.src).toContain('blob:copy'));
        page.destroy();
    });
});

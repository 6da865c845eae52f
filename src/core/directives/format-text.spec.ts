import { Component, ViewChild } from '@angular/core';
import { FileMock } from '@core/features/emulator/services/file-system';
import { CoreFilter } from '@core/features/filter/services/filter';
import { CoreFileTransfer } from '@core/native/file-transfer';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreUrlUtils } from '@core/services/utils/url';
import { NgZone } from '@core/singletons/angular';
import { useAccounts } from '../../testing/unit/account';
import { render } from '../../testing/unit/render';
import { CoreFormatTextDirective } from './format-text';

@Component({
    imports: [CoreFormatTextDirective],
    template: '<core-format-text [text]="text" [clean]="clean" [highlight]="highlight" [filter]="false" />',
})
class TextComponent {
    text = '';
    clean = false;
    highlight = '';

    @ViewChild(CoreFormatTextDirective) directive!: CoreFormatTextDirective;
}

describe('a text of the site', () => {
    const transfer = {
        create: () => ({
            onProgress: () => undefined,
            abort: () => undefined,
            download: (_source: string, target: string) => CoreFile.writeFile(CoreFile.removeBasePath(target), 'PNG'),
        }),
    };
    const { app, server, signIn } = useAccounts([{ provide: CoreFileTransfer, useValue: transfer }]);

    const show = (members: Partial<TextComponent>) => {
        const page = NgZone.run(() => render(app, TextComponent, members));

        return { page, element: page.location.nativeElement.querySelector('core-format-text') as HTMLElement };
    };

    beforeAll(async () => {
        Object.assign(server.info, { downloadfiles: 1 });
        await CoreFilepool.initializeDatabase();
        CoreFilepool.initialize();
        CoreFile.setHTMLBasePath(await app.injector.get(FileMock).load(`files-${crypto.randomUUID()}`));
        await signIn();
    });
    afterEach(() => vi.restoreAllMocks());

    it('is ready when it is shown, and when it has gone before', async () => {
        const { page, element } = show({ text: '<p>Hello <b>you</b></p>' });
        await page.instance.directive.ready();
        expect(element.innerHTML).toBe('<p>Hello <b>you</b></p>');

        vi.spyOn(CoreFilter.instance, 'formatText').mockReturnValue(new Promise(() => undefined));
        const { page: slowPage } = show({ text: 'Slow' });
        const ready = slowPage.instance.directive.ready();
        slowPage.destroy();
        await ready;
        page.destroy();
    });

    it('shows the newest text, however long an older one takes', async () => {
        const finish = new Map<string, (text: string) => void>();
        vi.spyOn(CoreFilter.instance, 'formatText').mockImplementation(
            text => new Promise(resolve => finish.set(text ?? '', resolve)),
        );
        const { page, element } = show({ text: 'old' });
        await vi.waitFor(() => expect(finish.has('old')).toBe(true));
        NgZone.run(() => (page.instance.text = 'new'));
        page.changeDetectorRef.detectChanges();
        await vi.waitFor(() => expect(finish.has('new')).toBe(true));

        finish.get('new')!('new');
        await page.instance.directive.ready();
        finish.get('old')!('old');
        await new Promise(resolve => setTimeout(resolve, 20));

        expect(element.textContent).toBe('new');
        page.destroy();
    });

    it('keeps what somebody typed as text where tags are left out', async () => {
        const { page, element } = show({
            text: '<p>One &lt;img src=x onerror="window.wasRun = true"&gt; tag</p>',
            clean: true,
            highlight: 'tag',
        });
        await page.instance.directive.ready();

        expect(element.textContent).toBe('One <img src=x onerror="window.wasRun = true"> tag');
        expect([...element.querySelectorAll('*')].map(({ outerHTML }) => outerHTML)).toEqual([
            '<mark class="matchtext">tag</mark>',
        ]);
        page.destroy();
    });

    it("shows the site's pictures, and from the device once they are there", async () => {
        const url = `${server.url}/pluginfile.php/5/course/summary/leaf.png`;
        const showImage = async () => {
            const { page, element } = show({ text: `<img src="${url}" alt="A leaf">` });
            await vi.waitFor(() => expect(element.querySelector('img')?.dataset['originalSrc']).toBe(url));
            const { src } = element.querySelector('img')!;
            page.destroy();

            return src;
        };

        expect(await showImage()).toContain('ana-access-key');
        await CoreFilepool.downloadUrl(CoreSites.getCurrentSiteId(), url);
        expect(CoreUrlUtils.isLocalFileUrl(await showImage())).toBe(true);
    });
});

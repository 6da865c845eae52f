import { Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreCustomURLSchemes } from '@core/services/urlschemes';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { NgZone } from '@core/singletons/angular';
import { useAccounts } from '../../testing/unit/account';
import { render } from '../../testing/unit/render';
import { CoreCollapsibleItemDirective } from './collapsible-item';
import { CoreFormatTextDirective } from './format-text';
import { CoreLinkDirective } from './link';

@Component({
    imports: [CoreLinkDirective, IonContent],
    template: `
        <ion-content style="height: 100px">
            <a core-link [href]="url" [capture]="capture" [attr.data-open-in]="openIn">Link</a>
            <p style="height: 900px">Long</p>
            <p id="end">The end</p>
        </ion-content>
    `,
})
class LinkComponent {
    url?: string;
    capture = false;
    openIn?: string;
}

@Component({
    imports: [CoreCollapsibleItemDirective, CoreFormatTextDirective, IonContent],
    template: `
        <ion-content style="height: 300px">
            <core-format-text [text]="text" />
            <div class="second" collapsible-item><core-format-text [text]="text" /></div>
        </ion-content>
    `,
})
class TextsComponent {
    text = '<a href="#note">1</a><div style="height: 900px"></div><p id="note">A footnote</p>';
}

describe('links', () => {
    const { app, server, signIn } = useAccounts();
    const opened: string[] = [];

    const click = (members: Partial<LinkComponent>, type = 'click', init: KeyboardEventInit = {}) => {
        const page = NgZone.run(() => render(app, LinkComponent, members));
        const link = page.location.nativeElement.querySelector('a') as HTMLAnchorElement;
        const event = new (type === 'click' ? MouseEvent : KeyboardEvent)(type, {
            bubbles: true,
            cancelable: true,
            ...init,
        });
        NgZone.run(() => link.dispatchEvent(event));

        return { page, link, event };
    };

    beforeAll(() => signIn());
    beforeEach(() => {
        opened.length = 0;
        vi.spyOn(CoreUtils.instance, 'openInBrowser').mockImplementation(async (url, { showBrowserWarning } = {}) => {
            opened.push(`browser ${showBrowserWarning} ${url}`);
        });
        vi.spyOn(CoreUtils.instance, 'openInApp').mockImplementation(url => {
            opened.push(`app ${url}`);

            return {} as never;
        });
        vi.spyOn(CoreUtils.instance, 'openFile').mockImplementation(async path => void opened.push(`file ${path}`));
        vi.spyOn(CoreCustomURLSchemes.instance, 'handleCustomURL').mockImplementation(
            async url => void opened.push(`scheme ${url}`),
        );
    });
    afterEach(() => vi.restoreAllMocks());

    it.each<[Partial<LinkComponent>, string]>([
        [{ url: 'https://other.example/a%20b' }, 'browser true https://other.example/a%20b'],
        [{ url: 'https://other.example', openIn: 'app' }, 'app https://other.example'],
        [
            { url: 'https://a.example/?to=b%253Fc%253D1', capture: true },
            'browser true https://a.example/?to=b%253Fc%253D1',
        ],
        [{ url: 'mod/page/view.php?id=1' }, 'browser true SITE/mod/page/view.php?id=1'],
        [{ url: 'mailto:ana@school.example' }, 'browser false mailto:ana@school.example'],
        [{ url: 'webcal://school.example/events' }, 'browser false webcal://school.example/events'],
        [{ url: 'file:///notes.pdf' }, 'file file:///notes.pdf'],
        [{ url: 'rirarodazuzu://link=https://school.example' }, 'scheme rirarodazuzu://link=https://school.example'],
    ])('lead from %o to "%s"', async (members, target) => {
        const { page, event } = click(members);

        expect(event.defaultPrevented).toBe(true);
        await vi.waitFor(() => expect(opened).toEqual([target.replace('SITE', server.url)]));
        page.destroy();
    });

    it('with an empty address do not restart the app', () => {
        const { page, link, event } = click({});
        expect(event.defaultPrevented).toBe(false);

        link.setAttribute('href', '');
        expect(link.dispatchEvent(new MouseEvent('click', { cancelable: true }))).toBe(false);
        page.destroy();
    });

    it('that hide a script behind escapes open nothing', async () => {
        const handleLink = vi.spyOn(CoreContentLinksHelper.instance, 'handleLink');
        const { page, event } = click({ url: 'java%73cript:alert(1)', capture: true });
        await new Promise(resolve => setTimeout(resolve, 20));

        expect(event.defaultPrevented).toBe(true);
        expect(handleLink).not.toHaveBeenCalled();
        expect(opened).toEqual([]);
        page.destroy();
    });

    it('open a screen of the app where there is one, and nothing else', async () => {
        const handleLink = vi.spyOn(CoreContentLinksHelper.instance, 'handleLink').mockResolvedValue(true);
        const { page } = click({ url: `${server.url}/course/view.php?id=2`, capture: true });
        await vi.waitFor(() => expect(handleLink).toHaveResolved());
        await new Promise(resolve => setTimeout(resolve));

        expect(handleLink).toHaveBeenCalledExactlyOnceWith(`${server.url}/course/view.php?id=2`, undefined, true, true);
        expect(opened).toEqual([]);
        page.destroy();
    });

    it('scroll to places of the same page', async () => {
        const { page } = click({ url: '#end' });
        const content = page.location.nativeElement.querySelector('ion-content') as HTMLIonContentElement;
        const scroller = await content.getScrollElement();

        await vi.waitFor(() => expect(scroller.scrollTop).toBeGreaterThan(500));
        expect(opened).toEqual([]);
        page.destroy();
    });

    it('to a place that isn’t there are soon ready for another tap', async () => {
        const { page, link } = click({ url: '#nowhere' });

        await vi.waitFor(() => expect(link.classList).not.toContain('core-busy'));
        page.destroy();
    });

    it('in a folded text unfold it, and lead to its own footnote', async () => {
        const page = NgZone.run(() => render(app, TextsComponent));
        const content: HTMLElement = page.location.nativeElement.querySelector('ion-content');
        const text = content.querySelector('.second') as HTMLElement;
        await vi.waitFor(() => expect(text.offsetHeight).toBe(80));

        text.querySelector('a')?.click();
        await vi.waitFor(() => {
            const { top, bottom } = text.querySelector('p')!.getBoundingClientRect();
            const box = content.getBoundingClientRect();
            expect(top >= box.top && bottom <= box.bottom + 1).toBe(true);
        });
        page.destroy();
    });

    it.each(['Enter', ' '])('open by the key "%s", once', async key => {
        const { page, link } = click({ url: 'https://other.example/' }, 'keydown', { key });
        expect(opened).toEqual([]);
        NgZone.run(() => link.dispatchEvent(new KeyboardEvent('keyup', { key, cancelable: true })));

        await vi.waitFor(() => expect(opened).toEqual(['browser true https://other.example/']));
        page.destroy();
    });

    it('can have the focus, and hold no script', () => {
        const { page, link } = click({ url: 'https://other.example/' });
        expect(link.href).toBe('https://other.example/');
        link.focus();
        expect(document.activeElement).toBe(link);

        NgZone.run(() => (page.instance.url = 'javascript:alert(1)'));
        page.changeDetectorRef.detectChanges();
        expect(link.protocol).toBe('unsafe:');
        page.destroy();
    });

    it('ask before a file opens that the app can do nothing with', async () => {
        vi.spyOn(CoreFileHelper.instance, 'isOpenableInApp').mockReturnValue(false);
        const ask = vi.spyOn(CoreFileHelper.instance, 'showConfirmOpenUnsupportedFile').mockRejectedValue(new Error());
        const showError = vi.spyOn(CoreDomUtils.instance, 'showErrorModal');
        const { page } = click({ url: 'file:///folder/notes.xyz' });
        await vi.waitFor(() => expect(ask).toHaveBeenCalledExactlyOnceWith(false, { filename: 'notes.xyz' }));
        await new Promise(resolve => setTimeout(resolve));

        expect(opened).toEqual([]);
        expect(showError).not.toHaveBeenCalled();
        page.destroy();
    });
});

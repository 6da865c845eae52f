/*
 * Checks which text the wiki edit form shows when its page was first stored on the device. Both
 * tests sign in, save a page while offline and open the form through query parameters. The first
 * also lets a fake site receive the page, so a draft begun under the title has to be found again
 * once the page has an id.
 */
import { Component, NgZone } from '@angular/core';
import { provideRouter } from '@angular/router';
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { Router } from '@core/singletons/angular';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../../../testing/unit/account';
import { offline } from '../../../../../testing/unit/offline';
import { render } from '../../../../../testing/unit/render';
import { AddonModWiki } from '../../services/wiki';
import { AddonModWikiSync } from '../../services/wiki-sync';
import { AddonModWikiModule } from '../../wiki.feature';
import { AddonModWikiEditPage } from './edit';

/**
 * Query parameters are shared by all routes, so the form can read them although it is rendered
 * apart from this component.
 */
@Component({ template: '' })
class AnyPage {}

const PLACE = { subwikiId: 12, wikiId: 5, userId: 0, groupId: 0 };

describe('The form of a wiki page', () => {
    const { app, server, signIn } = useAccounts([
        provideRouter([{ path: '**', component: AnyPage }]),
        { provide: LOAD_FEATURES, useValue: async () => [AddonModWikiModule] },
        { provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true },
    ]);

    const open = async (page: object) => {
        // With both `courseId` and `cmId` given, the form doesn't look up the course module.
        const params = { ...PLACE, courseId: 7, cmId: 90, ...page };
        await Router.navigateByUrl(
            `/edit?${new URLSearchParams(Object.entries(params).map(([k, v]) => [k, String(v)]))}`,
        );
        const form = app.injector.get(NgZone).run(() => render(app, AddonModWikiEditPage));
        const element: HTMLElement = form.location.nativeElement;
        // The form loads asynchronously; typing sooner would find no editable text box.
        await vi.waitFor(() =>
            expect(element.querySelector<HTMLElement>('[role="textbox"]')!.isContentEditable).toBe(true),
        );

        return form;
    };

    it('has what was typed when the app ended, though the site got the page before that was saved', async () => {
        const title = 'Night walks';
        // Stands for the site's copy: while it is empty, the site lists no page.
        let content = '';
        Object.assign(server.functions, {
            mod_wiki_new_page: (page: Record<string, string>) => {
                ({ content } = page);

                return { pageid: 70 };
            },
            mod_wiki_get_subwikis: () => ({ subwikis: [{ id: 12, wikiid: 5, groupid: 0, userid: 0, canedit: true }] }),
            mod_wiki_get_subwiki_pages: () => ({ pages: content ? [{ id: 70, title }] : [] }),
            mod_wiki_get_page_contents: () => ({
                page: { id: 70, title, cachedcontent: content, subwikiid: 12, wikiid: 5, userid: 0, groupid: 0 },
            }),
            // The wrapper makes the site's text differ from what was sent, and the draft must
            // still win.
            mod_wiki_get_page_for_editing: () => ({ pagesection: { content: `<div>${content}</div>`, version: '1' } }),
            mod_wiki_get_subwiki_files: () => ({ files: [] }),
        });
        const siteId = (await signIn()).getId();
        await offline(() => AddonModWiki.newPage(title, '<p>Bring a torch.</p>', { ...PLACE, cmId: 90, courseId: 7 }));
        const waiting = await open({ pageTitle: title });
        waiting.location.nativeElement.querySelector('[role="textbox"]').focus();
        document.execCommand('insertText', false, 'Two! ');
        await vi.waitFor(() => expect(waiting.instance.content).toContain('Two!'));
        // Nothing was saved, so the typed words are in the draft only. Destroying the form also
        // lifts its hold on the page, which would keep the sync from sending it.
        waiting.destroy();
        await AddonModWikiSync.syncSite(siteId, true);
        expect(content).toBe('<p>Bring a torch.</p>');

        // It can still have waited when its form was opened, which then knows the title only.
        for (const pageId of [70, '']) {
            // 70 is read directly. With an empty id the form finds nothing stored under "Night
            // walks", asks the site for that title and gets 70.
            const page = await open({ pageId, pageTitle: title });
            await vi.waitFor(() => expect(page.instance.content).toContain('Two!'));
            expect(page.instance['pageId']).toBe(70);
            page.destroy();
        }
    });

    it('opens an unsent page whose title has two spaces in a row', async () => {
        // The title is the key of the stored page: with one space, the lookup would miss it and
        // the form would open empty.
        const title = 'Salt  marsh';
        await signIn();
        await offline(() => AddonModWiki.newPage(title, '<p>Wear boots.</p>', { ...PLACE, cmId: 90, courseId: 7 }));

        const form = await open({ pageTitle: title });
        expect(form.instance).toMatchObject({ pageTitle: title, content: '<p>Wear boots.</p>' });
        form.destroy();
    });
});

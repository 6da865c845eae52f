/*
 * Checks the H5P filter in two ways: its string step directly, and the whole path through a
 * formatted text on a page. The second test needs a signed-in account, the registered handler and
 * a stubbed filter list before the text is rendered. It then follows the player from its button to
 * its frame and back again.
 */
import { Component } from '@angular/core';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { CoreFilterHelper } from '@core/features/filter/services/filter-helper';
import { NgZone } from '@core/singletons/angular';
import { useAccounts } from '../../../testing/unit/account';
import { render } from '../../../testing/unit/render';
import { AddonFilterDisplayH5PHandler } from './services/handlers/displayh5p';

@Component({
    imports: [CoreFormatTextDirective],
    template: '<core-format-text contextLevel="course" [contextInstanceId]="7" [text]="text" [disabled]="disabled" />',
})
class TextComponent {
    text = '';
    disabled = false;
}

describe('Embedded H5P content', () => {
    const { app, server, signIn } = useAccounts();

    // Each row gives the address, the height markup, the expected address and the expected style
    // height. 300 is below the minimum of 400 and becomes 400px; 500 is enough, so no style is
    // added; a style of 600px is kept. The second row also shows that the new parameter goes
    // before the #top fragment.
    it.each([
        ['/embed', 'height="300"', '/embed?preventredirect=false', '400px'],
        ['/embed?id=1&x=2#top', 'height="500"', '/embed?id=1&x=2&preventredirect=false#top', ''],
        ['/embed?id=1', 'style="height: 600px"', '/embed?id=1&preventredirect=false', '600px'],
    ])('has room to sign in: %s, %s', (src, height, newSrc, newHeight) => {
        const text = document.createElement('template');
        text.innerHTML = AddonFilterDisplayH5PHandler.filter(
            `<p>Try <iframe class="h5p-player" src="${src.replace('&', '&amp;')}" ${height}></iframe></p>`,
        ) as string;
        const frame = text.content.querySelector('iframe')!;

        expect(frame.getAttribute('src')).toBe(newSrc);
        expect(frame.style.height).toBe(newHeight);
    });

    it('ends when its text is swiped away', async () => {
        await signIn();
        CoreFilterDelegate.registerHandler(AddonFilterDisplayH5PHandler.instance);
        // The handler has to be registered before this update, and the update finished before the
        // enabled filters are asked for below.
        await CoreFilterDelegate.updateHandlers();
        // Takes the filters from the delegate directly. The options object is changed in place,
        // since the caller goes on to use that same object.
        vi.spyOn(CoreFilterHelper.instance, 'getFilters').mockImplementation(async (level, id, options) => {
            Object.assign(options!, { filter: true, contextLevel: level });

            return CoreFilterDelegate.getEnabledFilters(level, id);
        });

        const text = `<iframe class="h5p-iframe" src="${server.url}/h5p/embed.php"></iframe>`;
        const page = NgZone.run(() => render(app, TextComponent, { text }));
        // Looks the element up anew on each call, because players are replaced during the test and
        // a kept reference would go stale.
        const find = (selector: string): HTMLElement | null => page.location.nativeElement.querySelector(selector);
        await vi.waitFor(() => expect(find('core-h5p-player ion-button')).not.toBeNull());
        find('core-h5p-player ion-button')!.click();
        await vi.waitFor(() => expect(find('core-h5p-player iframe')).not.toBeNull());

        // Changing an input has the text formatted again. A button without a frame then shows that
        // the playing content is gone and a fresh player stands in its place.
        NgZone.run(() => (page.instance.disabled = true));
        await vi.waitFor(() => expect(find('core-h5p-player ion-button')).not.toBeNull());
        expect(find('core-h5p-player iframe')).toBeNull();
        page.destroy();
    });
});

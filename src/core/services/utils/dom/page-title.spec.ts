/*
 * Checks that the window's title follows the page entered last, with an outer page, one nested in
 * it and one beside them all visible at once.
 */
import { keepWindowTitle } from './page-title';

it('names the window after the page that somebody goes back to, though the one before is still there', () => {
    const appName = document.title;
    const outlet = document.body.appendChild(document.createElement('div'));
    outlet.innerHTML = `
        <div class="ion-page"><ion-header><h1>Messages</h1></ion-header>
            <div><div class="ion-page" id="item"><ion-header><h1>Ana</h1></ion-header></div></div></div>
        <div class="ion-page" id="top"><ion-header><h1>Contacts</h1></ion-header></div>`;
    const enter = (selector: string): void =>
        void outlet.querySelector(selector)!.dispatchEvent(new CustomEvent('ionViewDidEnter'));
    keepWindowTitle();

    enter('#top');
    expect(document.title).toBe(`Contacts – ${appName}`);
    // This matches the outer page first. Contacts is dropped as left, and of the remaining titles
    // the last in the document wins: Ana, not Messages.
    enter('.ion-page');
    expect(document.title).toBe(`Ana – ${appName}`);
    enter('#item');
    expect(document.title).toBe(`Ana – ${appName}`);

    outlet.remove();
    document.title = appName;
});

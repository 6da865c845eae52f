/*
 * Renders the editor in small host components and acts on it as a user would, with focus,
 * selection, key events and `execCommand`. The results are read from the form control, the emitted
 * changes and the table of drafts. `open` resolves when the editor can be edited, and its helpers
 * wait a task after each action because changes are observed asynchronously. All tests share one
 * account, and their forms use the same context and element id by default, so a later form finds
 * the draft of an earlier one. That is why the forms and the drafts are cleared after each test.
 */
import { Component, type ComponentRef, ElementRef, NgZone, ViewChild } from '@angular/core';
import { FormControl } from '@angular/forms';
import { storeWork } from '@core/classes/outbox/store-work';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreConstants } from '@core/constants';
import { CoreConfig } from '@core/services/config';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreForms } from '@core/singletons/forms';
import { useAccounts } from '../../../../../testing/unit/account';
import { findByLabel, render } from '../../../../../testing/unit/render';
import { sendForm } from '../../classes/send-form';
import { DRAFT_TABLE, type EditorDraftRow, SITE_SCHEMA } from '../../services/database/editor';
import { layOut } from '../toolbar/toolbar';
import { CoreEditorRichTextEditorComponent } from './rich-text-editor';

const { app, server, signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA] }]);

@Component({
    imports: [CoreEditorRichTextEditorComponent],
    template: `
        <form #form>
            <core-rich-text-editor
                contextLevel="module"
                [contextInstanceId]="5"
                [elementId]="elementId"
                [control]="control"
                (contentChanged)="changes.push($event)"
            />
        </form>
    `,
})
class FormComponent {
    control = new FormControl<string | null>('');
    elementId = 'message';
    changes: (string | null)[] = [];

    @ViewChild('form') form!: ElementRef<HTMLFormElement>;
}

/**
 * Shows the editor in a page that is still loading. The second `core-loading` never gets a
 * `hideUntil`, and the editor must become ready regardless of it.
 */
@Component({
    imports: [CoreEditorRichTextEditorComponent, CoreLoadingComponent],
    template: `
        <div class="ion-page">
            <core-loading [hideUntil]="isLoaded"><core-rich-text-editor [control]="control" /></core-loading>
            <core-loading />
        </div>
    `,
})
class PageComponent {
    control = new FormControl<string | null>(null);
    isLoaded = false;
}

/** Waits for mutation observers, which report a change asynchronously. */
const nextTask = (): Promise<void> => new Promise(done => setTimeout(done));

/**
 * The forms that the current test has opened. One that the test has closed itself stays in the
 * list.
 */
const forms: ComponentRef<FormComponent>[] = [];

/** Opens a form with a text, and returns its elements and helpers that act like a user. */
const open = async (text = '', elementId = 'message', isTyped = false) => {
    const control = new FormControl<string | null>(text);
    // A dirty control stands for text that the user typed before this editor existed, for example
    // in a form that was loaded again.
    if (isTyped) {
        control.markAsDirty();
    }

    const ref = app.injector.get(NgZone).run(() => render(app, FormComponent, { control, elementId }));
    const element: HTMLElement = ref.location.nativeElement;
    const area = element.querySelector<HTMLElement>('[role="textbox"]')!;
    forms.push(ref);
    // The text box is there from the start but can't be edited until the editor is ready. Tests
    // that type earlier must not wait for `open`.
    await vi.waitFor(() => expect(area.isContentEditable).toBe(true));

    return {
        area,
        control: ref.instance.control,
        changes: ref.instance.changes,
        form: ref.instance.form,
        element,
        close: () => ref.destroy(),
        // Inserts the words at the caret through the browser's own editing, so the editor sees the
        // same changes to the page as with real typing.
        type: async (words: string) => {
            area.focus();
            document.execCommand('insertText', false, words);
            await nextTask();
        },
        press: async (label: string) => {
            // On a phone, the toolbar appears only when the editor has the focus.
            await vi.waitFor(() => expect(findByLabel(element, label), element.innerHTML).toHaveLength(1));
            findByLabel(element, label)[0].click();
            await nextTask();
        },
        select: (selected: Node = area) => {
            // The focus comes first, because taking it can move the caret and undo the selection.
            area.focus();
            getSelection()!.selectAllChildren(selected);
        },
    };
};

const getDrafts = async (): Promise<EditorDraftRow[]> => (await CoreSites.getSiteDb()).getRecords(DRAFT_TABLE);

beforeAll(async () => {
    // Allows downloads on the site. `showSitePictures` skips plugin files of a site that doesn't
    // permit them.
    server.info = { downloadfiles: 1 };
    await signIn();
});

afterEach(async () => {
    // The forms go before the drafts, because an editor that is destroyed still saves its text.
    // `splice(0)` also empties the list for the next test.
    forms.splice(0).forEach(form => form.destroy());
    await (await CoreSites.getSiteDb()).deleteRecords(DRAFT_TABLE);
});

describe('The editor', () => {
    it('hands over what was typed, with bold words and a list', async () => {
        const { control, type, press, select } = await open();

        await type('Reeds');
        expect(control.value).toBe('<p>Reeds</p>');
        // Without a selection, the two styles would only apply to what is typed next, and `Reeds`
        // would stay plain.
        select();
        await press('Bold');
        await press('Italic');
        await press('Bulleted list');

        expect(control.value).toBe('<ul><li><strong><em>Reeds</em></strong></li></ul>');
        expect(control.dirty).toBe(true);
    });

    it('begins with the text that its page loads, and waits for nothing beside it', async () => {
        const zone = app.injector.get(NgZone);
        const page = zone.run(() => render(app, PageComponent));
        const area = (page.location.nativeElement as HTMLElement).querySelector<HTMLElement>('[role="textbox"]')!;
        // Nothing signals that the editor stays locked, so the test gives it some time in which it
        // could wrongly become editable.
        await new Promise(done => setTimeout(done, 100));
        expect(area.isContentEditable).toBe(false);

        zone.run(() => {
            page.instance.control.setValue('<p>Reeds</p>');
            page.instance.isLoaded = true;
        });
        await vi.waitFor(() => expect(area.isContentEditable).toBe(true));
        expect(area.textContent).toBe('Reeds');
        page.destroy();
    });

    it('takes the focus as other fields do, and goes on behind its last letter', async () => {
        const { control, element } = await open('<p>Reeds</p><p>sway</p>');

        // The host element is passed, not the text box inside it. The inserted word shows where
        // the caret lands: at the end of the last paragraph, behind `sway`.
        await CoreDomUtils.focusElement(element.querySelector<HTMLElement>('core-rich-text-editor')!);
        document.execCommand('insertText', false, ' softly');
        await nextTask();

        expect(control.value).toBe('<p>Reeds</p><p>sway softly</p>');
    });

    it('writes on in a style that was chosen between two words', async () => {
        const { control, press, type } = await open();

        await type('a ');
        // There is no selection, so the style has no text to change and must wait for the next
        // input. The second press ends it, which leaves ` c` plain.
        await press('Bold');
        await type('b');
        await press('Bold');
        await type(' c');

        expect(control.value).toBe('<p>a <strong>b</strong> c</p>');
    });

    it.each(['Bulleted list', 'Heading 3'])('keeps a %s that was chosen before the first letter', async label => {
        const { area, control, type, press } = await open();

        area.focus();
        await press(label);
        // A list or heading without a letter still counts as an empty text, although the editor
        // has to remember it.
        expect(control.value).toBeNull();
        await type('R');

        expect(control.value).toMatch(/^<(ul><li|h3)>R</);
    });

    it('goes on where the caret was when a line becomes a list, and finds the way back', async () => {
        const { area, control, press, type } = await open();
        // A dispatched key event has no effect of its own in the browser, so undo and redo can
        // only come from the editor's handling of the keys.
        const pressKey = (key: string): Promise<void> => {
            area.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: true, bubbles: true }));

            return nextTask();
        };

        await type('milk');
        await press('Bulleted list');
        // The helper focuses the text box but doesn't place the caret. The words end up behind
        // `milk` only if the caret survived the change into a list.
        await type(' and eggs');
        expect(control.value).toBe('<ul><li>milk and eggs</li></ul>');

        await press('Bulleted list');
        expect(control.value).toBe('<p>milk and eggs</p>');
        await pressKey('z');
        expect(control.value).toBe('<ul><li>milk and eggs</li></ul>');
        await pressKey('y');
        expect(control.value).toBe('<p>milk and eggs</p>');
    });

    it('brings back what was undone up to the first letter', async () => {
        const { area, control, type } = await open();
        const pressKey = (key: string): boolean =>
            area.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey: true, bubbles: true }));

        await type('Reeds');
        pressKey('z');
        // Read without waiting a task: undo has to hand over the value at once, and an empty text
        // is `null` again.
        expect(control.value).toBeNull();
        await nextTask();
        // Setting the placeholder must not count as an edit.
        area.dataset['placeholder'] = 'Write something';
        await nextTask();
        // If the new placeholder had been recorded as an edit, there would be nothing left to
        // redo.
        pressKey('y');

        expect(control.value).toBe('<p>Reeds</p>');
    });

    it.each([
        ['Bulleted list', '<ul><li>b</li></ul>'],
        ['Heading 4', '<h4>b</h4>'],
        ['Bold', '<strong>b</strong>'],
    ])('changes with "%s" only what is selected, whatever a site has written around it', async (label, changed) => {
        // Builds the same text with only the content of cell `x` exchanged. Comparing the whole
        // string therefore reveals any other difference, such as a paragraph added to cell `a`, a
        // lost line break or two boxes merged into one.
        const write = (b: string): string =>
            '<h3><span lang="en" class="multilang">Chart</span><span lang="de" class="multilang">Karte</span></h3>\n' +
            `<table class="t"><tbody><tr><td>a</td><td class="x">${b}</td></tr><tr><td><p>c</p></td></tr></tbody></table>` +
            '<div class="box"><p>d</p></div><div class="box"><p>e</p></div>';
        const { area, control, press, select } = await open(write('b'));

        select(area.querySelector('.x')!);
        await press(label);

        expect(control.value).toBe(write(changed));
    });

    it('has nothing to hand over for blanks and empty lines', async () => {
        const { area, control, changes, type } = await open('<p>x</p>');

        // The markup is written past the editor, which learns of it by observing the text box.
        // Both the control and the emitted change must then be `null`, not the empty markup.
        for (const html of ['<p> </p>', '<p><br></p><p>&nbsp;</p>']) {
            area.innerHTML = html;
            await vi.waitFor(() => expect([control.value, changes.at(-1)]).toEqual([null, null]));
        }
        await type('y');

        expect(control.value).toContain('y');
    });

    it('keeps words, lists and styles of what is pasted, and no looks', async () => {
        const { area, control, type } = await open();
        await type('x');

        const data = new DataTransfer();
        data.setData(
            'text/html',
            `<style>p { color: red }</style><p class="MsoNormal" style="font-family: Papyrus">A <span style="font-weight: 700; color: red">b</span>
            <img src="file:///c.png"><font face="Papyrus">d</font></p><p class="MsoList" style="mso-list: l0 level1 lfo1">
            <span style="mso-list: Ignore">·  </span>e</p>`,
        );
        area.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true }));

        // The first pasted paragraph continues the one with `x`. The weight 700 becomes `strong`
        // while the colour is dropped, the `font` element is unwrapped, and the paragraph with the
        // `·` marker becomes an item of a `ul`.
        await vi.waitFor(() => expect(control.value).toBe('<p>xA <strong>b</strong> d</p><ul><li>e</li></ul>'));
        // The picture has a `file:` URL, which can't be read as embedded data, so it is removed
        // and the user is told.
        await vi.waitFor(() => expect(document.querySelector('ion-toast')?.message).toContain('left out'));
    });

    it('leaves a text alone until somebody changes it, also one that is a single picture', async () => {
        const { control, changes, type, element } = await open('<img src="data:," alt="A reed"/>');
        // The `/>` would be lost if the editor wrote the text anew. After typing it does so, and
        // the picture then ends in `>`.
        expect([control.value, changes]).toEqual(['<img src="data:," alt="A reed"/>', []]);

        await type('x');
        expect(control.value).toContain('<img src="data:," alt="A reed">');
        expect(element.querySelector('textarea')!.value).toBe(control.value);
    });

    it('shows pictures of the site from the device, and hands over their addresses on the site', async () => {
        const url = `${server.url}/webservice/pluginfile.php/5/mod_forum/post/1/a.png`;
        const getSource = vi.spyOn(CoreFilepool.instance, 'getSrcByUrl').mockResolvedValue('data:image/png,copy');
        const { area, control, type } = await open(`<p>x</p><p><img src="${url}"></p>`);

        await vi.waitFor(() => expect(area.querySelector('img')!.src).toBe('data:image/png,copy'));
        await type('y');

        // The picture shows the copy, but its original address is kept in an attribute and must be
        // put back in the value.
        expect(control.value).toContain(`<img src="${url}">`);
        // Setting the new source is itself a change to the text. It must not start another lookup,
        // which would repeat without end.
        expect(getSource).toHaveBeenCalledTimes(1);
        getSource.mockRestore();
    });

    it('shows the same text as HTML and back', async () => {
        const { area, control, press, element, select } = await open('<p>a</p>');
        const textarea = element.querySelector('textarea')!;

        select();
        await press('HTML source');
        expect([area.hidden, textarea.hidden, document.activeElement]).toEqual([true, false, textarea]);
        textarea.value = '<h4>b</h4>';
        // Setting `value` from code fires no event, so the input event is sent by hand.
        textarea.dispatchEvent(new InputEvent('input', { bubbles: true }));
        expect(control.value).toBe('<h4>b</h4>');
        await press('HTML source');

        expect([area.innerHTML, document.activeElement]).toEqual(['<h4>b</h4>', area]);
    });

    // The keys are given by `code`, their place on the keyboard, because Alt and Shift change the
    // character that is typed. Ctrl+Shift+B is a different shortcut and must leave the text alone.
    it.each([
        [{ code: 'KeyB', ctrlKey: true }, '<p><strong>x</strong></p>'],
        [{ code: 'KeyB', ctrlKey: true, shiftKey: true }, '<p>x</p>'],
        [{ code: 'Digit4', altKey: true, shiftKey: true }, '<h4>x</h4>'],
    ])('knows the keys %o', async (keys, html) => {
        const { area, control, select } = await open('<p>x</p>');

        select(area.firstChild!);
        area.dispatchEvent(new KeyboardEvent('keydown', { ...keys, bubbles: true, cancelable: true }));

        expect(control.value).toBe(html);
    });

    // Arrows appear when the buttons don't all fit: 400 pixels show all 6 without them, while 264
    // pixels show 4 of the 6 and need arrows to reach the others.
    it.each([
        [400, 6, 6, false],
        [300, 12, 4, true],
        [264, 6, 4, true],
    ])('in %i pixels with %i buttons shows %i at a time', (width, buttons, shown, hasArrows) => {
        expect(layOut(width, buttons)).toEqual({ shown, hasArrows });
    });
});

describe('Drafts', () => {
    it('bring back what was typed, whatever ended the app', async () => {
        const first = await open('<p>old</p>');
        await first.type('new ');
        // While there is no row, reading `drafttext` of `undefined` throws, which makes `waitFor`
        // try again.
        await vi.waitFor(async () => expect((await getDrafts())[0].drafttext).toContain('new'));

        // The first form is never destroyed, as when the app is killed.
        const second = await open('<p>old</p>');
        await vi.waitFor(() => expect(second.control.value).toContain('new'));
        await vi.waitFor(() => expect(second.element.textContent).toContain('is back'));

        // The site's text has changed since the draft began.
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValueOnce(undefined);
        const third = await open('<p>other</p>');
        await vi.waitFor(() => expect(ask).toHaveBeenCalledOnce());
        expect(ask.mock.calls[0][0].componentProps).toEqual({ changed: '<p>other</p>', draft: first.control.value });
        // The question was closed without an answer, which counts as keeping the page's text.
        expect(third.control.value).toBe('<p>other</p>');
        third.close();

        ask.mockResolvedValueOnce(true);
        const fourth = await open('<p>other</p>');
        // The draft can only return here if the user was asked again, so leaving the first
        // question unanswered didn't delete it.
        await vi.waitFor(() => expect(fourth.control.value).toContain('new'));
        ask.mockRestore();
    });

    it('are there before the first letter of who taps and types at once', async () => {
        const { type, close } = await open('<p>old</p>');
        await type('new ');
        close();
        await vi.waitFor(async () => expect((await getDrafts())[0]?.drafttext).toContain('new'));

        // Not awaited on purpose. `open` renders the form before its first `await`, so the next
        // line finds the text box while it is still locked.
        const opening = open('<p>old</p>');
        const area = document.querySelector<HTMLElement>('[role="textbox"]')!;
        area.focus();
        for (const key of 'even newex') {
            area.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
        }
        // Backspace removes the `x`, then `r` and a blank follow, which makes `even newer `. Shift
        // is a key without a character and must add nothing.
        for (const key of ['Backspace', 'r', ' ', 'Shift']) {
            area.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
        }
        while (!area.isContentEditable) {
            await nextTask();
        }
        document.execCommand('insertText', false, 'words, ');

        const { control, element } = await opening;
        await vi.waitFor(() => expect(element.textContent).toContain('is back'));
        // The restored draft is `new old`. The early keys come first, then the words typed once
        // the editor was unlocked, so no letter is lost or out of order.
        expect(control.value).toBe('<p>even newer words, new old</p>');
    });

    it('come before the first letters also where people write HTML, who go on in the same field', async () => {
        const { type, close } = await open();
        await type('old ');
        close();
        await CoreConfig.set(CoreConstants.SETTINGS_RICH_TEXT_EDITOR, 0);

        const opening = open();
        const area = document.querySelector<HTMLElement>('[role="textbox"]')!;
        area.focus();
        for (const key of '<i>new') {
            area.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
        }
        const { control } = await opening;
        // Goes to whatever has the focus. The value ends in a real `</i>` only if that is the HTML
        // field, as the rich text box would escape the tag.
        document.execCommand('insertText', false, '</i>');
        // Deleted before the assertion, so that a failure there doesn't leave the setting to later
        // tests.
        await CoreConfig.delete(CoreConstants.SETTINGS_RICH_TEXT_EDITOR);

        expect(control.value).toMatch(/^<p>old.*<\/p><i>new<\/i>$/);
    });

    it('ask nothing when the page gives the same words, which the site has refused', async () => {
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(undefined);
        const first = await open('<p>old</p>');
        await first.type('new ');
        await vi.waitFor(async () => expect((await getDrafts())[0].drafttext).toContain('new'));
        const typed = first.control.value!;

        // The added `<br>` makes the markup differ from the draft while the words stay the same. A
        // plain comparison of strings would ask the user needlessly.
        const second = await open(typed.replace('</p>', '<br></p>'));
        await vi.waitFor(() => expect(second.element.textContent).toContain('is back'));
        expect(ask).not.toHaveBeenCalled();
        ask.mockRestore();
    });

    it('are stored when a page goes without a word', async () => {
        const { type, close } = await open();
        await type('Reeds');
        // Closing follows typing directly, so the editor must save when it is destroyed and not
        // rely on a delayed save.
        close();

        await vi.waitFor(async () => expect((await getDrafts())[0]?.drafttext).toBe('<p>Reeds</p>'));
    });

    it('hold what was typed before the editor was ready', async () => {
        // Nothing is typed here. The dirty control alone must make the editor store its text as a
        // draft.
        await open('<p>half</p>', 'message', true);
        await vi.waitFor(async () => expect((await getDrafts())[0]?.drafttext).toBe('<p>half</p>'));

        const later = await open();
        await vi.waitFor(() => expect(later.control.value).toBe('<p>half</p>'));
    });

    it('go on in the editor of a form that was loaded again, and are still made of the text of the site', async () => {
        const ask = vi.spyOn(CoreDomUtils.instance, 'openModal').mockResolvedValue(undefined);
        const first = await open('<p>old</p>');
        await first.type('new ');
        first.close();

        const second = await open(first.control.value!, 'message', true);
        await vi.waitFor(async () => expect((await getDrafts())[0].drafttext).toContain('new'));
        await second.type('more ');
        second.close();
        await vi.waitFor(async () => expect((await getDrafts())[0].drafttext).toContain('more'));

        const third = await open('<p>old</p>');
        await vi.waitFor(() => expect(third.control.value).toContain('more'));
        // The draft still belongs to `<p>old</p>`. Had the second editor taken its own first text
        // as the origin, the page's text would seem to have changed and the user would be asked.
        expect(ask).not.toHaveBeenCalled();
        ask.mockRestore();
    });

    it.each(['sent', 'stored', 'left'])(
        'go with the form when it is %s, and begin anew with what is typed later',
        async end => {
            const { type, form, close } = await open();
            await type('Reeds');
            if (end === 'sent') {
                CoreForms.triggerFormSubmittedEvent(form, true);
            } else if (end === 'stored') {
                const site = CoreSites.getRequiredCurrentSite();
                await sendForm(form, undefined, site.getId(), () => storeWork(site, '', []));
            } else {
                CoreForms.triggerFormCancelledEvent(form, CoreSites.getCurrentSiteId());
            }
            await vi.waitFor(async () => expect(await getDrafts()).toEqual([]));
            // Leaves time for a save that was still pending when the form ended. It must not bring
            // the draft back.
            await new Promise(done => setTimeout(done, 1200));
            expect(await getDrafts()).toEqual([]);

            // The same editor stays in use, so ending the draft must not stop it from saving later
            // input.
            await type(' and rushes');
            close();
            await vi.waitFor(async () => expect((await getDrafts())[0]?.drafttext).toContain('rushes'));
        },
    );

    it('are there again when the site refuses the form, where another field may be corrected', async () => {
        const { type, form } = await open();
        const site = CoreSites.getRequiredCurrentSite();
        await type('Reeds');
        const sending = sendForm(form, undefined, site.getId(), async () => {
            // The work is stored first, which deletes the draft, and the refusal follows. Throwing
            // before this step would only show that an untouched draft stays.
            await storeWork(site, '', []);
            throw new Error('The name is taken');
        });

        await expect(sending).rejects.toThrow('taken');
        await vi.waitFor(async () => expect((await getDrafts())[0]?.drafttext).toBe('<p>Reeds</p>'));
    });

    it('stay when the page loads the same text again, and go for another one', async () => {
        const { type, close } = await open('<p>old</p>');
        await type('new ');
        close();
        await vi.waitFor(async () => expect((await getDrafts())[0]?.drafttext).toContain('new'));

        const { control, area } = await open('<p>old</p>');
        await vi.waitFor(() => expect(control.value).toContain('new'));
        // The page loads the text from which the draft was begun, so the editor puts the draft
        // back into the control at once.
        control.setValue('<p>old</p>');
        expect(control.value).toContain('new');
        // A text that is neither the draft nor its origin replaces what was typed, in the control,
        // the text box and finally the stored row.
        control.setValue('<p>other</p>');

        expect([control.value, area.innerHTML]).toEqual(['<p>other</p>', '<p>other</p>']);
        await vi.waitFor(async () => expect((await getDrafts())[0].drafttext).toBe('<p>other</p>'));
    });
});

/*
 * Exercises `CoreCompileHtmlComponent` inside a small host page, from its inputs to the visible
 * text. Tests set members of the page through `change`, which waits until no compile is under way
 * and returns the text then displayed. The page gathers what the component emits, so tests can
 * also count the screens and look at their members.
 */
import { Component, type ComponentRef, ViewChild } from '@angular/core';
import { useApp } from '../../../../../testing/unit/app';
import { render } from '../../../../../testing/unit/render';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreCompileHtmlComponent } from './compile-html';

@Component({
    imports: [CoreCompileHtmlComponent],
    template: `<core-compile-html
            [text]="text"
            [javascript]="javascript"
            [jsData]="jsData"
            [forceCompile]="forceCompile"
            (created)="instances.push($event)"
            (compiling)="states.push($event)"
        />
        <p>{{ below }}</p>`,
})
class PageComponent {
    text?: string;
    javascript?: string;
    jsData: Record<string, unknown> = {};
    forceCompile: unknown = false;
    below = '';
    instances: object[] = [];
    /**
     * Gets true when a compile starts and false when the newest one ends.
     */
    states: boolean[] = [];

    @ViewChild(CoreCompileHtmlComponent) screen!: CoreCompileHtmlComponent;
}

/**
 * Runs with the new screen as `this`. `seen` gets `nametrue` when `name` first arrives and
 * `namefalse` when it changes later. Only some tests pass a `log`, hence the `?.`.
 */
const COUNTER = `
    this.total = 0;
    this.seen = [];
    this.add = number => this.total += number;
    this.ngOnChanges = changes => this.seen.push(...Object.entries(changes).map(([name, { firstChange }]) => name + firstChange));
    this.ngOnDestroy = () => this.log?.push('gone');
`;

describe('CoreCompileHtmlComponent', () => {
    const app = useApp();
    let page: ComponentRef<PageComponent>;

    /** Changes the page, and waits for the screen that comes of it. */
    const change = async (members: Partial<PageComponent>): Promise<string> => {
        // Members left out keep their values, so `change({})` just runs another round of change
        // detection.
        Object.assign(page.instance, members);
        page.changeDetectorRef.detectChanges();
        // A compile emits true during the detection above, so this can't pass too early. With
        // nothing to compile the last state is undefined, which passes at once.
        await vi.waitFor(() => expect(page.instance.states.at(-1)).not.toBe(true));
        // The compile ends outside of that round, so an error message needs another one to appear.
        page.changeDetectorRef.detectChanges();

        return page.location.nativeElement.innerText.trim();
    };

    beforeEach(() => (page = render(app, PageComponent)));
    afterEach(() => page.destroy());

    it('shows a template that uses the kit, forms and the members of a record', async () => {
        expect(await change({ jsData: { entries: ['Oak', 'Elm'], filter: 'E' } })).toBe('');
        expect(page.instance.states).toEqual([]);

        const text = `
            <unknown-tag [other]="1"><p *ngFor="let entry of entries">{{ entry | uppercase }}</p></unknown-tag>
            <input name="filter" [(ngModel)]="filter" />
            <ion-item><ion-label>{{ 'core.cancel' | translate }}</ion-label></ion-item>`;
        expect(await change({ text })).toMatch(/OAK\s+ELM\s+Cancel/);

        const input: HTMLInputElement = page.location.nativeElement.querySelector('input');
        // `ngModel` fills the input asynchronously.
        await vi.waitFor(() => expect(input.value).toBe('E'));
        input.value = 'Elm';
        input.dispatchEvent(new Event('input'));
        // Typing changes the screen's own copy of the member, not the record.
        expect(page.instance.instances).toEqual([expect.objectContaining({ filter: 'Elm' })]);
    });

    it('runs the script for each screen, and tells it what changes', async () => {
        const jsData: Record<string, unknown> = { log: [], name: 'Ana' };
        expect(await change({ text: '{{ name }}: {{ total }}', javascript: COUNTER, jsData })).toBe('Ana: 0');

        // `instances` is the page's own array, so it also shows screens made later.
        const { instances, screen } = page.instance;
        expect(screen.callComponentFunction('add', [3])).toBe(3);
        // The record stays the same object, so no input changes: the differ in `ngDoCheck` has to
        // find this.
        jsData['name'] = 'Bo';
        jsData['age'] = 20;
        // The total of 3 survives, which shows that the screen was kept.
        expect(await change({})).toBe('Bo: 3');
        expect(instances).toEqual([expect.objectContaining({ seen: ['logtrue', 'nametrue', 'agetrue', 'namefalse'] })]);

        // A new screen starts at 0 again, and the old one is destroyed, which puts `gone` into the
        // shared `log`.
        expect(await change({ forceCompile: '1' })).toBe('Bo: 0');
        await change({ forceCompile: false });
        expect(instances).toHaveLength(2);
        expect(jsData['log']).toEqual(['gone']);
    });

    it('holds calls back until there is a screen, or none is to come', async () => {
        const { screen } = page.instance;
        const first = screen.callComponentFunction('add', [1]);
        // The later call replaces the parameters but shares the promise: `add` runs once, with 5,
        // so both callers get 0 + 5 = 5.
        expect(screen.callComponentFunction('add', [5])).toBe(first);
        expect(screen.callComponentFunction('add', [7], false)).toBeUndefined();
        const unknown = screen.callComponentFunction('canLeave');

        // An empty text is still a template, so a screen is made and the waiting calls run after
        // its script.
        await change({ text: '', javascript: COUNTER });
        expect(await first).toBe(5);
        expect(await unknown).toBeUndefined();
    });

    // The framework stops drawing a page where something throws.
    it.each([
        ['a template that reads what is not there', '<p>Whole</p>{{ nobody.name }}', '', 'Template has some errors'],
        ['a hook of a script', '<p>Whole</p>', 'this.ngDoCheck = () => nobody.isHome();', 'Whole'],
        ['a part in the wrong place', '<core-tab>Alone</core-tab>', '', 'Template has some errors'],
    ])('keeps the page going around %s', async (_, text, javascript, expected) => {
        vi.spyOn(console, 'error').mockReturnValue();
        await change({ text, javascript });
        const { nativeElement } = page.location;
        // A failed drawing is first only noted. The message comes with a drawing that still fails
        // 2000 ms later, whereas a part in the wrong place fails at once, when the screen is made.
        await vi.waitFor(() => expect(nativeElement.innerText).toContain(expected));

        // The paragraph belongs to the host page, so its new text proves that errors inside the
        // screen don't stop the page's own updates.
        expect(await change({ below: 'New below' })).toContain('New below');
    });

    it('draws what the script had to fetch first, without a word', async () => {
        vi.spyOn(console, 'error').mockReturnValue();
        expect(await change({ text: '<p>{{ user.name }}</p>', below: 'below' })).toBe('below');

        // Stands for a script whose request has ended. The next round draws the template whole,
        // which also resolves `untilDrawn` with true.
        Object.assign(page.instance.instances[0], { user: { name: 'Ana' } });
        expect(await change({})).toMatch(/^Ana\s+below$/);
        expect(await page.instance.screen.untilDrawn()).toBe(true);
    });

    it('says so when a template has errors, and keeps what was there', async () => {
        const alert = vi.spyOn(CoreDomUtils.instance, 'showErrorModal').mockResolvedValue(null);
        const answer = page.instance.screen.callComponentFunction('canLeave');

        // With no earlier screen to keep, the message takes its place and the waiting call
        // resolves with nothing.
        expect(await change({ text: '<p>{{ broken </div>' })).toBe('Template has some errors and cannot be displayed.');
        expect(await answer).toBeUndefined();
        expect(alert).not.toHaveBeenCalled();

        expect(await change({ text: '<p>Whole</p>' })).toBe('Whole');
        // Now there is a screen, so it stays and the error goes to a modal instead. `remember`
        // forgets failed compiles, so the same text is compiled again.
        expect(await change({ text: '<p>{{ broken </div>' })).toBe('Whole');
        expect(alert).toHaveBeenCalledOnce();
    });
});

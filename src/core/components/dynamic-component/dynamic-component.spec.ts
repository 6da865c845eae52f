/*
 * Checks CoreDynamicComponent in a small page that passes on a component and a data record. One
 * test swaps the component and edits the record in place, comparing the text drawn after each
 * step; the other calls methods through the wrapper. Every test gets a page of its own.
 */
import { Component, type ComponentRef, Input, type OnChanges, type Type, ViewChild } from '@angular/core';
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { CoreDynamicComponent } from './dynamic-component';

/**
 * Only name is a declared input; owner is a plain member. The counter shows the difference,
 * because Angular calls ngOnChanges for inputs alone.
 */
@Component({ template: '{{ name }} of {{ owner }}, changed {{ changes }} times' })
class PluginComponent implements OnChanges {
    @Input() name?: string | null = 'Notes';
    owner = 'nobody';
    changes = 0;

    ngOnChanges(): void {
        this.changes++;
    }

    async refresh(...reasons: string[]): Promise<string> {
        return `${this.name}: ${reasons.join()}`;
    }
}

@Component({ template: 'Something else' })
class OtherComponent {}

@Component({
    imports: [CoreDynamicComponent],
    template: '<core-dynamic-component [component]="component" [data]="data">Loading</core-dynamic-component>',
})
class PageComponent {
    component?: Type<object>;
    data?: Record<string, unknown>;

    @ViewChild(CoreDynamicComponent) dynamic!: CoreDynamicComponent;
}

describe('CoreDynamicComponent', () => {
    const app = useApp();
    let page: ComponentRef<PageComponent>;

    // Sets members of the page, runs one round of change detection and returns the visible text.
    // With an empty object it just runs the round.
    const change = (members: Partial<PageComponent>): string => {
        Object.assign(page.instance, members);
        page.changeDetectorRef.detectChanges();

        return page.location.nativeElement.innerText;
    };

    beforeEach(() => (page = render(app, PageComponent)));
    afterEach(() => page.destroy());

    it('shows its own content until there is a component, and then what the component makes of the data', () => {
        expect(change({})).toBe('Loading');

        const data: Record<string, unknown> = { name: 'Quiz', owner: 'Ana' };
        // Both values arrive in the same round, and only the input counts, so the counter stands
        // at 1.
        expect(change({ component: PluginComponent, data })).toBe('Quiz of Ana, changed 1 times');

        // The record remains the same object, so only a comparison of its entries can notice this.
        // The counter stays at 1, as owner is no input.
        data['owner'] = 'Bo';
        expect(change({})).toBe('Quiz of Bo, changed 1 times');
        // null is drawn as nothing, and innerText drops the space that is left in front. As an
        // input, name raises the counter to 2.
        data['name'] = null;
        expect(change({})).toBe('of Bo, changed 2 times');

        expect(change({ component: OtherComponent })).toBe('Something else');
        expect(change({ component: undefined })).toBe('Loading');
    });

    it('passes calls on, as far as there is somebody to take them', async () => {
        // No component has been chosen yet, so there is no instance to call.
        expect(await page.instance.dynamic.callComponentMethod('refresh', 'pulled')).toBeUndefined();

        change({ component: PluginComponent });
        // The page gives no data here, so name keeps its initial value 'Notes'. Both arguments
        // have to arrive, in their order.
        expect(await page.instance.dynamic.callComponentMethod('refresh', 'pulled', 'twice')).toBe(
            'Notes: pulled,twice',
        );
        expect(await page.instance.dynamic.callComponentMethod('unknown')).toBeUndefined();
    });
});

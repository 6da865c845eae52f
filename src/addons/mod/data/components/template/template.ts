/*
 * Renders the HTML of a filled template and puts Angular components into the places marked in it.
 * The text goes through core-format-text first; once that has rendered, fillSlots finds the place
 * of each slot by its class, creates the component and moves its element there. The created
 * components are kept in a list, so that they can be destroyed before the next filling and when
 * this component goes away.
 */
import {
    Component,
    type ComponentRef,
    ElementRef,
    inject,
    Input,
    type OnChanges,
    type OnDestroy,
    type SimpleChanges,
    ViewChild,
    ViewContainerRef,
} from '@angular/core';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { DATA_COMPONENT } from '../../component';
import { type FilledTemplate, getSlotClass } from '../../services/templates';
import type { DatabaseActivity } from '../../services/types';

/** Shows a template that a teacher wrote, with pieces of the app in their places. */
@Component({
    selector: 'addon-mod-data-template',
    imports: [CoreFormatTextDirective],
    template: `
        <core-format-text
            [text]="template.html"
            [component]="component"
            [componentId]="database.coursemodule"
            contextLevel="module"
            [contextInstanceId]="database.coursemodule"
            [courseId]="database.course"
            (afterRender)="fillSlots()"
        />
        <ng-container #slots />
    `,
    styleUrl: './template.scss',
    host: { '[class]': 'kind' },
})
export class AddonModDataTemplateComponent implements OnChanges, OnDestroy {
    @Input({ required: true }) template!: FilledTemplate;
    @Input({ required: true }) database!: DatabaseActivity;
    @Input({ required: true }) kind!: 'entry' | 'form' | 'list';

    @ViewChild('slots', { read: ViewContainerRef }) protected container?: ViewContainerRef;

    protected readonly component = DATA_COMPONENT;
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private refs: ComponentRef<unknown>[] = [];

    ngOnChanges({ template: change }: SimpleChanges): void {
        // The first time there is no value before, so nothing is filled here and the first filling
        // waits for afterRender.
        const before = change?.previousValue as FilledTemplate | undefined;

        // The same text isn't shown anew, but its pieces can be others.
        if (before?.html === this.template.html) {
            this.fillSlots();
        }
    }

    ngOnDestroy(): void {
        this.clear();
    }

    /** The text can be shown anew, such as with other filters. */
    protected fillSlots(): void {
        // The former pieces would otherwise live on after their places in the text are gone.
        this.clear();
        this.template.slots.forEach(({ component, inputs }, index) => {
            // A slot whose place isn't found in the rendered text is skipped, and no component is
            // created for it.
            const place = this.element.querySelector(`.${getSlotClass(index)}`);
            const ref = place && this.container?.createComponent(component);

            if (ref) {
                Object.entries(inputs).forEach(([name, value]) => ref.setInput(name, value));
                const piece = ref.location.nativeElement as HTMLElement;
                // The text around it may run in the direction of another language.
                piece.dir = document.dir;
                // Just the element moves. The component still belongs to the container, so Angular
                // goes on checking it for changes there.
                place.replaceChildren(piece);
                this.refs.push(ref);
            }
        });
    }

    private clear(): void {
        this.refs.forEach(ref => ref.destroy());
        this.refs = [];
    }
}

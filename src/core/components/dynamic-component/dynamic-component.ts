import {
    Component,
    type ComponentRef,
    type DoCheck,
    Input,
    type KeyValueDiffer,
    KeyValueDiffers,
    type OnChanges,
    reflectComponentType,
    type SimpleChanges,
    type Type,
    ViewChild,
    ViewContainerRef,
    inject,
} from '@angular/core';
import { CoreLogger } from '@core/singletons/logger';

type Data = Record<string, unknown>;

/**
 * Shows a component that is chosen while the app runs. Its own content is shown as long as there is none.
 *
 *     <core-dynamic-component [component]="component" [data]="data"><core-loading /></core-dynamic-component>
 */
@Component({
    selector: 'core-dynamic-component',
    template: `
        <ng-container #dynamicComponent />
        @if (!instance) {
            <ng-content />
        }
    `,
    styles: ':host { display: contents; }',
})
export class CoreDynamicComponent<T extends object = object> implements OnChanges, DoCheck {
    @Input() component?: Type<T>;

    /** Becomes the instance's inputs. Changes inside the record follow as well. */
    @Input() data?: Data;

    @ViewChild('dynamicComponent', { read: ViewContainerRef, static: true }) protected container!: ViewContainerRef;

    instance?: T;
    private componentRef?: ComponentRef<T>;
    private readonly differ: KeyValueDiffer<string, unknown> = inject(KeyValueDiffers).find({}).create();
    private inputNames = new Set<string>();

    ngOnChanges(changes: SimpleChanges): void {
        if (changes['component']) {
            this.createComponent();
        }
    }

    ngDoCheck(): void {
        const changes = this.componentRef && this.differ.diff(this.data ?? {});

        changes?.forEachAddedItem(({ key, currentValue }) => this.setValue(key, currentValue));
        changes?.forEachChangedItem(({ key, currentValue }) => this.setValue(key, currentValue));
        changes?.forEachRemovedItem(({ key }) => this.setValue(key, undefined));
    }

    /** Resolves with nothing when there is no instance or it has no such method. */
    async callComponentMethod<R = unknown>(method: string, ...args: unknown[]): Promise<R | undefined> {
        const member = (this.instance as Data | undefined)?.[method];

        return typeof member === 'function' ? ((await member.apply(this.instance, args)) as R) : undefined;
    }

    private createComponent(): void {
        this.container.clear();
        this.componentRef = undefined;
        this.instance = undefined;
        this.inputNames.clear();
        // The next check hands over everything.
        this.differ.diff({});

        if (!this.component) {
            return;
        }

        try {
            const mirror = reflectComponentType(this.component);
            mirror?.inputs.forEach(input => this.inputNames.add(input.templateName));
            this.componentRef = this.container.createComponent(this.component);
            this.instance = this.componentRef.instance;
        } catch (error) {
            CoreLogger.getInstance('CoreDynamicComponent').error('Error creating component', error);
        }
    }

    /** Components of site plug-ins also take data that they did not declare as inputs. */
    private setValue(name: string, value: unknown): void {
        if (this.inputNames.has(name)) {
            this.componentRef?.setInput(name, value);
        } else if (this.instance) {
            (this.instance as Data)[name] = value;
        }
    }
}

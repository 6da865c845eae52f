import {
    Component,
    type ComponentRef,
    type DoCheck,
    EventEmitter,
    Input,
    type KeyValueDiffer,
    KeyValueDiffers,
    type OnChanges,
    type OnDestroy,
    Output,
    type Provider,
    type SimpleChanges,
    type Type,
    ViewChild,
    ViewContainerRef,
    inject,
} from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { NgZone } from '@core/singletons/angular';
import { CoreLogger } from '@core/singletons/logger';
import { CorePromisedValue } from '@core/utils/promised-value';
import type { CoreCompileProvider } from '../../services/compile';
import { TemplateError } from '../../template-error';
import type { TemplateParts } from '../../template-parts';

type Data = Record<string, unknown>;

/** Templates may read what their script is still fetching. Milliseconds. */
const PATIENCE = 2000;

const logger = CoreLogger.getInstance('CoreCompileHtmlComponent');

/** What scripts can add to their screen, beside `ngOnChanges`. */
const HOOKS = [
    'ngOnInit',
    'ngDoCheck',
    'ngAfterContentInit',
    'ngAfterContentChecked',
    'ngAfterViewInit',
    'ngAfterViewChecked',
    'ngOnDestroy',
] as const;

/**
 * Shows a template that the app only gets while it runs, and lets it use the kit's pieces and the members of a record.
 *
 *     <core-compile-html [text]="template" [jsData]="{ entry, save: save }" />
 *
 * The template is code. What people or files contain is passed in `jsData`, never put into the text.
 */
@Component({
    selector: 'core-compile-html',
    imports: [CoreEmptyBoxComponent],
    template: `
        <ng-container #dynamicComponent />
        @if (error) {
            <core-empty-box icon="fas-triangle-exclamation" [message]="error" />
        }
    `,
    styles: ':host { display: contents; }',
})
export class CoreCompileHtmlComponent implements OnChanges, DoCheck, OnDestroy {
    /** The template. Without one nothing happens; an empty one is a template, too. */
    @Input() text?: string | null;

    /** A script of the site. It runs for each new screen, which is its `this`. */
    @Input() javascript?: string | null;

    /** Become members of the screen. Changes inside the record follow, without a new screen. */
    @Input() jsData?: Data | null;

    /** What the template may use beside the kit. */
    @Input() extraImports = NO_PARTS;

    @Input() extraProviders: Provider[] = [];

    /** Becoming true makes a new screen of an unchanged template. */
    @Input() forceCompile?: unknown;

    /** The new screen, each time. */
    @Output() readonly created = new EventEmitter<object>();

    /** Whether a screen is being made. */
    @Output() readonly compiling = new EventEmitter<boolean>();

    @ViewChild('dynamicComponent', { read: ViewContainerRef, static: true }) protected container!: ViewContainerRef;

    /** Whether the first screen is there, or has failed. */
    loaded = false;
    componentInstance?: object;

    /** Why there is no screen. */
    protected error = '';

    private componentRef?: ComponentRef<object>;
    private readonly differ: KeyValueDiffer<string, unknown> = inject(KeyValueDiffers).find({}).create();
    /** Calls that came before there was a screen, the latest of each name. */
    private readonly pendingCalls = new Map<string, { params: unknown[]; result: CorePromisedValue<unknown> }>();
    /** The newest inputs win. */
    private currentCompile?: object;
    private isDestroyed = false;
    /** Since when the screen can't be drawn whole. */
    private incompleteSince?: number;
    private firstDrawing = new CorePromisedValue<boolean>();

    ngOnChanges({ text, javascript, forceCompile }: SimpleChanges): void {
        if (this.text != null && (text || javascript || (forceCompile && CoreUtils.isTrueOrOne(this.forceCompile)))) {
            void this.compile();
        }
    }

    ngDoCheck(): void {
        const instance = this.componentInstance as Data | undefined;
        const changes = instance && !this.currentCompile && this.differ.diff(this.jsData ?? {});

        if (changes) {
            Object.assign(instance, this.jsData);
            callHook(instance, 'ngOnChanges', [CoreDomUtils.createChangesFromKeyValueDiff(changes)]);
        }
        this.draw();
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.componentRef?.destroy();
        this.firstDrawing.resolve(false);
        this.endPendingCalls(() => undefined);
    }

    /** Resolves when all of the screen was drawn, or with false when that fails. */
    async untilDrawn(): Promise<boolean> {
        return !!this.componentInstance && this.firstDrawing;
    }

    /**
     * Calls a function of the screen. While there is none yet, the latest call of each name waits for it. Answers nothing when
     * the screen has no such function, and when no screen could be made.
     */
    callComponentFunction(name: string, params: unknown[] = [], callWhenCreated = true): unknown {
        if (this.componentInstance) {
            return callMember(this.componentInstance, name, params);
        }
        if (!callWhenCreated || this.error || this.isDestroyed) {
            return;
        }

        const result = this.pendingCalls.get(name)?.result ?? new CorePromisedValue<unknown>();
        this.pendingCalls.set(name, { params, result });

        return result;
    }

    private async compile(): Promise<void> {
        const compile = (this.currentCompile = {});
        this.compiling.emit(true);

        try {
            const { CoreCompile } = await import('../../services/compile');
            const component = await this.getComponent(CoreCompile);

            if (this.currentCompile === compile && !this.isDestroyed) {
                this.show(component, CoreCompile);
            }
        } catch (error) {
            if (this.currentCompile === compile && !this.isDestroyed) {
                this.showError(error);
            }
        } finally {
            if (this.currentCompile === compile) {
                this.currentCompile = undefined;
                this.loaded = true;
                this.compiling.emit(false);
                // Draws the new screen before Ionic's elements start, in the next microtask: `ion-datetime-button` looks for its
                // `ion-datetime` only once, and that one is usually inside a modal's `ng-template`.
                if (!this.isDestroyed) {
                    NgZone.run(() => this.ngDoCheck());
                }
            }
        }
    }

    private async getComponent(compile: CoreCompileProvider): Promise<Type<object>> {
        const { text, extraImports, extraProviders } = this;
        const make = (): Promise<Type<object>> =>
            compile.createAndCompileComponent(text ?? '', makeScreenClass(), extraImports, extraProviders);

        // Providers have a state of their own.
        return extraProviders.length ? make() : remember(extraImports, text ?? '', make);
    }

    private show(component: Type<object>, compile: CoreCompileProvider): void {
        this.error = '';
        this.incompleteSince = undefined;
        this.firstDrawing.resolve(false);
        this.firstDrawing = new CorePromisedValue();
        this.componentInstance = undefined;
        this.componentRef?.destroy();
        prepareScreen = instance => this.prepare(instance, compile);

        try {
            this.componentRef = this.container.createComponent(component);
        } catch (error) {
            // Such as a part outside of the element that it belongs to.
            this.componentRef = this.componentInstance = undefined;
            logger.error('Error making the screen of a template', error);
            throw new TemplateError();
        }

        this.componentRef.changeDetectorRef.detach();
        this.created.emit(this.componentRef.instance);
    }

    /** When the framework draws a template that fails, the rest of the page stays as it was, each time. */
    private draw(): void {
        if (!this.componentRef) {
            return;
        }

        try {
            this.componentRef.changeDetectorRef.detectChanges();
            this.firstDrawing.resolve(true);
            if (this.incompleteSince) {
                this.incompleteSince = undefined;
                this.error = '';
            }
        } catch (error) {
            if (!this.incompleteSince) {
                this.incompleteSince = Date.now();
                logger.error('Error drawing a template', error);
                // The page is drawn again then.
                setTimeout(() => undefined, PATIENCE);
            } else if (Date.now() - this.incompleteSince >= PATIENCE) {
                this.error = new TemplateError().message;
                this.firstDrawing.resolve(false);
            }
        }
    }

    private showError(error: unknown): void {
        if (this.componentInstance) {
            // What was there before stays.
            void CoreDomUtils.showErrorModal(error);

            return;
        }

        this.error = CoreDomUtils.getErrorMessage(error) ?? '';
        this.endPendingCalls(() => undefined);
    }

    /** Runs in the constructor: the template and the hooks find everything. */
    private prepare(instance: object, compile: CoreCompileProvider): void {
        this.componentInstance = instance;
        compile.injectLibraries(instance);
        Object.assign(instance, this.jsData);
        if (this.javascript) {
            compile.executeJavascript(instance, this.javascript);
        }
        this.endPendingCalls((name, params) => callMember(instance, name, params));
    }

    private endPendingCalls(call: (name: string, params: unknown[]) => unknown): void {
        const calls = [...this.pendingCalls];

        this.pendingCalls.clear();
        for (const [name, { params, result }] of calls) {
            try {
                result.resolve(call(name, params));
            } catch (error) {
                result.reject(error);
            }
        }
    }
}

/** What the next screen gets. Screens are made one at a time. */
let prepareScreen: ((instance: object) => void) | undefined;

function makeScreenClass(): Type<object> {
    class CompiledScreen {
        constructor() {
            prepareScreen?.(this);
        }
    }

    for (const hook of HOOKS) {
        // The framework looks for hooks in the class, and scripts write them into the instance.
        Object.defineProperty(CompiledScreen.prototype, hook, {
            writable: true,
            value(this: object) {
                if (Object.hasOwn(this, hook)) {
                    callHook(this, hook, []);
                }
            },
        });
    }

    return CompiledScreen;
}

/** Compiled templates, by what they may use and by their text: compiling takes longer than showing. The oldest go. */
const compiled = new WeakMap<TemplateParts, Map<string, Promise<Type<object>>>>();
const REMEMBERED = 50;
const NO_PARTS: TemplateParts = [];

async function remember(parts: TemplateParts, text: string, make: () => Promise<Type<object>>): Promise<Type<object>> {
    const screens = compiled.get(parts) ?? new Map<string, Promise<Type<object>>>();
    const screen = screens.get(text) ?? make();

    compiled.set(parts, screens);
    screens.delete(text);
    screens.set(text, screen);
    if (screens.size > REMEMBERED) {
        screens.delete([...screens.keys()][0]);
    }

    try {
        return await screen;
    } catch (error) {
        screens.delete(text);

        throw error;
    }
}

/** Its module, for the `imports` of screens. */
export const CoreCompileHtmlComponentModule = [CoreCompileHtmlComponent] as const;

function callMember(instance: object, name: string, params: unknown[]): unknown {
    const member = (instance as Data)[name];

    return typeof member === 'function' ? member.apply(instance, params) : undefined;
}

/** One that fails would take the page with it. */
function callHook(instance: object, name: string, params: unknown[]): void {
    try {
        callMember(instance, name, params);
    } catch (error) {
        logger.error(`Error in ${name} of a script`, error);
    }
}

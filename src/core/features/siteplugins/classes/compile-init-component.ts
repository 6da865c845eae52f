import { Directive, type DoCheck, ElementRef, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { CoreCompileHtmlComponent } from '@core/features/compile/components/compile-html/compile-html';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreLogger } from '@core/singletons/logger';
import { CorePromisedValue } from '@core/utils/promised-value';
import { nextTick } from '@core/utils/timing';
import { CoreSitePlugins, getTemplatesById } from '../services/siteplugins';
import type { PluginHandlerDeclaration } from '../services/types';

/** The template of the components below. */
export const COMPILE_INIT_TEMPLATE = `
    <core-compile-html
        [text]="content"
        [jsData]="jsData"
        (created)="componentCreated($event)"
        (compiling)="$event || screenMade()"
    />
`;

const logger = CoreLogger.getInstance('CoreSitePluginsCompileInitComponent');

/** What the script of a plug-in has answered when it was registered. */
interface InitScript {
    /** Runs with each new screen as its `this`. */
    componentInit?(this: object): void;
}

/**
 * Base of what plug-ins show inside of other features: a question, a part of an assignment. Its feature gives it records, as
 * to its own components, and the template finds them under the same names.
 */
@Directive()
export abstract class CoreSitePluginsCompileInitComponent implements OnInit, DoCheck, OnDestroy {
    @ViewChild(CoreCompileHtmlComponent) protected compileComponent?: CoreCompileHtmlComponent;

    content = '';
    readonly jsData: Record<string, unknown> = {};
    handlerSchema?: PluginHandlerDeclaration;

    /** Resolves when the template is on the screen with all its fields, or can't be shown. */
    readonly rendered = new CorePromisedValue<void>();

    private hasScriptFailed = false;
    protected readonly hostElement: HTMLElement = inject(ElementRef).nativeElement;

    /** What the feature gives. */
    protected abstract readonly dataNames: readonly string[];

    ngOnInit(): void {
        this.getHandlerData(this.getHandlerName());
    }

    ngDoCheck(): void {
        for (const name of this.dataNames) {
            this.jsData[name] = this.getGiven(name);
        }
    }

    ngOnDestroy(): void {
        this.rendered.resolve();
    }

    getHandlerData(name: string): void {
        this.handlerSchema = CoreSitePlugins.getSitePluginHandler(name)?.handlerSchema;

        const { methodTemplates = [], methodOtherdata, methodJSResult } = this.handlerSchema ?? {};
        if (methodTemplates.length) {
            this.content = methodTemplates[0].html;
            this.jsData['CONTENT_TEMPLATES'] = getTemplatesById(methodTemplates);
        }
        if (methodOtherdata) {
            this.jsData['CONTENT_OTHERDATA'] = methodOtherdata;
        }
        if (methodJSResult) {
            this.jsData['CONTENT_JS_RESULT'] = methodJSResult;
        }
    }

    componentCreated(instance: object): void {
        try {
            (this.handlerSchema?.methodJSResult as InitScript | undefined)?.componentInit?.call(instance);
        } catch (error) {
            this.hasScriptFailed = true;
            logger.error('Error in componentInit of a site plugin', error);
        }
    }

    protected async screenMade(): Promise<void> {
        const isDrawn = this.content && (await this.compileComponent?.untilDrawn());
        if (!isDrawn || this.hasScriptFailed) {
            this.onFailure();
        }

        // Fields get their values a moment after they were drawn.
        await nextTick();
        await CoreDirectivesRegistry.waitDirectivesReady(this.hostElement, 'core-format-text');
        this.rendered.resolve();
    }

    /** The template has errors. */
    protected onFailure(): void {
        // It says so in its place.
    }

    /** The name of the handler that has given this component to the feature. */
    protected abstract getHandlerName(): string;

    /** A record of the feature. */
    protected getGiven<T = unknown>(name: string): T {
        return (this as unknown as Record<string, T>)[name];
    }
}

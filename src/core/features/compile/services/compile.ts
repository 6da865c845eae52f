import {
    type ComponentRef,
    createComponent,
    EnvironmentInjector,
    inject,
    Injectable,
    type Injector,
    type Provider,
    type Type,
} from '@angular/core';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { TemplateError } from '../template-error';
import type { TemplateParts } from '../template-parts';
import { LIBRARIES } from './libraries';
import { compileTemplate } from './template-compiler';
import { getTemplateParts } from './template-parts';

/** Runs code in the scope of nothing but the app's globals. The value is that of its last expression. */
const evaluate = (0, eval)('(function (code) { return eval(code); })') as (this: object, code: string) => unknown;

/** Makes screens of templates, and runs scripts, that the app only gets while it runs. Import it with `import()`. */
@Injectable({ providedIn: 'root' })
export class CoreCompileProvider {
    private readonly logger = CoreLogger.getInstance('CoreCompileProvider');
    private readonly injector = inject(EnvironmentInjector);
    private readonly moreLibraries: Record<string, unknown> = {};

    /**
     * Makes a component of a class and a template, which may use the whole kit and what `core/features/*` and activities
     * offer to templates. Unknown elements stay plain markup. Rejects when the template has errors.
     *
     * @param template Code. Never put into it what people or files contain: give that to the component as data.
     */
    async createAndCompileComponent<T extends object>(
        template: string,
        componentClass: Type<T>,
        extraImports: TemplateParts = [],
        providers: Provider[] = [],
    ): Promise<Type<T>> {
        const parts = [...(await getTemplateParts(template)), ...extraImports];

        try {
            const unknownNames = compileTemplate(componentClass, template, parts, providers);
            if (unknownNames.length) {
                this.logger.warn('A template has elements or inputs that do not exist:', unknownNames.join(', '));
            }

            return componentClass;
        } catch (error) {
            this.logger.error('Error compiling template', template);
            this.logger.error(error);
            throw new TemplateError();
        }
    }

    /** Makes a component that belongs to no view yet. */
    async instantiateDynamicComponent<T extends object>(
        template: string,
        componentClass: Type<T>,
        elementInjector?: Injector,
    ): Promise<ComponentRef<T>> {
        return createComponent(await this.createAndCompileComponent(template, componentClass), {
            environmentInjector: this.injector,
            elementInjector,
        });
    }

    /** Puts the services, classes and helpers that scripts of sites may use into an object. */
    injectLibraries(instance: object): void {
        Object.assign(instance, LIBRARIES, this.moreLibraries);
    }

    /** Offers more to the scripts and templates that come from now on. */
    addLibraries(libraries: Record<string, unknown>): void {
        Object.assign(this.moreLibraries, libraries);
    }

    /** Runs a script of the site with an object as its `this`. Answers the value of the script; nothing when it throws. */
    executeJavascript(instance: object, javascript: string): unknown {
        try {
            return evaluate.call(instance, javascript);
        } catch (error) {
            this.logger.error('Error evaluating javascript', error);

            return undefined;
        }
    }
}

export const CoreCompile = makeSingleton(CoreCompileProvider);

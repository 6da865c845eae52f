// Leaves its compiler in the global scope, where the framework would look for it.
import '@angular/compiler';
import { NO_ERRORS_SCHEMA, type Provider, type Type, ViewEncapsulation } from '@angular/core';
import type { TemplateParts } from '../template-parts';
import { INSTRUCTIONS } from './instructions';
import { type DirectiveDefinition, findUnknownNames } from './unknown-names';

/** What the framework has noted of a component, a directive or a pipe. */
interface Definition {
    schemas: object[];
    directiveDefs: () => unknown[];
    pipeDefs: () => unknown[];
}

interface CompiledType {
    ɵcmp?: DirectiveDefinition;
    ɵdir?: DirectiveDefinition;
    ɵpipe?: unknown;
    ɵfac?: () => unknown;
}

interface Compiler {
    createParseSourceSpan(kind: string, name: string, sourceUrl: string): unknown;
    compileComponent(instructions: object, sourceUrl: string, metadata: object): Definition;
}

const compiler = (globalThis as unknown as { ng: { ɵcompilerFacade: Compiler } }).ng.ɵcompilerFacade;

const SOURCE_URL = 'ng:///template.html';

/**
 * Makes a component of a class and a template. It does what `@Component` does in an app that is compiled while it runs: in one
 * that was compiled before, the decorator would bring its whole machinery to the first page.
 *
 * @param parts What the template may use. Modules stand for nothing: their parts have to be named.
 * @returns The elements and inputs of the template that don't exist.
 */
export function compileTemplate<T extends object>(
    componentClass: Type<T>,
    template: string,
    parts: TemplateParts,
    providers: Provider[],
): string[] {
    const definition = compiler.compileComponent(INSTRUCTIONS, SOURCE_URL, {
        name: 'CompiledComponent',
        type: componentClass,
        typeSourceSpan: compiler.createParseSourceSpan('Component', 'CompiledComponent', SOURCE_URL),
        selector: 'core-compiled',
        template,
        preserveWhitespaces: false,
        encapsulation: ViewEncapsulation.None,
        // The page lays out what is in it.
        host: { style: 'display: contents' },
        providers: providers.length ? providers : null,
        viewProviders: null,
        isStandalone: true,
        hasDirectiveDependencies: true,
        lifecycle: { usesOnChanges: false },
        controlCreate: null,
        usesInheritance: false,
        declarations: [],
        styles: [],
        inputs: [],
        outputs: [],
        queries: [],
        viewQueries: [],
        propMetadata: {},
        exportAs: null,
    });
    const types = [...new Set(flatten(parts))] as CompiledType[];
    const directives = types.map(({ ɵcmp, ɵdir }) => ɵcmp ?? ɵdir).filter(directive => !!directive);

    // Elements that nobody knows are plain markup.
    definition.schemas = [NO_ERRORS_SCHEMA];
    definition.directiveDefs = () => directives;
    definition.pipeDefs = () => types.map(({ ɵpipe }) => ɵpipe).filter(Boolean);
    Object.assign(componentClass, { ɵcmp: definition, ɵfac: () => new componentClass() });

    return findUnknownNames(template, directives);
}

function flatten(parts: TemplateParts): Type<unknown>[] {
    return parts.flatMap(part => (Array.isArray(part) ? flatten(part) : [part as Type<unknown>]));
}

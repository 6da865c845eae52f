import {
    _ATTR_TO_PROP,
    BindingType,
    parseTemplate,
    type TmplAstElement,
    TmplAstBoundAttribute,
    TmplAstRecursiveVisitor,
    type TmplAstTemplate,
    tmplAstVisitAll,
} from '@angular/compiler';

/** What the framework has noted of a component or a directive. */
export interface DirectiveDefinition {
    /** For each selector: the element, attributes and their values by turns, then numbers that begin other conditions. */
    selectors: (string | number)[][];
    inputs: Record<string, unknown>;
}

/** Elements and inputs of a template that exist nowhere. The framework names them only in its development mode. */
export function findUnknownNames(template: string, directives: DirectiveDefinition[]): string[] {
    const finder = new UnknownNameFinder(directives);
    tmplAstVisitAll(finder, parseTemplate(template, '').nodes);

    return [...finder.names];
}

class UnknownNameFinder extends TmplAstRecursiveVisitor {
    readonly names = new Set<string>();

    /** Its elements run no code of their own. */
    private readonly document = document.implementation.createHTMLDocument();

    constructor(private readonly directives: DirectiveDefinition[]) {
        super();
    }

    override visitElement(element: TmplAstElement): void {
        const { name, attributes, inputs, outputs } = element;
        // Drawings and formulas have names like ":svg:path". Names with other signs, as in "<a,b>", would throw.
        if (/^[\w-]+$/.test(name)) {
            // Templates bind the dialogs of Ionic directly to their custom elements.
            const plain = customElements.get(name)?.prototype ?? this.document.createElement(name);
            const isKnown = name.includes('-')
                ? this.directives.some(({ selectors }) => selectors.some(([tag]) => tag === name))
                : !(plain instanceof HTMLUnknownElement);

            if (isKnown) {
                this.checkInputs(name, [...attributes, ...inputs, ...outputs], plain);
            } else {
                this.names.add(`<${name}>`);
            }
        }
        super.visitElement(element);
    }

    /** An `ng-template`, or an element with an attribute like `*ngIf`. */
    override visitTemplate(template: TmplAstTemplate): void {
        const { templateAttrs, attributes, inputs, outputs } = template;
        this.checkInputs('ng-template', templateAttrs.length ? templateAttrs : [...attributes, ...inputs, ...outputs]);
        super.visitTemplate(template);
    }

    private checkInputs(element: string, attributes: { name: string }[], plain: object = {}): void {
        const names = attributes.map(({ name }) => name);
        const applied = this.directives.filter(({ selectors }) =>
            selectors.some(selector => matches(selector, element, names)),
        );

        for (const attribute of attributes) {
            const isInput =
                attribute instanceof TmplAstBoundAttribute &&
                [BindingType.Property, BindingType.TwoWay].includes(attribute.type);
            const property = _ATTR_TO_PROP.get(attribute.name) ?? attribute.name;
            if (isInput && !(property in plain) && !applied.some(({ inputs }) => attribute.name in inputs)) {
                this.names.add(`[${attribute.name}] of <${element}>`);
            }
        }
    }
}

function matches([tag, ...conditions]: (string | number)[], element: string, attributes: string[]): boolean {
    const end = conditions.findIndex(condition => typeof condition === 'number');
    const required = (end < 0 ? conditions : conditions.slice(0, end)).filter((_, index) => index % 2 === 0);

    return (!tag || tag === element) && required.every(name => attributes.includes(String(name)));
}

import { invalidParameter } from './errors';

/**
 * The form of a parameter or of a part of an answer.
 * `read` takes what came over the wire, where single values are texts; `check` looks at what a function answers.
 */
export interface Type<T> {
    /** Fails the way the site refuses a value of the wrong form. */
    read(value: unknown, path: string): T;
    /** What is wrong with an answer, if anything. */
    check(value: unknown, path: string): string | undefined;
    /** An answer without anything that may be missing. */
    strip(value: unknown): unknown;
    /** The value of a missing parameter. Without this member the parameter is required. */
    fallback?: () => T;
    /** May be missing. */
    isOptional?: boolean;
    optional(): OptionalType<T>;
    /** May be missing from the parameters, and has this value then. */
    default(value: T): Type<T>;
    /** May be null. */
    nullable(): Type<T | null>;
}

export interface OptionalType<T> extends Type<T | undefined> {
    isOptional: true;
}

export type Fields = Record<string, Type<unknown>>;

type OptionalNames<F extends Fields> = {
    [N in keyof F]: F[N] extends { isOptional: true } ? N : never;
}[keyof F];

type Flat<T> = { [N in keyof T]: T[N] };

/** The value that a declaration stands for. */
export type Value<D> =
    D extends Type<infer T>
        ? T
        : D extends Fields
          ? Flat<
                { [N in Exclude<keyof D, OptionalNames<D>>]: Value<D[N]> } & {
                    [N in OptionalNames<D>]?: Value<D[N]>;
                }
            >
          : never;

function type<T>(read: Type<T>['read'], check: Type<T>['check'], strip: Type<T>['strip'] = value => value): Type<T> {
    const self: Type<T> = {
        read,
        check,
        strip,
        optional: () => ({
            ...type<T | undefined>(read, (value, path) => (value === undefined ? undefined : check(value, path))),
            isOptional: true,
            fallback: () => undefined,
        }),
        default: value => ({ ...self, fallback: () => structuredClone(value) }),
        nullable: () =>
            type<T | null>(
                (value, path) => (value === null ? null : read(value, path)),
                (value, path) => (value === null ? undefined : check(value, path)),
                value => (value === null ? null : strip(value)),
            ),
    };

    return self;
}

function single<T>(name: string, parse: (text: string) => T | undefined, is: (value: unknown) => boolean): Type<T> {
    return type<T>(
        (value, path) => {
            const parsed =
                typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean'
                    ? parse(typeof value === 'boolean' ? (value ? '1' : '0') : String(value))
                    : undefined;

            if (parsed === undefined) {
                throw invalidParameter(`${path} => Invalid parameter value detected: ${name} expected`);
            }

            return parsed;
        },
        (value, path) => (is(value) ? undefined : `${path}: ${name} expected, got ${JSON.stringify(value)}`),
    );
}

/** A whole number. */
export const int = (): Type<number> =>
    single(
        'whole number',
        text => (/^-?\d+$/.test(text) ? Number(text) : undefined),
        value => Number.isInteger(value),
    );

export const float = (): Type<number> =>
    single(
        'number',
        text => (/^-?\d+(\.\d+)?(e[+-]?\d+)?$/i.test(text) ? Number(text) : undefined),
        value => typeof value === 'number' && Number.isFinite(value),
    );

/** Travels as "1" or "0", and is true or false in answers. */
export const bool = (): Type<boolean> =>
    single(
        '0 or 1',
        text => ({ '1': true, '0': false, '': false })[text],
        value => typeof value === 'boolean',
    );

/** A text; with a pattern, one that matches it as a whole. */
export const text = (pattern?: RegExp): Type<string> =>
    single(
        pattern ? `text like ${pattern.source}` : 'text',
        value => (!pattern || new RegExp(`^(?:${pattern.source})$`, pattern.flags).test(value) ? value : undefined),
        value => typeof value === 'string',
    );

/** One of some texts. */
export const oneOf = <T extends string>(...values: T[]): Type<T> =>
    single(
        values.join(' or '),
        value => values.find(item => item === value),
        value => values.includes(value as T),
    );

/** A list of values of one form. Given fields, a list of records. */
export function list<F extends Fields>(fields: F): Type<Value<F>[]>;
export function list<T>(item: Type<T>): Type<T[]>;
export function list(declaration: Fields | Type<unknown>): Type<unknown[]> {
    const item = isType(declaration) ? declaration : record(declaration);

    return type<unknown[]>(
        (value, path) => {
            if (!value || typeof value !== 'object') {
                throw invalidParameter(`${path} => Only arrays accepted. The bad value is: '${String(value)}'`);
            }

            return Object.values(value).map((entry, index) => item.read(entry, `${path}[${index}]`));
        },
        (value, path) =>
            Array.isArray(value)
                ? firstProblem(value.map((entry, index) => () => item.check(entry, `${path}[${index}]`)))
                : `${path}: list expected, got ${JSON.stringify(value)}`,
        value => (value as unknown[]).map(entry => item.strip(entry)),
    );
}

/** A record whose members are declared one by one; others are refused. */
export function record<F extends Fields>(fields: F): Type<Value<F>> {
    return type<Value<F>>(
        (value, path) => readFields(fields, value, path),
        (value, path) => checkFields(fields, value, path),
        value => stripFields(fields, value as Record<string, unknown>),
    );
}

/** Reads the parameters of a call, or a record inside them. */
export function readFields<F extends Fields>(fields: F, value: unknown, path = ''): Value<F> {
    if (!value || typeof value !== 'object') {
        throw invalidParameter(`${path} => Only arrays accepted. The bad value is: '${String(value)}'`);
    }

    const values = value as Record<string, unknown>;
    const result: Record<string, unknown> = {};

    for (const [name, field] of Object.entries(fields)) {
        if (name in values) {
            result[name] = field.read(values[name], path ? `${path}.${name}` : name);
        } else if (field.fallback) {
            result[name] = field.fallback();
        } else {
            throw invalidParameter(`Missing required key in single structure: ${path ? `${path}.` : ''}${name}`);
        }
    }

    const unknown = Object.keys(values).filter(name => !(name in fields));

    if (unknown.length) {
        throw invalidParameter(
            `Unexpected keys (${unknown.join(', ')}) detected in parameter array${path && ` ${path}`}.`,
        );
    }

    return result as Value<F>;
}

function checkFields(fields: Fields, value: unknown, path: string): string | undefined {
    if (!value || typeof value !== 'object' || Array.isArray(value)) {
        return `${path}: record expected, got ${JSON.stringify(value)}`;
    }

    const values = value as Record<string, unknown>;
    const unknown = Object.keys(values).find(name => values[name] !== undefined && !(name in fields));

    if (unknown !== undefined) {
        return `${path}.${unknown}: not declared`;
    }

    return firstProblem(
        Object.entries(fields).map(
            ([name, field]) =>
                () =>
                    field.check(values[name], `${path}.${name}`),
        ),
    );
}

function stripFields(fields: Fields, values: Record<string, unknown>): Record<string, unknown> {
    return Object.fromEntries(
        Object.entries(fields)
            .filter(([, { isOptional }]) => !isOptional)
            .map(([name, field]) => [name, field.strip(values[name])]),
    );
}

function firstProblem(checks: (() => string | undefined)[]): string | undefined {
    for (const check of checks) {
        const problem = check();

        if (problem) {
            return problem;
        }
    }

    return undefined;
}

export function isType(declaration: Fields | Type<unknown>): declaration is Type<unknown> {
    return typeof declaration.read === 'function' && typeof declaration.check === 'function';
}

/** The whole answer of functions that tell only what went wrong. */
export const warningList = (): Type<Warning[]> =>
    list({ item: text().optional(), itemid: int().optional(), warningcode: text(), message: text() });

/** The list of warnings that most answers end with. */
export const warnings = (): OptionalType<Warning[]> => warningList().optional();

export interface Warning {
    item?: string;
    itemid?: number;
    warningcode: string;
    message: string;
}

/** A file in an answer. */
export const file = {
    filename: text().optional(),
    filepath: text().optional(),
    filesize: int().optional(),
    fileurl: text().optional(),
    timemodified: int().optional(),
    mimetype: text().optional(),
    isexternalfile: bool().optional(),
    repositorytype: text().optional(),
    icon: text().optional(),
};

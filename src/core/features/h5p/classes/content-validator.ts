/*
 * Walks the parameters of a content along the semantics of its libraries and keeps what these
 * describe. A table maps types of fields to functions, and groups, lists and libraries call back
 * into it for what they hold, so the walk follows the nesting of the content. Libraries met on the
 * way are recorded together with their own dependencies and numbered by one counter for the whole
 * instance. Members are awaited one at a time, because the order in which libraries are met
 * decides their weights.
 */
import { CoreTextUtils } from '@core/services/utils/text';
import { isTrueOrOne } from '@core/utils/values';
import { DEPENDENCY_LISTS, type CoreH5PFramework } from './framework';
import { libraryFromString } from './library-names';
import { COPYRIGHT_FIELDS, METADATA_FIELDS } from './metadata-fields';
import { validateText } from './text-filter';
import type { H5PDependencyMap, H5PDependencyType, H5PLoadedLibrary, H5PSemanticsField } from './types';

type Values = Record<string, unknown>;

/** Nothing, or null, is taken out of what holds it. */
type Validate = (value: unknown, field: H5PSemanticsField) => unknown;

/** A file of this content, as the editor wrote its path: "../123/images/tree.png". */
const OWN_FILE = /^(?:\.\.\/){1,2}(?:.*content\/)?(?:\d+|editor)\/(.*)$/s;
/**
 * Hexadecimal digits have to be in lower case; the braces may be missing. A subContentId in
 * another form is dropped from its library.
 */
const UUID = /^\{?[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\}?$/;

const PICTURE_KEYS = ['width', 'height', 'codecs', 'quality', 'bitrate'];

/**
 * Brings the parameters of a content into the form that the libraries describe, and finds all libraries that it uses. Made
 * for one content.
 */
export class CoreH5PContentValidator {
    /**
     * The keys join type and machine name, as in "preloaded-H5P.A-B". The version isn't part of
     * them, so two versions of a library can't stand side by side under one type.
     */
    readonly dependencies: H5PDependencyMap = {};

    /**
     * Holds promises and not results, so that a name that is asked for again while its library
     * still loads shares the same request.
     */
    private readonly libraries = new Map<string, Promise<H5PLoadedLibrary>>();
    private nextWeight = 1;

    /**
     * A type without an entry gives undefined where it is called with ?., and its value then drops
     * out. The arrows keep "this" for the methods.
     */
    private readonly types: Record<string, Validate> = {
        text: validateText,
        number: validateNumber,
        boolean: isTrueOrOne,
        select: validateSelect,
        list: (value, field) => this.validateList(value, field),
        group: (value, field) => this.validateGroup(value, field),
        file: (value, field) => this.validateFilelike(value, field),
        image: (value, field) => this.validateFilelike(value, field, PICTURE_KEYS),
        audio: (value, field) => this.validateSources(value, field),
        video: (value, field) => this.validateSources(value, field),
        library: (value, field) => this.validateLibrary(value, field),
    };

    constructor(
        private readonly framework: CoreH5PFramework,
        private readonly siteId: string,
    ) {}

    /** A library with its parameters, as it stands inside of others. */
    async validateLibrary(value: unknown, { extraAttributes = [] }: H5PSemanticsField): Promise<Values | undefined> {
        if (!isRecord(value) || typeof value.library !== 'string') {
            return undefined;
        }

        // If this rejects, the whole validation does: no caller in this class catches it.
        const library = await this.loadLibrary(value.library);
        const cleaned = pick(value, ['library', 'params', 'subContentId', 'metadata', ...extraAttributes]);
        // Parameters stay a record even when the library has a single field, hence the false.
        // Without semantics they are kept as they came.
        if (library.semantics?.length) {
            const field = { type: 'group', fields: library.semantics };
            cleaned.params = await this.validateGroup(cleaned.params ?? {}, field, false);
        }
        if (cleaned.metadata) {
            cleaned.metadata = await this.validateMetadata(cleaned.metadata);
        }
        if (cleaned.subContentId !== undefined && !UUID.test(String(cleaned.subContentId))) {
            delete cleaned.subContentId;
        }
        // Libraries inside the parameters were recorded by the walk above, so this one comes after
        // them with a higher weight.
        if (!(`preloaded-${library.machineName}` in this.dependencies)) {
            await this.addon(library);
        }

        return cleaned;
    }

    async validateMetadata(metadata: unknown): Promise<Values> {
        // A missing or empty license becomes "U" before the fields are checked. What isn't a
        // record counts as an empty one, so the group below gets a record and returns one.
        const known = isRecord(metadata) ? structuredClone(metadata) : {};

        return (await this.validateGroup(
            { ...known, license: known.license || 'U' },
            METADATA_FIELDS,
            false,
        )) as Values;
    }

    /** Adds a library after all that it needs. */
    async addon(library: H5PLoadedLibrary): Promise<void> {
        // The entry is recorded before the search, with 0 as a placeholder, so that libraries that
        // need each other find the key taken and the recursion ends. On a new instance, if A needs
        // B and B needs C, then C gets 1, B 2 and A 3.
        const entry = { library, type: 'preloaded' as const, weight: 0 };
        this.dependencies[`preloaded-${library.machineName}`] = entry;
        await this.findLibraryDependencies(library);
        entry.weight = this.nextWeight++;
    }

    /** Each library gets a higher weight than those that it was the first to need. */
    private async findLibraryDependencies(library: H5PLoadedLibrary, isEditor = false): Promise<void> {
        for (const [kind, list] of Object.entries(DEPENDENCY_LISTS) as [H5PDependencyType, keyof H5PLoadedLibrary][]) {
            // What a library of the editor preloads is needed by the editor alone. Its own key
            // leaves room for the same library as a preloaded one.
            const type = isEditor && kind === 'preloaded' ? 'editor' : kind;

            for (const reference of library[list] as H5PLoadedLibrary['preloadedDependencies']) {
                const key = `${type}-${reference.machineName}`;
                if (key in this.dependencies) {
                    continue;
                }

                const entry = { library: await this.framework.loadLibrary(reference, this.siteId), type, weight: 0 };
                this.dependencies[key] = entry;
                await this.findLibraryDependencies(entry.library, type === 'editor');
                entry.weight = this.nextWeight++;
            }
        }
    }

    private loadLibrary(name: string): Promise<H5PLoadedLibrary> {
        // A name that can't be read is still asked for, whole and as version 0.0, which leaves the
        // answer to the framework.
        const reference = libraryFromString(name) ?? { machineName: name, majorVersion: 0, minorVersion: 0 };
        const library = this.libraries.get(name) ?? this.framework.loadLibrary(reference, this.siteId);
        this.libraries.set(name, library);

        return library;
    }

    private async validateGroup(value: unknown, group: H5PSemanticsField, isFlat = true): Promise<unknown> {
        const { fields, isSubContent, optional } = group;
        if (!fields) {
            return value;
        }
        // The value of a group with one text field is the text itself, not a record with one key.
        // Sub-content keeps its record, since subContentId stands beside the field.
        if (fields.length === 1 && isFlat && !isSubContent) {
            // Then its only member stands in place of the group.
            return this.types[fields[0].type ?? '']?.(value, fields[0]);
        }
        if (!isRecord(value)) {
            return undefined;
        }

        const cleaned: Values = {};
        for (const [name, member] of Object.entries(value)) {
            const field = fields.find(candidate => candidate.name === name);
            // Members that the group doesn't describe give undefined and are left out. An optional
            // group makes its members optional too, so that a select in it accepts values outside
            // its options.
            const result =
                isSubContent && name === 'subContentId'
                    ? member
                    : field &&
                      (await this.types[field.type ?? '']?.(member, optional ? { ...field, optional } : field));

            if (result !== undefined && result !== null) {
                cleaned[name] = result;
            }
        }

        return cleaned;
    }

    private async validateList(value: unknown, { field = {}, max }: H5PSemanticsField): Promise<unknown[] | undefined> {
        // A list may also come as a record: {"0": a, "1": b, "x": c} gives a and b. The language
        // lists such whole-number keys in ascending order, however they were written.
        const items = Array.isArray(value)
            ? value
            : isRecord(value)
              ? Object.entries(value)
                    .filter(([key]) => /^\d+$/.test(key))
                    .map(([, item]) => item)
              : [];
        const cleaned: unknown[] = [];

        // One after the other: the first to use a library decides about its place.
        for (const item of items.slice(0, max)) {
            const result = await this.types[field.type ?? '']?.(item, field);
            if (result !== undefined && result !== null) {
                cleaned.push(result);
            }
        }

        // An empty list counts as none, so the group around it leaves out the key. Items beyond
        // max were never looked at, even when earlier ones dropped out.
        return cleaned.length ? cleaned : undefined;
    }

    /** Sounds and films come in several forms, of which players take what they know. */
    private validateSources(value: unknown, { extraAttributes }: H5PSemanticsField): Promise<unknown> {
        // Each form is checked like an image, whether it comes alone as a record with a path or in
        // a list.
        const source = { type: 'image', extraAttributes };

        return isRecord(value) && 'path' in value
            ? this.validateFilelike(value, source, PICTURE_KEYS)
            : this.validateList(value, { field: source });
    }

    private async validateFilelike(
        value: unknown,
        { extraAttributes = [] }: H5PSemanticsField,
        typeKeys: string[] = [],
    ): Promise<Values | undefined> {
        if (!isRecord(value) || typeof value.path !== 'string') {
            return undefined;
        }

        const cleaned = pick(value, ['path', 'mime', 'copyright', ...typeKeys, ...extraAttributes]);
        // "../123/images/tree.png" becomes "images/tree.png". A path that doesn't match, such as
        // one on the web, keeps its beginning; an ending of "#tmp" goes in either case.
        cleaned.path = encodePath(value.path.replace(OWN_FILE, '$1').replace(/#tmp$/, ''));
        for (const key of ['mime', 'codecs'].filter(name => name in cleaned)) {
            cleaned[key] = escape(cleaned[key]);
        }
        for (const key of ['width', 'height', 'bitrate'].filter(name => typeof cleaned[name] === 'string')) {
            // "640px" becomes 640, and a text that doesn't begin with a number becomes null, with
            // its key kept. Values that are numbers already aren't touched.
            const number = parseInt(cleaned[key] as string, 10);
            cleaned[key] = isNaN(number) ? null : number;
        }
        // A quality without both level and label is dropped. A level of 0, or one that is no
        // number, becomes null.
        if ('quality' in cleaned) {
            const { quality } = cleaned;
            if (isRecord(quality) && 'level' in quality && 'label' in quality) {
                cleaned.quality = { level: Number(quality.level) || null, label: escape(quality.label) };
            } else {
                delete cleaned.quality;
            }
        }
        if ('copyright' in cleaned) {
            cleaned.copyright = await this.validateGroup(cleaned.copyright, COPYRIGHT_FIELDS);
        }

        return cleaned;
    }
}

const escape = (text: unknown): string => CoreTextUtils.escapeHTML(text, false);

/** Libraries write it into markup or into an element, and it has to be the same address in both. */
const encodePath = (path: string): string =>
    path.replace(/[<>"']/g, character => `%${character.charCodeAt(0).toString(16)}`);

/**
 * Arrays are objects too, but here they count as lists and not as records.
 */
export const isRecord = (value: unknown): value is Values =>
    typeof value === 'object' && value !== null && !Array.isArray(value);

/**
 * Makes a new record, so that changes to it don't reach the value that was passed in. What it
 * holds is still shared.
 */
const pick = (values: Values, keys: string[]): Values =>
    Object.fromEntries(Object.entries(values).filter(([key]) => keys.includes(key)));

export function validateNumber(value: unknown, { min, max, step, decimals }: H5PSemanticsField): number {
    let number = Number(value) || 0;

    // The upper bound is applied last, so it wins if min is larger than max.
    number = Math.min(Math.max(number, min ?? -Infinity), max ?? Infinity);
    if (step) {
        // Cuts down to a whole number of steps from min, or from 0 without one: with a step of 5
        // alone, 13 becomes 10.
        number -= (number - (min ?? 0)) % step;
    }

    return decimals === undefined ? number : Number(number.toFixed(decimals));
}

export function validateSelect(value: unknown, { options = [], multiple, optional }: H5PSemanticsField): unknown {
    // The options inside an optgroup count as choices, but its own value doesn't. Values are
    // compared as texts, so 1 and "1" are the same choice.
    const values = options.flatMap(({ type, value: own, options: inner = [] }) =>
        type === 'optgroup' ? inner.map(option => String(option.value ?? '')) : own ? [String(own)] : [],
    );
    // Without options everything is allowed. A refusal therefore means that there is at least one
    // option, which the fallback to options[0] below relies on.
    const isAllowed = (choice: unknown): boolean => !options.length || !!optional || values.includes(String(choice));

    // With several choices, refused ones drop out and nothing replaces them. A single choice falls
    // back to the first option instead, and an array is then reduced to its first element.
    if (multiple && Array.isArray(value)) {
        return value.filter(isAllowed).map(escape);
    }

    const choice: unknown = Array.isArray(value) ? value[0] : value;

    return escape(isAllowed(choice) ? choice : (options[0].value ?? ''));
}

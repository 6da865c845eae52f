import { CHILDREN, DATA_VERSION, type ElementRule, ELEMENTS, LISTS } from './elements-12';

/** What a part of a package has to know before its first page. */
export interface ScoRuntimeData {
    scoId: number;

    /** By the names that packages use. */
    values: Record<string, string>;

    /** Whether the next part follows by itself. */
    auto: boolean;

    /** Whether what it saves counts. */
    isKept: boolean;
    isStrict: boolean;
}

/** What a part has saved. */
export interface ScoTracks {
    scoId: number;
    tracks: { element: string; value: string }[];

    /** Where the part wants to lead its reader now that it is over. */
    go?: 'next' | 'previous';
}

/** What the app tells the package's program before it closes the pages. */
export const ENDING = 'package-ends';

const NO_ERROR = '0';
const GENERAL = '101';
const INVALID_ARGUMENT = '201';
const NO_CHILDREN = '202';
const NO_LIST = '203';
const NOT_INITIALIZED = '301';
const KEYWORD = '402';
const READ_ONLY = '403';
const WRITE_ONLY = '404';
const WRONG_TYPE = '405';

const ERRORS: Record<string, string> = {
    [NO_ERROR]: 'No error',
    [GENERAL]: 'General exception',
    [INVALID_ARGUMENT]: 'Invalid argument error',
    [NO_CHILDREN]: 'Element cannot have children',
    [NO_LIST]: 'Element not an array. Cannot have count',
    [NOT_INITIALIZED]: 'Not initialized',
    '401': 'Not implemented error',
    [KEYWORD]: 'Invalid set value, element is a keyword',
    [READ_ONLY]: 'Element is read only',
    [WRITE_ONLY]: 'Element is write only',
    [WRONG_TYPE]: 'Incorrect data type',
};

const STATUS = 'cmi.core.lesson_status';
const EXIT = 'cmi.core.exit';
const SESSION_TIME = 'cmi.core.session_time';
const TOTAL_TIME = 'cmi.core.total_time';

/** Milliseconds after which values are saved that the package has only set. */
const AUTO_COMMIT = 1000;

/**
 * What the parts of a learning package talk to while they run, in the words of their standard. Every call is answered at
 * once: with what is known here, and with what the device can promise.
 */
export class AddonModScormDataModel12 {
    private errorCode = NO_ERROR;
    private initialized = false;
    private isEnding = false;
    private timeout?: ReturnType<typeof setTimeout>;
    private readonly values: Map<string, string>;

    /** As they were saved last. */
    private readonly committed: Map<string, string>;

    constructor(
        private readonly data: ScoRuntimeData,
        private readonly save: (tracks: ScoTracks) => void,
    ) {
        this.committed = new Map(Object.entries(data.values));
        this.values = new Map(this.committed);
        // They belong to the last visit.
        [EXIT, SESSION_TIME, 'nav.event'].forEach(name => this.values.delete(name));
    }

    LMSInitialize(parameter: unknown): string {
        if (!isEmpty(parameter)) {
            return this.fail(INVALID_ARGUMENT);
        }
        if (this.initialized) {
            return this.fail(GENERAL);
        }
        this.initialized = true;

        return this.succeed();
    }

    LMSGetValue(element: unknown): string {
        const name = String(element);
        const generic = toGeneric(name);

        if (!this.initialized) {
            return this.fail(NOT_INITIALIZED, '');
        }
        if (isEmpty(element)) {
            return this.fail(INVALID_ARGUMENT, '');
        }
        if (generic in ELEMENTS) {
            return ELEMENTS[generic].access === 'w' ? this.fail(WRITE_ONLY, '') : this.succeed(this.getEl(name));
        }
        if (generic === 'cmi._version') {
            return this.succeed(DATA_VERSION);
        }

        const [, parent, keyword] = /^(.*)\._(children|count)$/.exec(generic) ?? [];
        if (keyword === 'children' && parent in CHILDREN) {
            return this.succeed(CHILDREN[parent]);
        }
        if (keyword === 'count' && LISTS.includes(parent)) {
            return this.succeed(String(this.count(name.replace(/\._count$/, ''))));
        }
        const isKnown = keyword && (parent in ELEMENTS || parent in CHILDREN || LISTS.includes(parent));

        return this.fail(isKnown ? (keyword === 'children' ? NO_CHILDREN : NO_LIST) : INVALID_ARGUMENT, '');
    }

    LMSSetValue(element: unknown, value: unknown): string {
        const name = String(element);
        const rule: ElementRule | undefined = ELEMENTS[toGeneric(name)];
        const text = String(value ?? '');

        if (!this.initialized) {
            return this.fail(NOT_INITIALIZED);
        }
        if (/\._(children|count|version)$/.test(name)) {
            return this.fail(KEYWORD);
        }
        if (!rule || !this.isNextInList(name)) {
            return this.fail(INVALID_ARGUMENT);
        }
        if (rule.access === 'r') {
            return this.fail(READ_ONLY);
        }
        if (!rule.accepts?.(text, this.data.isStrict)) {
            return this.fail(WRONG_TYPE);
        }

        this.setEl(name, text);
        if (this.isEnding) {
            this.storeData(false);
        } else {
            this.timeout ??= setTimeout(() => this.commit(), AUTO_COMMIT);
        }

        return this.succeed();
    }

    LMSCommit(parameter: unknown): string {
        if (!isEmpty(parameter)) {
            return this.fail(INVALID_ARGUMENT);
        }
        if (!this.initialized) {
            return this.fail(NOT_INITIALIZED);
        }

        return this.commit() ? this.succeed() : this.fail(GENERAL);
    }

    LMSFinish(parameter: unknown): string {
        if (!isEmpty(parameter)) {
            return this.fail(INVALID_ARGUMENT);
        }
        if (!this.initialized) {
            return this.fail(NOT_INITIALIZED);
        }
        clearTimeout(this.timeout);
        this.timeout = undefined;
        this.initialized = false;

        return this.storeData(true) ? this.succeed() : this.fail(GENERAL);
    }

    LMSGetLastError(): string {
        return this.errorCode;
    }

    LMSGetErrorString(code: unknown): string {
        return ERRORS[String(code)] ?? '';
    }

    LMSGetDiagnostic(code: unknown): string {
        return this.LMSGetErrorString(isEmpty(code) ? this.errorCode : code);
    }

    /** Saves what still waits. */
    flush(): void {
        if (this.timeout) {
            this.commit();
        }
    }

    /** The package is about to be closed. From now on nothing waits. */
    end(): void {
        this.isEnding = true;
        this.flush();
    }

    private commit(): boolean {
        clearTimeout(this.timeout);
        this.timeout = undefined;

        return this.storeData(false);
    }

    /** Hands over what has changed. Resolves with whether it could. */
    private storeData(isFinish: boolean): boolean {
        if (isFinish) {
            this.conclude();
        }

        const changed = this.collectData(isFinish);
        const tracks = changed.map(([name, value]) => ({ element: toSiteForm(name), value }));
        const go = isFinish ? this.findWay() : undefined;

        try {
            if (tracks.length || go) {
                this.save({ scoId: this.data.scoId, tracks, go });
            }
        } catch {
            return false;
        }
        changed.forEach(([name, value]) => this.committed.set(name, value));

        return true;
    }

    /** What the end of a visit says about the part. */
    private conclude(): void {
        const score = this.getEl('cmi.core.score.raw');
        const mastery = this.getEl('cmi.student_data.mastery_score');
        const mode = this.getEl('cmi.core.lesson_mode');
        const isInterrupted = this.getEl(EXIT) === 'suspend' && this.getEl(STATUS) === 'incomplete';

        if (this.getEl(STATUS) === 'not attempted') {
            this.setEl(STATUS, 'completed');
        }
        if (mode === 'normal' && this.getEl('cmi.core.credit') === 'credit' && score && mastery) {
            if (parseFloat(score) >= parseFloat(mastery)) {
                this.setEl(STATUS, 'passed');
            } else if (!isInterrupted) {
                // A learner who suspends a test can still reach the pass mark later.
                this.setEl(STATUS, 'failed');
            }
        }

        this.setEl(TOTAL_TIME, addTime(this.getEl(TOTAL_TIME), this.getEl(SESSION_TIME)));
        this.values.delete(SESSION_TIME);
    }

    private collectData(isFinish: boolean): [name: string, value: string][] {
        if (this.getEl('cmi.core.lesson_mode') === 'browse') {
            // Packages judge their readers all the same.
            return this.committed.get(STATUS) ? [] : [[STATUS, 'browsed']];
        }

        const changed = [...this.values].filter(
            ([name, value]) =>
                name.startsWith('cmi') &&
                name !== SESSION_TIME &&
                ELEMENTS[toGeneric(name)]?.access !== 'r' &&
                this.committed.get(name) !== value,
        );

        if (!this.values.has(EXIT) && (isFinish || changed.length)) {
            // Should the app end before the part does, the part is to find its way back.
            const exit = isFinish ? '' : 'suspend';
            if ((this.committed.get(EXIT) ?? '') !== exit) {
                changed.push([EXIT, exit]);
            }
        }
        if (isFinish) {
            changed.push([TOTAL_TIME, this.getEl(TOTAL_TIME)]);
        }

        return changed;
    }

    private findWay(): ScoTracks['go'] {
        const wish = this.getEl('nav.event');
        if (wish) {
            return wish === 'continue' ? 'next' : 'previous';
        }

        return this.data.auto ? 'next' : undefined;
    }

    private getEl(name: string): string {
        return this.values.get(name) || (name === STATUS ? 'not attempted' : '');
    }

    private setEl(name: string, value: string): void {
        this.values.set(name, value);
    }

    private count(list: string): number {
        const indexes = [...this.values.keys()]
            .filter(name => name.startsWith(`${list}.`))
            .map(name => parseInt(name.slice(list.length + 1), 10));

        return new Set(indexes).size;
    }

    /** Lists have no gaps. */
    private isNextInList(name: string): boolean {
        return [...name.matchAll(/\.(\d+)\./g)].every(
            match => Number(match[1]) <= this.count(name.slice(0, match.index)),
        );
    }

    private succeed(answer = 'true'): string {
        this.errorCode = NO_ERROR;

        return answer;
    }

    private fail(code: string, answer = 'false'): string {
        this.errorCode = code;

        return answer;
    }
}

/** Adds two spans such as "00:12:30.5". */
export function addTime(first: string, second: string): string {
    const hundredths = [first, second].reduce((sum, time) => {
        const [, hours = 0, minutes = 0, seconds = 0, rest = 0] = /^(\d+):(\d+):(\d+)(?:\.(\d+))?$/.exec(time) ?? [];

        return sum + ((Number(hours) * 60 + Number(minutes)) * 60 + Number(seconds)) * 100 + Number(rest);
    }, 0);
    const seconds = Math.floor(hundredths / 100);
    const time = [seconds / 3600, (seconds / 60) % 60, seconds % 60].map(toTwoDigits).join(':');

    return hundredths % 100 ? `${time}.${toTwoDigits(hundredths % 100)}` : time;
}

const toTwoDigits = (value: number): string => String(Math.floor(value)).padStart(2, '0');

/** The empty text, or what old scripts take for it. */
const isEmpty = (parameter: unknown): boolean => parameter === '' || parameter === 0 || parameter === false;

const toGeneric = (name: string): string => name.replace(/\.\d+(?=\.)/g, '.n');

/** As the site keeps it: "cmi.objectives_0.id". */
const toSiteForm = (name: string): string => name.replace(/\.(\d+)\./g, '_$1.');

/** As packages use it: "cmi.objectives.0.id". */
export const fromSiteForm = (element: string): string => element.replace(/_(\d+)\./g, '.$1.');

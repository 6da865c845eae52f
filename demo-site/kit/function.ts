import type { Call, GuestCall } from './call';
import type { Fields, Type, Value } from './types';

type Answer = Fields | Type<unknown>;

/** One web-service function. Its name is the name of its file. */
export interface SiteFunction {
    parameters: Fields;
    answer: Answer | null;
    /** Can be called without signing in, through the ajax endpoint. */
    isPublic: boolean;
    run(parameters: unknown, call: GuestCall): unknown;
}

interface Declaration<P extends Fields, A extends Answer | null, C> {
    parameters: P;
    /** A list (`list({…})`), a single value, the members of a record, or null for functions that answer nothing. */
    answer: A;
    run(parameters: Value<P>, call: C): AnswerOf<A> | Promise<AnswerOf<A>>;
}

type AnswerOf<A> = A extends null ? void : Value<A>;

/** Declares a function for signed-in users. */
export function defineFunction<P extends Fields, A extends Answer | null>(
    declaration: Declaration<P, A, Call>,
): SiteFunction {
    return { ...declaration, isPublic: false } as SiteFunction;
}

/** Declares a function that nobody has to sign in for. */
export function definePublicFunction<P extends Fields, A extends Answer | null>(
    declaration: Declaration<P, A, GuestCall>,
): SiteFunction {
    return { ...declaration, isPublic: true } as SiteFunction;
}

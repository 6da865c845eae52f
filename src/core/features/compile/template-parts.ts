import { InjectionToken, type Provider, type Type } from '@angular/core';

/** Directives, pipes and components, also in lists. */
export type TemplateParts = readonly (Type<unknown> | TemplateParts)[];

/** What an add-on offers to templates that are compiled while the app runs. */
export interface OfferedParts {
    /** How the names of its elements and attributes begin, such as "addon-mod-assign". */
    prefix: string;
    /** Called for the first template in which the prefix occurs. */
    load(): Promise<TemplateParts>;
}

export const OFFERED_PARTS = new InjectionToken<OfferedParts[]>('OFFERED_PARTS');

export function provideTemplateParts(prefix: string, load: () => Promise<TemplateParts>): Provider {
    return { provide: OFFERED_PARTS, multi: true, useValue: { prefix, load } satisfies OfferedParts };
}

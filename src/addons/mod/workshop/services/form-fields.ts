import type { WorkshopFormField } from './types';

export interface SiteField {
    name: string;
    value: string;
}

/** Sorts what the site lists of a form by the things that are looked at. "grade__idx_2" belongs to the third. */
export function parseFields(siteFields: readonly SiteField[]): WorkshopFormField[] {
    const fields: WorkshopFormField[] = [];

    for (const { name, value } of siteFields) {
        const pieces = name.split('_');
        const field = getEntry(fields, pieces[3]);
        const level = pieces[6] && field ? getEntry((field.fields ??= []), pieces[6]) : undefined;

        if (field) {
            Object.assign(level ?? field, { [pieces[0]]: value });
        }
    }

    return fields;
}

function getEntry(fields: WorkshopFormField[], index?: string): WorkshopFormField | undefined {
    const place = parseInt(index ?? '');

    return String(place) === index && place >= 0 ? (fields[place] ??= { number: place + 1 }) : undefined;
}

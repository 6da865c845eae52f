import { isSameContent } from './same-text';

/** Three versions of a record that a user changes in a form. */
interface FormVersions<Fields extends object> {
    /** What the form began with. */
    began: Partial<Fields>;

    /** What the form holds now. */
    own: Fields;

    /** What the site has now, without the fields that it doesn't tell. */
    onSite: Partial<Fields>;
}

interface MergedForm<Fields extends object> {
    /** What to send or to show: the fields that the user has changed, and the site's version of all others. */
    merged: Fields;

    /** What the merged form began with. Of a field that the user has changed, that is still the version that they have seen. */
    began: Partial<Fields>;

    /** The fields that the user has changed, and of which the site has a new version, too. */
    conflicts: string[];
}

/** The fields of a record as values that can be compared. */
export type DescribedFields = Record<string, string | number | boolean | null | undefined>;

/**
 * Compares a form with what the site has now, field by field. A form that sends all of its fields would undo what others have
 * changed since it was opened.
 *
 * @param describe Returns values that can be compared. Needed if fields hold anything but texts, numbers and booleans.
 */
export function mergeForm<Fields extends object>(
    { began, own, onSite }: FormVersions<Fields>,
    describe = (fields: Partial<Fields>): DescribedFields => fields as DescribedFields,
): MergedForm<Fields> {
    const [before, now, newest] = [describe(began), describe(own), describe(onSite)];
    const changed = Object.keys(own).filter(field => before[field] !== now[field]);
    const pick = (fields: Partial<Fields>): Partial<Fields> =>
        Object.fromEntries(Object.entries(fields).filter(([field]) => changed.includes(field))) as Partial<Fields>;

    return {
        merged: { ...own, ...onSite, ...pick(own) },
        began: { ...onSite, ...pick(began) },
        conflicts: changed.filter(
            field => field in onSite && !isSame(newest[field], before[field]) && !isSame(newest[field], now[field]),
        ),
    };
}

/**
 * Completes what a device has stored of a form, so that it can be compared with the present form. An update of the app can have
 * added members since: nobody has changed them.
 */
export function completeStored<Fields extends object>(stored: Partial<Fields>, present: Fields): Fields {
    return { ...present, ...stored };
}

/** The site may have changed the markup of a text. */
function isSame(one: DescribedFields[string], other: DescribedFields[string]): boolean {
    return one === other || (typeof one === 'string' && typeof other === 'string' && isSameContent(one, other));
}

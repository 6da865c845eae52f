import { type DescribedFields, mergeForm } from '@core/classes/outbox/form-changes';
import { getContentKey } from '@core/classes/outbox/same-text';
import { confirmVersion } from './newer-version';

interface FormOfSite<Fields extends object> {
    /** What the form began with. */
    began: Fields;

    /** What the user wants to save. */
    own: Fields;

    /** Asks the site what it has now. */
    readOnSite: () => Promise<Fields | undefined>;

    /** Returns texts as HTML, for people to compare. */
    describe: (fields: Partial<Fields>) => DescribedFields;
}

/**
 * For a form without an outbox that changes a record of the site: resolves with what to send, which is the user's changes and the
 * site's present version of all other fields. Asks if the site has a newer version of a field that the user has changed, too.
 * Call it right before the request. Rejects silently when the user declines.
 */
export async function mergeWithSite<Fields extends object>(
    { began, own, readOnSite, describe }: FormOfSite<Fields>,
    siteId: string,
): Promise<Fields> {
    let result = own;
    const show = (fields: Fields): string =>
        Object.values(describe(fields))
            .filter(value => typeof value === 'string')
            .join('');

    await confirmVersion(
        {
            column: 'seen',

            async read() {
                const onSite = await readOnSite();
                if (!onSite) {
                    return undefined;
                }

                const { merged, conflicts } = mergeForm({ began, own, onSite }, describe);
                result = merged;

                return conflicts.length
                    ? {
                          id: getContentKey(show(onSite)),
                          reason: '',
                          compare: () => ({ onSite: show(onSite), own: show(merged) }),
                      }
                    : undefined;
            },
        },
        { seen: '' },
        siteId,
    );

    return result;
}

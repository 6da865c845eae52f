import { Translate } from '@core/singletons/translate';
import type { DatabaseForm } from '../classes/field-form';
import { FIELD_TYPES, isFieldEmpty } from './field-types';
import type { DatabaseField, DatabaseFieldNotification } from './types';

/** @param isForSite Whether the site sees the values now. It knows more, and says itself what it refuses. */
export function findFieldErrors(
    fields: DatabaseField[],
    form: DatabaseForm,
    isForSite: boolean,
): DatabaseFieldNotification[] {
    return fields.flatMap(field => {
        const type = FIELD_TYPES[field.type];
        const own = form[field.id];
        const key = type && (type.findMistake?.(own) ?? (isForSite ? undefined : findRefusal(field)));

        return key ? [{ fieldname: field.name, notification: Translate.instant(key) }] : [];
    });

    function findRefusal(field: DatabaseField): string | undefined {
        const own = form[field.id];

        return (
            FIELD_TYPES[field.type]?.findError?.(own) ??
            (field.required && isFieldEmpty(own, field) ? 'addon.mod_data.errormustsupplyvalue' : undefined)
        );
    }
}

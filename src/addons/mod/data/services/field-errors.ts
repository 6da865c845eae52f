import { Translate } from '@core/singletons/translate';
import type { DatabaseForm } from '../classes/field-form';
import { FIELD_TYPES, isFieldEmpty } from './field-types';
import type { DatabaseField, DatabaseFieldNotification } from './types';

/** What the device can tell is wrong. The site knows more, and says itself what it refuses. */
export function findFieldErrors(fields: DatabaseField[], form: DatabaseForm): DatabaseFieldNotification[] {
    return fields.flatMap(field => {
        const type = FIELD_TYPES[field.type];
        const own = form[field.id];
        const key = type && (type.findError?.(own) ?? (field.required && isFieldEmpty(own, field) && EMPTY));

        return key ? [{ fieldname: field.name, notification: Translate.instant(key) }] : [];
    });
}

const EMPTY = 'addon.mod_data.errormustsupplyvalue';

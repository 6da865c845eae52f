import { Translate } from '@core/singletons/translate';
import type { DatabaseForm } from '../classes/field-form';
import { FIELD_TYPES, isFieldEmpty } from './field-types';
import type { DatabaseField, DatabaseFieldNotification } from './types';

/** Why the site would refuse the values of a form, as far as the device can tell. */
export function findFieldErrors(fields: DatabaseField[], form: DatabaseForm): DatabaseFieldNotification[] {
    return fields.flatMap(({ id, name, required, type }) => {
        const key =
            FIELD_TYPES[type]?.findError?.(form[id]) ??
            (required && FIELD_TYPES[type] && isFieldEmpty(form[id]) ? 'addon.mod_data.errormustsupplyvalue' : '');

        return key ? [{ fieldname: name, notification: Translate.instant(key) }] : [];
    });
}

import type { Type } from '@angular/core';
import {
    CoreUserProfileFieldDelegate,
    type ProfileFieldTypeHandler,
    type ProfileFieldValue,
    type UserProfileField,
} from '@core/features/user/services/user-profile-field-delegate';

/** Base of the handlers of the kinds of fields that every site has. */
export abstract class AddonUserProfileFieldBaseHandler implements ProfileFieldTypeHandler {
    abstract readonly name: string;
    abstract readonly type: string;

    abstract getComponent(): Promise<Type<object>>;

    isEnabled(): boolean {
        return true;
    }

    async getData(
        field: UserProfileField,
        _signup: boolean,
        _registerAuth: string,
        formValues: Record<string, unknown>,
    ): Promise<ProfileFieldValue | undefined> {
        const data = CoreUserProfileFieldDelegate.getDefaultData(field, formValues);

        return { ...data, value: this.getValueForSite(data.value) };
    }

    /** What the site takes for the value of the form. */
    protected getValueForSite(value: unknown): unknown {
        return value ?? '';
    }
}

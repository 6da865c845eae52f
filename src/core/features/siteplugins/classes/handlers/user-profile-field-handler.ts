/*
 * Connects a type of profile field that a plug-in brings to the component that shows it. The
 * component is imported on demand, and the value of the field is read from the form in the
 * delegate's default way.
 */
import type { Type } from '@angular/core';
import {
    CoreUserProfileFieldDelegate,
    type ProfileFieldTypeHandler,
    type ProfileFieldValue,
    type UserProfileField,
} from '@core/features/user/services/user-profile-field-delegate';
import { CoreSitePluginsBaseHandler } from './base-handler';

export class CoreSitePluginsUserProfileFieldHandler
    extends CoreSitePluginsBaseHandler
    implements ProfileFieldTypeHandler
{
    constructor(
        name: string,
        readonly type: string,
    ) {
        super(name);
    }

    async getComponent(): Promise<Type<object>> {
        return (await import('../../components/init/user-profile-field')).CoreSitePluginsUserProfileFieldComponent;
    }

    async getData(
        field: UserProfileField,
        _signup: boolean,
        _registerAuth: string,
        formValues: Record<string, unknown>,
    ): Promise<ProfileFieldValue | undefined> {
        // The sign-up arguments play no part: the field and the form's values alone decide the
        // result.
        return CoreUserProfileFieldDelegate.getDefaultData(field, formValues);
    }
}

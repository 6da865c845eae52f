import { Injectable, type Type } from '@angular/core';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import { untilSitePluginsLoaded } from '@core/features/siteplugins/loading';
import { makeSingleton } from '@core/singletons/singletons';

/** A field that a site adds to its users' profiles. */
export interface UserProfileField {
    shortname: string;
    name?: string;
    /** Sites name the kind of field by one of these two members. */
    type?: string;
    datatype?: string;
    description?: string;
    defaultdata?: string;
    value?: string;
    /** The value as people read it, on sites that send it. */
    displayvalue?: string;
    required?: boolean | number;
    /** Only the site's administrators change it. */
    locked?: boolean | number;
    signup?: boolean | number;
    categoryid?: number;
    categoryname?: string;
    param1?: string;
    param2?: string;
    param3?: string;
    param4?: string;
    param5?: string;
}

/** What a field gives for the site. */
export interface ProfileFieldValue {
    type: string;
    name: string;
    value: unknown;
}

/** Shows and edits one kind of field. */
export interface ProfileFieldTypeHandler extends DelegateHandler {
    /** The site's name of the kind. */
    type: string;
    /** Extends `CoreUserProfileFieldBaseComponent`. */
    getComponent(): Type<object> | Promise<Type<object>>;
    /** `getDefaultData` does for kinds whose value goes to the site as it is. */
    getData(
        field: UserProfileField,
        signup: boolean,
        registerAuth: string,
        formValues: Record<string, unknown>,
    ): Promise<ProfileFieldValue | undefined>;
}

/**
 * Knows the kinds of fields that the app can show.
 *
 * All registered kinds count, not just those of the current site: people fill fields in before they sign in anywhere.
 */
@Injectable({ providedIn: 'root' })
export class CoreUserProfileFieldDelegateService extends CoreDelegate<ProfileFieldTypeHandler> {
    protected override readonly handlerNameProperty = 'type';

    constructor() {
        super('CoreUserProfileFieldDelegate');
    }

    hasRequiredUnsupportedField(fields: UserProfileField[] = []): boolean {
        return fields.some(field => field.required && !this.hasHandler(getType(field)));
    }

    /** Nothing when the app doesn't know the kind. */
    async getFieldComponent(field: UserProfileField): Promise<Type<object> | undefined> {
        const type = getType(field);
        if (!this.hasHandler(type)) {
            await untilSitePluginsLoaded();
        }

        return this.getHandler(type)?.getComponent();
    }

    /** Resolves when the fields can be shown at once. Without it, each pushes the rest of the page when it comes. */
    async loadFieldComponents(fields: UserProfileField[] = []): Promise<void> {
        await Promise.allSettled(fields.map(field => this.getFieldComponent(field)));
    }

    async getFieldData(
        field: UserProfileField,
        signup: boolean,
        registerAuth: string,
        formValues: Record<string, unknown>,
    ): Promise<ProfileFieldValue | undefined> {
        return this.getHandler(getType(field))?.getData(field, signup, registerAuth, formValues);
    }

    /** What the form's fields give for the site, without those that give nothing. */
    async getFieldsData(
        fields: UserProfileField[] = [],
        signup: boolean,
        registerAuth: string,
        formValues: Record<string, unknown>,
    ): Promise<ProfileFieldValue[]> {
        const values = await Promise.all(
            fields.map(field => this.getFieldData(field, signup, registerAuth, formValues)),
        );

        return values.filter(value => value !== undefined);
    }

    /** The form's value as it is. */
    getDefaultData(field: UserProfileField, formValues: Record<string, unknown>): ProfileFieldValue {
        const name = getProfileFieldFormName(field);

        return { type: getType(field), name, value: formValues[name] };
    }
}

export const CoreUserProfileFieldDelegate = makeSingleton(CoreUserProfileFieldDelegateService);

/** Where the field's value stands in a form. */
export function getProfileFieldFormName({ shortname }: UserProfileField): string {
    return `profile_field_${shortname}`;
}

function getType(field: UserProfileField): string {
    return ('type' in field ? field.type : field.datatype) ?? '';
}

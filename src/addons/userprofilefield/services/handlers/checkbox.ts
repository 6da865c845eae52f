/*
 * Ties profile fields of type "checkbox" to their component, which is imported on demand, and
 * turns the value of the form into "1" or "0".
 */
import { Injectable, type Type } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonUserProfileFieldBaseHandler } from './base';

/** Ticks. */
@Injectable({ providedIn: 'root' })
export class AddonUserProfileFieldCheckboxHandlerService extends AddonUserProfileFieldBaseHandler {
    readonly name = 'AddonUserProfileFieldCheckboxHandler';
    readonly type = 'checkbox';

    async getComponent(): Promise<Type<object>> {
        return (await import('../../components/checkbox/checkbox')).AddonUserProfileFieldCheckboxComponent;
    }

    protected override getValueForSite(value: unknown): string {
        // Null and undefined give "0" here, where the base would give an empty string. Truthiness
        // decides, so a non-empty string counts as ticked.
        return value ? '1' : '0';
    }
}

export const AddonUserProfileFieldCheckboxHandler = makeSingleton(AddonUserProfileFieldCheckboxHandlerService);

/*
 * Ties profile fields of type "text" to their component, loaded on demand. The text is sent as
 * typed, without escaping: "A < B" stays "A < B", and null becomes an empty string.
 */
import { Injectable, type Type } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonUserProfileFieldBaseHandler } from './base';

/** Short texts. */
@Injectable({ providedIn: 'root' })
export class AddonUserProfileFieldTextHandlerService extends AddonUserProfileFieldBaseHandler {
    readonly name = 'AddonUserProfileFieldTextHandler';
    readonly type = 'text';

    async getComponent(): Promise<Type<object>> {
        return (await import('../../components/text/text')).AddonUserProfileFieldTextComponent;
    }
}

export const AddonUserProfileFieldTextHandler = makeSingleton(AddonUserProfileFieldTextHandlerService);

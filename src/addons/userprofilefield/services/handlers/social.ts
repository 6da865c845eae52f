/*
 * Ties profile fields of type "social" to a component that is loaded when asked for. Values go out
 * unchanged, except that null and undefined become an empty string, as the base class has it.
 */
import { Injectable, type Type } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonUserProfileFieldBaseHandler } from './base';

/** Names and addresses on social networks. */
@Injectable({ providedIn: 'root' })
export class AddonUserProfileFieldSocialHandlerService extends AddonUserProfileFieldBaseHandler {
    readonly name = 'AddonUserProfileFieldSocialHandler';
    readonly type = 'social';

    async getComponent(): Promise<Type<object>> {
        return (await import('../../components/social/social')).AddonUserProfileFieldSocialComponent;
    }
}

export const AddonUserProfileFieldSocialHandler = makeSingleton(AddonUserProfileFieldSocialHandlerService);

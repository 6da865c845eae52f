/*
 * Ties profile fields of type "menu" to their component; the chosen text goes to the site as it
 * is, through the conversion of the base class.
 */
import { Injectable, type Type } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonUserProfileFieldBaseHandler } from './base';

/** A choice among texts. */
@Injectable({ providedIn: 'root' })
export class AddonUserProfileFieldMenuHandlerService extends AddonUserProfileFieldBaseHandler {
    readonly name = 'AddonUserProfileFieldMenuHandler';
    readonly type = 'menu';

    /**
     * The dynamic import keeps the component out of the code that registers the handler.
     */
    async getComponent(): Promise<Type<object>> {
        return (await import('../../components/menu/menu')).AddonUserProfileFieldMenuComponent;
    }
}

export const AddonUserProfileFieldMenuHandler = makeSingleton(AddonUserProfileFieldMenuHandlerService);

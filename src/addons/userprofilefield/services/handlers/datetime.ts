import { Injectable, type Type } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { AddonUserProfileFieldBaseHandler } from './base';

/** Dates, with or without a time. */
@Injectable({ providedIn: 'root' })
export class AddonUserProfileFieldDatetimeHandlerService extends AddonUserProfileFieldBaseHandler {
    readonly name = 'AddonUserProfileFieldDatetimeHandler';
    readonly type = 'datetime';

    async getComponent(): Promise<Type<object>> {
        return (await import('../../components/datetime/datetime')).AddonUserProfileFieldDatetimeComponent;
    }

    /** Seconds since 1970. At noon it is the same day also for a site in another time zone. */
    protected override getValueForSite(value: unknown): string {
        const time = value ? new Date(`${value}${String(value).includes('T') ? '' : 'T12:00'}`).getTime() : NaN;

        return isNaN(time) ? '' : String(time / 1000);
    }
}

export const AddonUserProfileFieldDatetimeHandler = makeSingleton(AddonUserProfileFieldDatetimeHandlerService);

import { Injectable } from '@angular/core';
import { NEVER } from 'rxjs';
import { CorePush, type PushStreams } from '@core/native/push';

/** Nothing reaches a browser. One that registered on a site could not be removed from it again. */
@Injectable({ providedIn: 'root' })
export class PushMock extends CorePush {
    async init(): Promise<PushStreams> {
        return { notification: NEVER, registration: NEVER, error: NEVER };
    }

    async createChannel(): Promise<void> {
        // Only Android has them.
    }

    async getPublicKey(): Promise<null> {
        return null;
    }
}

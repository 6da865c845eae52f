import { SecureStore } from '@core/native/secure-store';
import { CoreSites } from '@core/services/sites';

/**
 * Keeps the passwords of activities in the device's secure store until the site refuses them. They are deleted with
 * their account.
 */
export class CoreActivityPasswords {
    /** @param name Such as "quizpassword". */
    constructor(private readonly name: string) {}

    /** Resolves with undefined if no password is stored. */
    get(activityId: number, siteId?: string): Promise<string | undefined> {
        return SecureStore.get(this.getKey(activityId, siteId));
    }

    set(activityId: number, password: string, siteId?: string): Promise<void> {
        return SecureStore.set(this.getKey(activityId, siteId), password);
    }

    delete(activityId: number, siteId?: string): Promise<void> {
        return SecureStore.delete(this.getKey(activityId, siteId));
    }

    private getKey(activityId: number, siteId = CoreSites.getCurrentSiteId()): string {
        return `${siteId}:${this.name}:${activityId}`;
    }
}

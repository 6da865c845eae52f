import { CoreUserSupportConfig } from './support-config';

/** For a site that gave no answer: nothing is known of its support. */
export class CoreUserNullSupportConfig extends CoreUserSupportConfig {
    canContactSupport(): boolean {
        return false;
    }

    getSupportPageLang(): null {
        return null;
    }

    protected buildSupportPageUrl(): never {
        throw new Error("Can't build a support page url from a null config");
    }
}

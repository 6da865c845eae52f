/** Whether and where somebody can write to a site's support. */
export abstract class CoreUserSupportConfig {
    abstract canContactSupport(): boolean;

    /** Language of the support page, when it is known. */
    abstract getSupportPageLang(): string | null;

    /** Fails when this person can't contact support. */
    getSupportPageUrl(): string {
        if (!this.canContactSupport()) {
            throw new Error("Can't get support page url");
        }

        return this.buildSupportPageUrl();
    }

    protected abstract buildSupportPageUrl(): string;
}

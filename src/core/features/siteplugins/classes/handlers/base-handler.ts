/** Base of what plug-ins register. */
export class CoreSitePluginsBaseHandler {
    constructor(public name: string) {}

    async isEnabled(): Promise<boolean> {
        return true;
    }
}

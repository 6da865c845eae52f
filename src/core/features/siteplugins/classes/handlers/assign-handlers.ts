import type { Type } from '@angular/core';
import { AddonModAssignDefaultFeedbackHandler } from '@addons/mod/assign/services/handlers/default-feedback';
import { AddonModAssignDefaultSubmissionHandler } from '@addons/mod/assign/services/handlers/default-submission';
import type { AssignPluginRecord } from '@addons/mod/assign/services/types';
import { Translate } from '@core/singletons/translate';

export class CoreSitePluginsAssignFeedbackHandler extends AddonModAssignDefaultFeedbackHandler {
    constructor(
        public override name: string,
        public override type: string,
        protected readonly prefix: string,
    ) {
        super();
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../components/init/assign-plugin')).CoreSitePluginsAssignFeedbackComponent;
    }

    override getPluginName(plugin: AssignPluginRecord): string {
        return getName(this.prefix, plugin);
    }
}

export class CoreSitePluginsAssignSubmissionHandler extends AddonModAssignDefaultSubmissionHandler {
    constructor(
        public override name: string,
        public override type: string,
        protected readonly prefix: string,
    ) {
        super();
    }

    override async getComponent(): Promise<Type<unknown>> {
        return (await import('../../components/init/assign-plugin')).CoreSitePluginsAssignSubmissionComponent;
    }

    override getPluginName(plugin: AssignPluginRecord): string {
        return getName(this.prefix, plugin);
    }
}

/** The plug-in's own text, or what the site calls it. */
function getName(prefix: string, plugin: AssignPluginRecord): string {
    const key = `${prefix}pluginname`;
    const name = Translate.instant(key);

    return name === key ? plugin.name : name;
}

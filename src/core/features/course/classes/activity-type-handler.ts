import type { Type } from '@angular/core';
import type { LoadActivityScreen } from '../pages/activity/activity';
import type { ActivityTypeHandler } from '../services/module-delegate';
import { CoreModuleHandlerBase } from './module-base-handler';

export interface ActivityTypeDescription {
    /** Unique, such as "AddonModPage". Sites switch the type off by it. */
    name: string;

    /** The site's name of the type, such as "page". */
    modName: string;

    /** By the features of `CoreConstants`. */
    supportedFeatures: Record<string, unknown>;

    /** Loads what is inside of its page: a component made from `CoreCourseModuleMainResourceComponent`. */
    loadScreen: LoadActivityScreen;
}

/** For types that differ from others in their description only. */
export class CoreActivityTypeHandler extends CoreModuleHandlerBase implements ActivityTypeHandler {
    readonly name: string;
    readonly modName: string;
    readonly supportedFeatures: Record<string, unknown>;
    protected override readonly pageName: string;

    constructor(private readonly type: ActivityTypeDescription) {
        super();
        this.name = type.name;
        this.modName = type.modName;
        this.supportedFeatures = type.supportedFeatures;
        this.pageName = `mod_${type.modName}`;
    }

    getMainComponent(): Promise<Type<unknown>> {
        return this.type.loadScreen();
    }
}

import type { Type } from '@angular/core';
import type { WorkshopAssessmentStrategyHandler } from '@addons/mod/workshop/services/strategy-delegate';

/** Its functions do nothing until the plug-in's script replaces them. */
export class CoreSitePluginsWorkshopAssessmentStrategyHandler implements WorkshopAssessmentStrategyHandler {
    constructor(
        readonly name: string,
        readonly strategyName: string,
    ) {}

    async isEnabled(): Promise<boolean> {
        return true;
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../components/init/workshop-assessment-strategy'))
            .CoreSitePluginsWorkshopAssessmentStrategyComponent;
    }

    getOriginalValues(): object[] | Promise<object[]> {
        return [];
    }

    /** Leaves the decision to the form, which compares the values. */
    hasDataChanged(): boolean | undefined {
        return undefined;
    }

    prepareAssessmentData(): Record<string, string | number> | Promise<Record<string, string | number>> {
        return {};
    }
}

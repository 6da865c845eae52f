/*
 * Shows a plug-in's template for the assessment form of a workshop, with the handler that the
 * delegate of assessment strategies names for the given `strategy`.
 */
import { Component } from '@angular/core';
import { AddonWorkshopAssessmentStrategyDelegate } from '@addons/mod/workshop/services/strategy-delegate';
import { CoreCompileHtmlComponent } from '@core/features/compile/components/compile-html/compile-html';
import { COMPILE_INIT_TEMPLATE, CoreSitePluginsCompileInitComponent } from '../../classes/compile-init-component';

/** The questions of a plug-in's own way to assess the work of others. */
@Component({
    selector: 'core-site-plugins-workshop-assessment-strategy',
    imports: [CoreCompileHtmlComponent],
    template: COMPILE_INIT_TEMPLATE,
})
export class CoreSitePluginsWorkshopAssessmentStrategyComponent extends CoreSitePluginsCompileInitComponent {
    protected readonly dataNames = [
        'workshopId',
        'assessment',
        'edit',
        'selectedValues',
        'fieldErrors',
        'strategy',
        'moduleId',
        'courseId',
    ];

    protected getHandlerName(): string {
        // Of all the data above, only `strategy` decides which handler is used; `selectedValues`,
        // `fieldErrors` and the others play no part in the choice.
        return AddonWorkshopAssessmentStrategyDelegate.getHandlerName(this.getGiven('strategy'));
    }
}

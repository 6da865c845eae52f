import { Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreUrlUtils } from '@core/services/utils/url';
import type { CompetencyPath, UserCompetencySummaryRecord } from '../../services/types';

/** What a competency means, where it belongs and what it is related to. */
@Component({
    selector: 'addon-competency-about',
    imports: [BASIC_PARTS, CoreFormatTextDirective, CoreLinkDirective, LIST_PARTS],
    templateUrl: './competency-about.html',
    styleUrl: './competency-about.scss',
})
export class AddonCompetencyAboutComponent {
    @Input({ required: true }) competency!: UserCompetencySummaryRecord['competency'];
    @Input() contextLevel = 'system';
    @Input() contextInstanceId = 0;

    /** Opens another competency, by its id. */
    @Input({ required: true }) openSummary!: (competencyId: number) => Promise<unknown>;

    protected get frameworkUrl(): string {
        return getFrameworkUrl(this.competency.comppath);
    }
}

/** The site's page with all competencies that belong together. */
export function getFrameworkUrl({ pluginbaseurl, framework, pagecontextid }: CompetencyPath): string {
    return CoreUrlUtils.addParamsToUrl(`${pluginbaseurl}/competencies.php`, {
        competencyframeworkid: framework.id,
        pagecontextid,
    });
}

import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { LEARNING_PLANS_PATH } from '@core/site-protocol/competency';
import { AddonCompetencyLinkHandlerBase } from './base-link';

/** Opens somebody's competency in a course or a learning plan. */
@Injectable({ providedIn: 'root' })
export class AddonCompetencyCompetencyLinkHandlerService extends AddonCompetencyLinkHandlerBase {
    override name = 'AddonCompetencyCompetencyLinkHandler';
    override pattern = new RegExp(`${LEARNING_PLANS_PATH}(user_competency_in_(course|plan)|coursecompetencies)\\.php`);
}

export const AddonCompetencyCompetencyLinkHandler = makeSingleton(AddonCompetencyCompetencyLinkHandlerService);

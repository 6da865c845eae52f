import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { LEARNING_PLANS_PATH } from '@core/site-protocol/competency';
import { AddonCompetencyLinkHandlerBase } from './base-link';

/** Opens a learning plan. */
@Injectable({ providedIn: 'root' })
export class AddonCompetencyPlanLinkHandlerService extends AddonCompetencyLinkHandlerBase {
    override name = 'AddonCompetencyPlanLinkHandler';
    override pattern = new RegExp(`${LEARNING_PLANS_PATH}plan\\.php.*[?&]id=\\d+`);
}

export const AddonCompetencyPlanLinkHandler = makeSingleton(AddonCompetencyPlanLinkHandlerService);

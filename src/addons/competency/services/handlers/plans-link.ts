import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { LEARNING_PLANS_PATH } from '@core/site-protocol/competency';
import { AddonCompetencyLinkHandlerBase } from './base-link';

/** Opens somebody's learning plans. */
@Injectable({ providedIn: 'root' })
export class AddonCompetencyPlansLinkHandlerService extends AddonCompetencyLinkHandlerBase {
    override name = 'AddonCompetencyPlansLinkHandler';
    override pattern = new RegExp(`${LEARNING_PLANS_PATH}plans\\.php`);
}

export const AddonCompetencyPlansLinkHandler = makeSingleton(AddonCompetencyPlansLinkHandlerService);

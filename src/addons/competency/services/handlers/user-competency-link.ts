/*
 * Recognises links to a single competency of a user and leaves the rest to the base class.
 */
import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { LEARNING_PLANS_PATH } from '@core/site-protocol/competency';
import { AddonCompetencyLinkHandlerBase } from './base-link';

/** Opens what a competency is about. */
@Injectable({ providedIn: 'root' })
export class AddonCompetencyUserCompetencyLinkHandlerService extends AddonCompetencyLinkHandlerBase {
    override name = 'AddonCompetencyUserCompetencyLinkHandler';
    /**
     * `id` must follow `?` or `&` directly, so `competencyid=7` alone doesn't match, nor does
     * `user_competency_in_plan.php`.
     */
    override pattern = new RegExp(`${LEARNING_PLANS_PATH}user_competency\\.php.*[?&]id=\\d+`);
}

export const AddonCompetencyUserCompetencyLinkHandler = makeSingleton(AddonCompetencyUserCompetencyLinkHandlerService);

import { AddonModWorkshopAssessmentStrategyComponent } from './assessment-strategy/assessment-strategy';
import { AddonModWorkshopEvaluationComponent } from './evaluation/evaluation';
import { AddonModWorkshopIndexComponent } from './index/index';
import { AddonModWorkshopPhaseComponent } from './phase-info/phase-info';

/** For the templates of site plug-ins. */
export const AddonModWorkshopComponentsModule = [
    AddonModWorkshopAssessmentStrategyComponent,
    AddonModWorkshopEvaluationComponent,
    AddonModWorkshopIndexComponent,
    AddonModWorkshopPhaseComponent,
];

import { CoreSites } from '@core/services/sites';

/** Who may switch competencies off: the main menu, courses and profiles. */
const FEATURES = [
    'CoreMainMenuDelegate_AddonCompetency',
    'CoreCourseOptionsDelegate_AddonCompetency',
    'CoreUserDelegate_AddonCompetency',
];

export function areCompetenciesEnabled(site = CoreSites.getCurrentSite()): boolean {
    return !FEATURES.every(name => site?.isFeatureDisabled(name));
}

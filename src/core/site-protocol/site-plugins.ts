/** What a site's plug-ins can add to the app, by the extension point that their declarations name as `delegate`. */
export const PLUGIN_KINDS = [
    'AddonMessageOutputDelegate',
    'AddonModAssignFeedbackDelegate',
    'AddonModAssignSubmissionDelegate',
    'AddonModQuizAccessRuleDelegate',
    'AddonWorkshopAssessmentStrategyDelegate',
    'CoreBlockDelegate',
    'CoreCourseFormatDelegate',
    'CoreCourseModuleDelegate',
    'CoreCourseOptionsDelegate',
    'CoreMainMenuDelegate',
    'CoreMainMenuHomeDelegate',
    'CoreQuestionBehaviourDelegate',
    'CoreQuestionDelegate',
    'CoreSettingsDelegate',
    'CoreUserDelegate',
    'CoreUserProfileFieldDelegate',
] as const;

export type PluginKind = (typeof PLUGIN_KINDS)[number];

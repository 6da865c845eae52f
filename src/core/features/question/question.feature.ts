/*
 * Makes the question services available as a list of classes, and contributes the tables for
 * waiting answers to the schemas of a site.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { CoreQuestionBehaviourDelegateService } from './services/behaviour-delegate';
import { QUESTION_SITE_SCHEMA } from './services/database/question';
import { CoreQuestionProvider } from './services/question';
import { CoreQuestionDelegateService } from './services/question-delegate';
import { CoreQuestionHelperProvider } from './services/question-helper';

/** For the code of site plug-ins. */
export const CORE_QUESTION_SERVICES = [
    CoreQuestionProvider,
    CoreQuestionDelegateService,
    CoreQuestionBehaviourDelegateService,
    CoreQuestionHelperProvider,
];

/**
 * With `multi` the token holds an array, so this schema stands beside those that other providers
 * add under the same token.
 */
export const CoreQuestionModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [QUESTION_SITE_SCHEMA], multi: true },
]);

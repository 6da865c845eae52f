import { makeEnvironmentProviders } from '@angular/core';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { QUESTION_SITE_SCHEMA } from './services/database/question';

export const CoreQuestionModule = makeEnvironmentProviders([
    { provide: CORE_SITE_SCHEMAS, useValue: [QUESTION_SITE_SCHEMA], multi: true },
]);

import { CoreQuestionComponent } from './question/question';

/** What activities and site plug-ins show questions with. */
export const CoreQuestionComponentsModule = [CoreQuestionComponent];

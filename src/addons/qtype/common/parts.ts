import { BASIC_PARTS } from '@core/components/parts';
import { QuestionAnswerFieldComponent } from './answer-field';
import { QuestionMarkComponent } from './mark';
import { QuestionTextComponent } from './text';

/** What the screens of the types are made of, besides native fields. */
export const QUESTION_PARTS = [
    BASIC_PARTS,
    QuestionAnswerFieldComponent,
    QuestionMarkComponent,
    QuestionTextComponent,
] as const;

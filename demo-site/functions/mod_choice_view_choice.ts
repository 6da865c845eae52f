import { choices } from '../content/activities/choice';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(choices, 'choiceid');

/*
 * Builds the view function for quizzes, with quizid as its parameter.
 */
import { quizzes } from '../content/activities/quiz';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(quizzes, 'quizid');

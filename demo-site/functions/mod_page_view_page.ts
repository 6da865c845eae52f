/*
 * Ties the shared view function to the pages table, under the parameter pageid.
 */
import { pages } from '../content/activities/page';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(pages, 'pageid');

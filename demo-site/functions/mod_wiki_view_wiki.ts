/*
 * Builds the view function for wikis, identified by wikiid.
 */
import { wikis } from '../content/activities/wiki';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(wikis, 'wikiid');

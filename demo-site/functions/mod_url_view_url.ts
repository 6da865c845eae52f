/*
 * Builds the view function for URL activities, with urlid as its parameter.
 */
import { urls } from '../content/activities/url';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(urls, 'urlid');

/*
 * Builds the view function for resources, with resourceid as its parameter.
 */
import { resources } from '../content/activities/resource';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(resources, 'resourceid');

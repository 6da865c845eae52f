/*
 * Builds the ltis answer from the tools table, adding no fields of its own.
 */
import { tools } from '../content/activities/lti';
import { defineInstancesFunction } from '../kit/instances-function';

export default defineInstancesFunction(tools, 'ltis', {}, () => ({}));

/*
 * Handles views of an IMS content package, named by imscpid.
 */
import { packages } from '../content/activities/imscp';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(packages, 'imscpid');

/*
 * Builds the view function for SCORM activities, with scormid as its parameter.
 */
import { scorms } from '../content/activities/scorm';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(scorms, 'scormid');

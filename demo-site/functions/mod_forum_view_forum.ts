/*
 * Builds the view function for forums, with forumid as the id parameter.
 */
import { forums } from '../content/activities/forum';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(forums, 'forumid');

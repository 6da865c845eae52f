/*
 * Builds the view function for folders, with folderid as the id parameter.
 */
import { folders } from '../content/activities/folder';
import { defineViewFunction } from '../kit/view-function';

export default defineViewFunction(folders, 'folderid');

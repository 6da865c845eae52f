import { defineActivityType } from '../../kit/activities';

/** Files in folders: its `files`, each with a `filepath`. */
export const folders = defineActivityType('folder', { plural: 'Folders' });

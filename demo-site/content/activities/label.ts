import { defineActivityType } from '../../kit/activities';

/** A text on the course page: its `intro`. */
export const labels = defineActivityType('label', { plural: 'Text and media areas' });

import { defineActivityType } from '../../kit/activities';

export const choices = defineActivityType('choice', { plural: 'Choices' });

import { defineActivityType, type Activity } from '../../kit/activities';

export interface Assignment extends Activity {
    duedate: number;
}

export const assignments = defineActivityType<Assignment>('assign', {
    plural: 'Assignments',
    completionRule: () => ({ done: false, description: 'Make a submission' }),
    dates: ({ duedate }) => (duedate ? [{ label: 'Due:', timestamp: duedate, dataid: 'duedate' }] : []),
});

import { defineActivityType, type Activity } from '../../kit/activities';

export interface Quiz extends Activity {
    timeopen: number;
    timeclose: number;
}

export const quizzes = defineActivityType<Quiz>('quiz', {
    plural: 'Quizzes',
    dates: ({ timeopen, timeclose }) => [
        ...(timeopen ? [{ label: 'Opened:', timestamp: timeopen, dataid: 'timeopen' }] : []),
        ...(timeclose ? [{ label: 'Closes:', timestamp: timeclose, dataid: 'timeclose' }] : []),
    ],
});

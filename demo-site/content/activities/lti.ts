import { type Activity, defineActivityType } from '../../kit/activities';

export interface ExternalTool extends Activity {
    /** Address of the tool. */
    toolurl: string;
}

export const tools = defineActivityType<ExternalTool>('lti', { plural: 'External tools' });

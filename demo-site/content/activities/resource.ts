import { RESOURCE_DISPLAY } from '../../../src/core/site-protocol/modules';
import { defineActivityType, type Activity } from '../../kit/activities';

export interface Resource extends Activity {
    display?: number;
}

/** A file to open or to keep: the first one of its `files`. */
export const resources = defineActivityType<Resource>('resource', {
    plural: 'Files',
    moduleData: ({ display }) => ({
        customdata: JSON.stringify({ display: display ?? RESOURCE_DISPLAY.AUTO }),
    }),
});

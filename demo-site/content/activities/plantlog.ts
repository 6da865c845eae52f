/*
 * Defines an activity type whose single example exists only on a site with plug-ins.
 */
import { defineActivityType, type Activity } from '../../kit/activities';
import { COURSES } from '../courses';

/** A type that the app knows only by a plug-in. */
export interface PlantLog extends Activity {
    plants: string[];
}

export const plantLogs = defineActivityType<PlantLog>('plantlog', { plural: 'Plant logs' });

// The rows depend on the site's options: without `hasPlugins` the list is empty, though the type
// itself stays defined.
plantLogs.add(({ hasPlugins }) =>
    hasPlugins
        ? [
              {
                  id: 1,
                  course: COURSES.wetlands,
                  section: 2,
                  position: 0,
                  name: 'Plants of the field day',
                  plants: ['Common reed', 'Yellow iris'],
              },
          ]
        : [],
);

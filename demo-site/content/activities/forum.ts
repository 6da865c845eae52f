import { defineActivityType, type Activity } from '../../kit/activities';

export interface Forum extends Activity {
    /** "news" is the announcements of a course, "social" the whole of a social course. */
    type: 'news' | 'social' | 'general' | 'eachuser' | 'qanda' | 'blog' | 'single';
}

export const forums = defineActivityType<Forum>('forum', { plural: 'Forums' });

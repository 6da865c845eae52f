/*
 * Registers picture files for users and courses, each tied to the context of its owner. For users
 * the assets folder decides: a picture exists if an SVG is named after the username. For courses
 * the image field of the row decides.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { daysAgo } from '../kit/clock';
import { contextId } from '../kit/contexts';
import { courses } from './courses';
import { defineFiles } from './files';

/**
 * Resolved from the folder of this module, so the lookup doesn't depend on where the process was
 * started.
 */
const PEOPLE = join(import.meta.dirname, 'assets/people');

// Some people have a picture, some don't. The app shows initials for them.
defineFiles(site =>
    site.users.all
        .filter(({ username }) => existsSync(join(PEOPLE, `${username}.svg`)))
        .map(({ id, username }) => ({
            contextid: contextId('user', id),
            component: 'user',
            filearea: 'icon',
            filepath: '/tavisk/',
            filename: 'f1.svg',
            timemodified: daysAgo(90),
            content: `people/${username}.svg`,
        })),
);

// A course without an image yields an empty array, which flatMap drops. The filename is what
// follows the last slash, while content keeps the whole path: an image of a/b.svg is stored under
// the name b.svg.
defineFiles(site =>
    site.rows(courses).all.flatMap(({ id, image }) =>
        image
            ? [
                  {
                      contextid: contextId('course', id),
                      component: 'course',
                      filearea: 'overviewfiles',
                      filepath: '/',
                      filename: image.replace(/^.*\//, ''),
                      timemodified: daysAgo(90),
                      content: image,
                  },
              ]
            : [],
    ),
);

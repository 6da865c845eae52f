/*
 * Says what can be found under a tag in two areas, people and courses. Each area is defined by two
 * functions: the first collects the items with their tags and whatever is needed to show them, the
 * second turns the items found into HTML. Tags of people come from their interests, those of
 * courses from the table below.
 */
import { getPictureUrl } from '../kit/people';
import { canAccessCourse } from '../kit/access';
import { defineTagArea } from '../kit/tags';
import { categories, COURSES, courses, multilang, SITE_HOME_ID } from './courses';
import { fullName } from './people';

export const TAG_COLLECTIONS = [
    { id: 1, name: 'Default collection', isdefault: true },
    { id: 2, name: multilang('Library', 'Bibliothek'), isdefault: false },
];

/**
 * Courses that are missing here count as having no tags.
 */
const COURSE_TAGS: Record<number, string[]> = {
    [COURSES.wetlands]: ['Birds', 'Ecology', 'Field work'],
    [COURSES.weather]: ['Climate', 'Field work'],
    [COURSES.birds]: ['Birds', 'Field work'],
    [COURSES.photography]: ['Birds'],
    [COURSES.piano]: ['Practice'],
};

// Interests are one HTML string with commas between them. Markup goes first, then the ampersand is
// decoded, and empty parts are dropped: "<p>Birds, Tea &amp; cake,</p>" gives "Birds" and "Tea &
// cake".
defineTagArea(
    'core/user',
    ({ site }) =>
        site.users.all.map(user => ({
            user,
            tags: user.interests
                .replace(/<[^>]+>/g, '')
                .replaceAll('&amp;', '&')
                .split(',')
                .map(interest => interest.trim())
                .filter(Boolean),
            picture: getPictureUrl(site, user),
            url: `${site.url}/user/view.php?id=${user.id}`,
        })),
    people =>
        `<ul class="inline-list">${people
            .map(
                ({ user, picture, url }) => `<li><a href="${url}"><img src="${picture}" alt="${fullName(user)}"></a>
                    <a href="${url}">${fullName(user)}</a></li>`,
            )
            .join('')}</ul>`,
);

// The courses are filtered by what the asking user can access, so a tag does not list a course
// that is closed to them. The site home is left out as it is no real course.
defineTagArea(
    'core/course',
    ({ site, user }) =>
        site
            .rows(courses)
            .all.filter(({ id }) => id !== SITE_HOME_ID && canAccessCourse(site, user, id))
            .map(course => ({
                course,
                tags: COURSE_TAGS[course.id] ?? [],
                category: site.rows(categories).get(course.category),
                url: site.url,
            })),
    found =>
        found
            .map(
                ({ course, category, url }) => `<div class="coursebox" data-courseid="${course.id}">
                    <h3 class="coursename"><a href="${url}/course/view.php?id=${course.id}">${course.fullname}</a></h3>
                    <div class="coursecat">Category: <a href="${url}/course/index.php?categoryid=${category.id}">${category.name}</a></div>
                </div>`,
            )
            .join(''),
);

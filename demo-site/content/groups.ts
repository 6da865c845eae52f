/*
 * Sets up the groups of four courses, each with the ids of its members. Other content refers to
 * groups by id: the forums use 1 and 2, so these must keep their numbers.
 */
import { defineTable } from '../kit/table';
import { COURSES, multilang } from './courses';
import { AUDIENCE_IDS, STUDENT_ID } from './people';

/** People of a course who work together. */
export interface Group {
    id: number;
    course: number;
    name: string;
    members: number[];
}

/**
 * The two slices part the audience without gap or overlap: index 24 is in the first row, 25 on the
 * balcony. Somebody can be in two groups of a course, as the student is in the weather course.
 */
export const groups = defineTable<Group>('groups', () => [
    { id: 1, course: COURSES.wetlands, name: multilang('Herons', 'Reiher'), members: [STUDENT_ID, 4, 6, 7] },
    { id: 2, course: COURSES.wetlands, name: '<em>Otters</em>', members: [9, 10, 12, 13] },
    { id: 3, course: COURSES.weather, name: 'Tuesday', members: [STUDENT_ID, 5, 8] },
    { id: 4, course: COURSES.weather, name: 'Thursday', members: [STUDENT_ID, 10, 11] },
    { id: 5, course: COURSES.german, name: multilang('Kitchen table', 'Küchentisch'), members: [STUDENT_ID, 4] },
    { id: 6, course: COURSES.german, name: multilang('Window table', 'Fenstertisch'), members: [6, 7, 9] },
    { id: 7, course: COURSES.lectures, name: 'First row', members: AUDIENCE_IDS.slice(0, 25) },
    { id: 8, course: COURSES.lectures, name: 'Balcony', members: AUDIENCE_IDS.slice(25) },
]);

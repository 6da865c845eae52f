/*
 * Lists the lessons of the requested courses, described like a single lesson but without a
 * password.
 */
import { lessons } from '../content/activities/lesson';
import { defineInstancesFunction } from '../kit/instances-function';
import { describeLesson, lessonFields } from '../kit/lessons/records';

export default defineInstancesFunction(lessons, 'lessons', lessonFields, (lesson, call) =>
    describeLesson(lesson, call),
);

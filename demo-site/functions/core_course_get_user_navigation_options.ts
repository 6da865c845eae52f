/*
 * Hands the asked courses to describeOptions with two lists of option names, one for members and a
 * shorter one for teachers.
 */
import { courseOptionsAnswer, describeOptions } from '../kit/course-options';
import { defineFunction } from '../kit/function';
import { int, list } from '../kit/types';

const FOR_MEMBERS = ['participants', 'grades', 'competencies', 'badges', 'blogs', 'search', 'tags', 'calendar'];
const FOR_TEACHERS = ['notes'];

export default defineFunction({
    parameters: { courseids: list(int()) },
    answer: courseOptionsAnswer,
    run: ({ courseids }, call) => describeOptions(call, courseids, FOR_MEMBERS, FOR_TEACHERS),
});

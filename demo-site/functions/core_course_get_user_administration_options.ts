/*
 * Hands the asked courses to describeOptions with an empty list for members, so the options here
 * are all named in the teachers' list.
 */
import { courseOptionsAnswer, describeOptions } from '../kit/course-options';
import { defineFunction } from '../kit/function';
import { int, list } from '../kit/types';

const FOR_TEACHERS = ['update', 'filters', 'reports', 'backup', 'restore', 'gradebook', 'outcomes', 'editcompletion'];

export default defineFunction({
    parameters: { courseids: list(int()) },
    answer: courseOptionsAnswer,
    run: ({ courseids }, call) => describeOptions(call, courseids, [], FOR_TEACHERS),
});

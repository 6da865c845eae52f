import type { Group } from '../content/groups';
import { int, list, text } from './types';

export const groupList = list({
    id: int(),
    name: text(),
    description: text(),
    descriptionformat: int(),
    idnumber: text(),
    courseid: int(),
});

export const describeGroup = ({ id, course, name }: Group) => ({
    id,
    name,
    description: '',
    descriptionformat: 1,
    idnumber: '',
    courseid: course,
});

/*
 * Gives the field types for a list of groups and turns a stored group into one entry of it, with
 * its description and idnumber left empty.
 */
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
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
    descriptionformat: CoreTextFormat.FORMAT_HTML,
    idnumber: '',
    courseid: course,
});

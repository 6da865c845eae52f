/*
 * Answers with folders by course, adding display fields through the shared builder. Of these only
 * timemodified comes from the folder, with 0 when it has none.
 */
import { folders } from '../content/activities/folder';
import { defineInstancesFunction } from '../kit/instances-function';
import { int } from '../kit/types';

export default defineInstancesFunction(
    folders,
    'folders',
    { revision: int(), timemodified: int(), display: int(), showexpanded: int(), showdownloadfolder: int() },
    ({ timemodified }) => ({
        revision: 1,
        timemodified: timemodified ?? 0,
        display: 0,
        showexpanded: 1,
        showdownloadfolder: 1,
    }),
);

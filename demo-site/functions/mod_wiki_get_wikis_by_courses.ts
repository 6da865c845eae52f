/*
 * Describes the wikis of courses by handing the shared instances function the rows, the answer's
 * key, the extra fields and a mapper for them.
 */
import { wikis } from '../content/activities/wiki';
import { defineInstancesFunction } from '../kit/instances-function';
import { bool, int, text } from '../kit/types';

/**
 * A wiki without timemodified reports 0 for both times, as the fields are required.
 */
export default defineInstancesFunction(
    wikis,
    'wikis',
    {
        timecreated: int(),
        timemodified: int(),
        firstpagetitle: text(),
        wikimode: text(),
        defaultformat: text(),
        forceformat: int(),
        cancreatepages: bool(),
    },
    wiki => ({
        timecreated: wiki.timemodified ?? 0,
        timemodified: wiki.timemodified ?? 0,
        firstpagetitle: wiki.firstpagetitle,
        wikimode: wiki.isIndividual ? 'individual' : 'collaborative',
        ...{ defaultformat: 'html', forceformat: 1, cancreatepages: true },
    }),
);

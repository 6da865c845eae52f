import { DATA_TEMPLATES } from '../../src/core/site-protocol/data';
import { RATING_AGGREGATES } from '../../src/core/site-protocol/rating';
import { databases } from '../content/activities/data';
import { defineInstancesFunction } from '../kit/instances-function';
import { bool, int, text } from '../kit/types';

const templates = Object.fromEntries(Object.values(DATA_TEMPLATES).map(name => [name, text().optional()]));

export default defineInstancesFunction(
    databases,
    'databases',
    {
        comments: bool(),
        approval: bool(),
        manageapproved: bool(),
        timeavailablefrom: int(),
        timeavailableto: int(),
        assessed: int(),
        scale: int(),
        ...templates,
    },
    ({ approval, comments, rated, templates: own, timeclose = 0, timeopen = 0 }) => ({
        comments: !!comments,
        approval: !!approval,
        manageapproved: true,
        timeavailablefrom: timeopen,
        timeavailableto: timeclose,
        assessed: rated ? RATING_AGGREGATES.AVERAGE : 0,
        scale: rated ?? 0,
        ...own,
    }),
);

/*
 * Lists the IMS content packages of the requested courses; a package without a change time reports
 * 0, the rest is fixed.
 */
import { packages } from '../content/activities/imscp';
import { defineInstancesFunction } from '../kit/instances-function';
import { int, text } from '../kit/types';

export default defineInstancesFunction(
    packages,
    'imscps',
    { revision: int(), keepold: int(), structure: text(), timemodified: int() },
    ({ timemodified }) => ({ revision: 1, keepold: 1, structure: '', timemodified: timemodified ?? 0 }),
);

/*
 * Describes resources through the shared instances function, with automatic display and a time of
 * 0 where a resource sets none. The display options are a serialized PHP array with printintro set
 * to 1.
 */
import { RESOURCE_DISPLAY } from '../../src/core/site-protocol/modules';
import { resources } from '../content/activities/resource';
import { defineInstancesFunction } from '../kit/instances-function';
import { int, text } from '../kit/types';

export default defineInstancesFunction(
    resources,
    'resources',
    { display: int(), displayoptions: text(), revision: int(), timemodified: int() },
    ({ display, timemodified }) => ({
        display: display ?? RESOURCE_DISPLAY.AUTO,
        displayoptions: 'a:1:{s:10:"printintro";i:1;}',
        revision: 1,
        timemodified: timemodified ?? 0,
    }),
);

/*
 * Describes URL activities through the shared instances function, with automatic display and a
 * time of 0 where an activity sets none. Display options and parameters are serialized PHP arrays,
 * the second one empty.
 */
import { RESOURCE_DISPLAY } from '../../src/core/site-protocol/modules';
import { urls } from '../content/activities/url';
import { defineInstancesFunction } from '../kit/instances-function';
import { int, text } from '../kit/types';

export default defineInstancesFunction(
    urls,
    'urls',
    { externalurl: text(), display: int(), displayoptions: text(), parameters: text(), timemodified: int() },
    ({ externalurl, display, timemodified }) => ({
        externalurl,
        display: display ?? RESOURCE_DISPLAY.AUTO,
        displayoptions: 'a:1:{s:10:"printintro";i:1;}',
        parameters: 'a:0:{}',
        timemodified: timemodified ?? 0,
    }),
);

/*
 * Builds the pages answer from the pages table and adds four fields to each entry. Format, display
 * options and revision are the same for each page; a missing modification time becomes 0.
 */
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import { pages } from '../content/activities/page';
import { defineInstancesFunction } from '../kit/instances-function';
import { int, text } from '../kit/types';

/**
 * The display options are in PHP's serialized form, where each length must match its text, such as
 * 10 for printintro.
 */
export default defineInstancesFunction(
    pages,
    'pages',
    { contentformat: int(), displayoptions: text(), revision: int(), timemodified: int() },
    ({ timemodified }) => ({
        contentformat: CoreTextFormat.FORMAT_HTML,
        displayoptions: 'a:2:{s:10:"printintro";s:1:"1";s:17:"printlastmodified";s:1:"1";}',
        revision: 1,
        timemodified: timemodified ?? 0,
    }),
);

/*
 * Lists books by course and fills in what a book leaves unset: numbered chapters, image navigation
 * and a modification time of 0. Custom titles, revision and creation time are the same for every
 * book.
 */
import { BookNavStyle, BookNumbering } from '../../src/core/site-protocol/book';
import { books } from '../content/activities/book';
import { defineInstancesFunction } from '../kit/instances-function';
import { int } from '../kit/types';

export default defineInstancesFunction(
    books,
    'books',
    {
        numbering: int(),
        navstyle: int(),
        customtitles: int(),
        revision: int(),
        timecreated: int(),
        timemodified: int(),
    },
    ({ numbering, navstyle, timemodified }) => ({
        numbering: numbering ?? BookNumbering.NUMBERS,
        navstyle: navstyle ?? BookNavStyle.IMAGE,
        customtitles: 0,
        revision: 1,
        timecreated: 0,
        timemodified: timemodified ?? 0,
    }),
);

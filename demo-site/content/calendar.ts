/*
 * Holds the events that people have written, for the college catalogue; other catalogues get none.
 * All start times are worked out from today, so the calendar has past and coming events whenever
 * it is opened. One helper turns a day and an hour into seconds, another fills in the fields that
 * an event does not name.
 */
import { AddonCalendarEventType as Type } from '../../src/core/site-protocol/calendar';
import { daysAgo } from '../kit/clock';
import { defineTable } from '../kit/table';
import { COURSES, multilang, SITE_HOME_ID } from './courses';
import { STUDENT_ID, TEACHER_ID } from './people';

/** An event that somebody has written. Those of activities come from their dates. */
export interface CalendarEvent {
    id: number;
    name: string;
    /** HTML */
    description: string;
    type: Type;
    user: number;
    /** 0 for events of no course. */
    course: number;
    category: number;
    group: number;
    location: string;
    /** Seconds. */
    start: number;
    /**
     * Seconds, like the start; 0 for an event that has no length.
     */
    duration: number;
    modified: number;
    /** What the events of a series share. */
    series: number;
}

const HOUR = 3600;
/**
 * Good for lengths. To move a date, use at, since a day on which the clock changes does not have
 * 24 hours.
 */
const DAY = 24 * HOUR;

/** A time of a day near today, in seconds. */
function at(days: number, hour: number, minute = 0): number {
    // Moves the calendar day first and then sets the local hour, so 19:00 stays 19:00 across a
    // change of the clock. setDate carries over the end of a month: 3 days after 30 April is 3
    // May.
    const date = new Date();
    date.setDate(date.getDate() + days);
    date.setHours(hour, minute, 0, 0);

    // Seconds and milliseconds were set to 0, so the division leaves a whole number.
    return date.getTime() / 1000;
}

/**
 * The weekly event runs from 12 days ago to 121 days ahead: weeks 0 and 1 are past, week 2 is in 2
 * days. It takes the ids 20 to 39, which other events must not use.
 */
export const calendarEvents = defineTable<CalendarEvent>('event', ({ settings }) =>
    settings.catalogue === 'college'
        ? [
              event(1, 'College open day', Type.SITE, at(5, 10), {
                  description: '<p>Soup, music, and <b>every door open</b>.</p>',
                  location: 'Main hall &amp; garden',
                  duration: 6 * HOUR,
                  course: SITE_HOME_ID,
                  user: 1,
              }),
              event(2, multilang('Field day', 'Feldtag'), Type.COURSE, at(3, 9, 30), {
                  description: '<p>Bring boots. The bus leaves on time.</p>',
                  location: 'Gate of the north marsh',
                  duration: 7 * HOUR,
                  course: COURSES.wetlands,
              }),
              event(3, 'Camp at the coast', Type.COURSE, at(9, 16), { duration: 2 * DAY, course: COURSES.weather }),
              event(4, 'Herons meet', Type.GROUP, at(1, 17), { course: COURSES.wetlands, group: 1, duration: HOUR }),
              event(5, 'Sciences: evening of posters', Type.CATEGORY, at(12, 18), { category: 1, duration: 3 * HOUR }),
              event(6, 'Return the binoculars', Type.USER, at(0, 20), { user: STUDENT_ID }),
              event(7, 'Mark the bird lists', Type.USER, at(2, 8), { user: TEACHER_ID }),
              // Weekly, also across a change of the clock.
              ...Array.from({ length: 20 }, (_, week) =>
                  event(20 + week, 'German: speak for an hour', Type.COURSE, at(week * 7 - 12, 19), {
                      course: COURSES.german,
                      duration: HOUR,
                      series: 20,
                  }),
              ),
          ]
        : [],
);

/**
 * Fields in "other" win over the defaults. An event that names no user belongs to the teacher, so
 * one of the student has to say so.
 */
function event(id: number, name: string, type: Type, start: number, other: Partial<CalendarEvent> = {}): CalendarEvent {
    return {
        id,
        name,
        description: '',
        type,
        user: TEACHER_ID,
        course: 0,
        category: 0,
        group: 0,
        location: '',
        start,
        duration: 0,
        modified: daysAgo(8),
        series: 0,
        ...other,
    };
}

/*
 * Holds the skills, the plans that people follow to learn them, and how well they do. The other
 * tables point to a competency by its id: plans and courses say where it is wanted, ratings say
 * which step somebody has reached, and evidence says why. Nothing derives one table from another,
 * so a change of a grade or an id has to be carried through by hand.
 */
import { PLAN_STATUS, USER_COMPETENCY_STATUS } from '../../src/core/site-protocol/competency';
import { getModuleId } from '../kit/activities';
import { daysAgo, daysAhead } from '../kit/clock';
import { defineTable } from '../kit/table';
import { COURSES, courses, multilang } from './courses';
import { STUDENT_ID, TEACHER_ID } from './people';

/**
 * Competencies form a tree through parent: 2 and 3 lie below 1, while 4 and 5 stand at the top.
 */
export interface Competency {
    id: number;
    shortname: string;
    idnumber: string;
    /** HTML */
    description: string;
    /** 0 for one at the top. */
    parent: number;
    /**
     * Ids of others that belong with it. Both sides have to name each other, as 2 and 3 do; the
     * link back is not worked out.
     */
    related: number[];
}

export interface LearningPlan {
    id: number;
    name: string;
    /** HTML */
    description: string;
    user: number;
    status: (typeof PLAN_STATUS)[keyof typeof PLAN_STATUS];
    /**
     * 0 for a plan without a date, as in the finished plan of the first year.
     */
    duedate: number;
    template?: string;
    /**
     * Ids of competencies. The same one may be in several plans: 3 is in all three plans of the
     * college.
     */
    competencies: number[];
}

export interface CourseCompetency {
    id: number;
    course: number;
    competency: number;
    /** Module ids of the activities that teach it. */
    activities: number[];
    /** What completing the course does. */
    outcome: string;
}

/** How well somebody does: in a course, or on the whole. */
export interface Rating {
    id: number;
    user: number;
    competency: number;
    /**
     * Missing when the rating is for the whole and not for one course. One person can have both
     * for the same competency, as ratings 1 and 4 show, so a search for the overall one must check
     * that this is empty.
     */
    course?: number;
    /** Step of `SCALE`, from 1 on. */
    grade: number;
    /**
     * Given with the overall ratings and left out of those for a course.
     */
    status?: number;
}

/**
 * Comes in two forms. Either identifier names a text and parameter goes with it, as in 1 and 2, or
 * both are empty and description holds what somebody wrote, as in 3.
 */
export interface Evidence {
    id: number;
    user: number;
    competency: number;
    /** Name of a text of the site; empty when somebody has written one. */
    identifier: string;
    parameter: string;
    /** HTML */
    description?: string;
    note?: string;
    /**
     * A step of SCALE, if this evidence gave one. Evidence 1 has 3, the same as ratings 1 and 4;
     * keep them alike when changing one.
     */
    grade?: number;
    /**
     * Missing where nobody wrote it, as for the completed activity in evidence 2.
     */
    author?: number;
    timecreated: number;
}

export const FRAMEWORK = { id: 1, name: 'Field skills' };
/**
 * Grades count from 1 and this array from 0, so grade 3 is SCALE[2], "On my own". New steps in
 * front would change the meaning of every stored grade and of PROFICIENT_GRADE.
 */
export const SCALE = ['Not yet', 'With help', 'On my own', 'Shows others'];

/** From this step on somebody counts as proficient. */
export const PROFICIENT_GRADE = 3;

/**
 * Not filtered by catalogue, so plans, ratings and evidence can refer to any of these ids on any
 * site.
 */
export const competencies = defineTable<Competency>('competency', () => [
    {
        id: 1,
        shortname: multilang('Observing', 'Beobachten'),
        idnumber: 'OBS',
        description: '<p>Standing still is the first skill.</p>',
        parent: 0,
        related: [],
    },
    {
        id: 2,
        shortname: 'Telling birds apart',
        idnumber: 'OBS-1',
        description: '<p>By shape, by <strong>call</strong>, and by what they do when you sneeze.</p>',
        parent: 1,
        related: [3],
    },
    {
        id: 3,
        shortname: 'Keeping field notes',
        idnumber: 'OBS-2',
        description: '<p>Date, place, weather, and only then the bird.</p>',
        parent: 1,
        related: [2],
    },
    {
        id: 4,
        shortname: 'Reading soil & water',
        idnumber: 'SOIL-1',
        description: '<p>What the mud says about last winter.</p>',
        parent: 0,
        related: [],
    },
    {
        id: 5,
        shortname: 'Playing by heart',
        idnumber: 'PLAY-1',
        description: '<p>Close the book. Begin.</p>',
        parent: 0,
        related: [],
    },
]);

/**
 * Each catalogue has its own list, and id 1 stands for a different plan in each. Plan 3 is a draft
 * of user 4, not of the student, and gives a case of somebody else's plan.
 */
export const learningPlans = defineTable<LearningPlan>('competency_plan', site =>
    site.settings.catalogue === 'college'
        ? [
              {
                  id: 1,
                  name: 'Ready for the <em>field season</em>',
                  description: '<p>Three things to be good at before April.</p>',
                  user: STUDENT_ID,
                  status: PLAN_STATUS.ACTIVE,
                  duedate: daysAhead(90),
                  template: 'Field assistants',
                  competencies: [2, 3, 4],
              },
              {
                  id: 2,
                  name: 'First year',
                  description: '',
                  user: STUDENT_ID,
                  status: PLAN_STATUS.COMPLETE,
                  duedate: 0,
                  competencies: [3],
              },
              {
                  id: 3,
                  name: 'Ready for the field season',
                  description: '',
                  user: 4,
                  status: PLAN_STATUS.DRAFT,
                  duedate: daysAhead(90),
                  competencies: [2, 3],
              },
          ]
        : [
              {
                  id: 1,
                  name: 'One piece without the book',
                  description: '',
                  user: STUDENT_ID,
                  status: PLAN_STATUS.ACTIVE,
                  duedate: 0,
                  competencies: [5],
              },
          ],
);

/**
 * Rows for courses that the site lacks are dropped at the end, and the others keep their ids. The
 * module ids are looked up before that, also for rows that are then dropped.
 */
export const courseCompetencies = defineTable<CourseCompetency>('competency_coursecomp', site =>
    [
        {
            id: 1,
            course: COURSES.wetlands,
            competency: 2,
            activities: [getModuleId('page', 2), getModuleId('resource', 4)],
            outcome: 'Attach evidence',
        },
        { id: 2, course: COURSES.wetlands, competency: 4, activities: [getModuleId('page', 3)], outcome: 'Complete' },
        { id: 3, course: COURSES.birds, competency: 2, activities: [], outcome: 'Do nothing' },
        { id: 4, course: COURSES.piano, competency: 5, activities: [], outcome: 'Do nothing' },
    ].filter(({ course }) => site.rows(courses).find(course)),
);

/**
 * Measured against PROFICIENT_GRADE, the student is proficient in 2 and 3 with grades 3 and 4.
 * Competency 4 has grade 2 and is still in review, and user 4 falls short in the wetlands course.
 */
export const ratings = defineTable<Rating>('competency_usercomp', () => [
    { id: 1, user: STUDENT_ID, competency: 2, grade: 3, status: USER_COMPETENCY_STATUS.IDLE },
    { id: 2, user: STUDENT_ID, competency: 3, grade: 4, status: USER_COMPETENCY_STATUS.IDLE },
    { id: 3, user: STUDENT_ID, competency: 4, grade: 2, status: USER_COMPETENCY_STATUS.IN_REVIEW },
    { id: 4, user: STUDENT_ID, competency: 2, course: COURSES.wetlands, grade: 3 },
    { id: 5, user: 4, competency: 2, course: COURSES.wetlands, grade: 2 },
]);

/**
 * All three belong to the student: two for competency 2, one for 3. Competency 4 has a rating but
 * no evidence, which gives the case of an empty list.
 */
export const evidence = defineTable<Evidence>('competency_evidence', () => [
    {
        id: 1,
        user: STUDENT_ID,
        competency: 2,
        identifier: 'evidence_manualoverrideincourse',
        parameter: 'Wetland Ecology',
        note: 'Eleven species in one hour, and only one wrong.',
        grade: 3,
        author: TEACHER_ID,
        timecreated: daysAgo(6),
    },
    {
        id: 2,
        user: STUDENT_ID,
        competency: 2,
        identifier: 'evidence_coursemodulecompleted',
        parameter: 'Three tests for a <strong>wetland</strong>',
        timecreated: daysAgo(10),
    },
    {
        id: 3,
        user: STUDENT_ID,
        competency: 3,
        identifier: '',
        parameter: '',
        description: '<p>Brought the notebooks of two summers.</p>',
        author: STUDENT_ID,
        timecreated: daysAgo(80),
    },
]);

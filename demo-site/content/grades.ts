import { defineTable } from '../kit/table';

/** What somebody got for an activity. */
export interface Grade {
    id: number;
    cmid: number;
    user: number;
    /** Null: not graded yet. */
    grade: number | null;
    /** HTML */
    feedback: string;
    timemodified: number;
}

export const grades = defineTable<Grade>('grade_grades');

/** What somebody got for an outcome of an activity: the place on its scale, counted from 1. */
export const outcomeGrades = defineTable<{ id: number; cmid: number; user: number; item: number; value: number }>(
    'grade_outcomes',
);

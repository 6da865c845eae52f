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

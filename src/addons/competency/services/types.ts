import type { UserSummary } from '@core/features/user/services/types';

export interface CompetencyRecord {
    id: number;
    shortname: string;
    idnumber?: string;

    /** Markup. */
    description?: string;
    competencyframeworkid?: number;
}

/** How well somebody does, anywhere: on the whole, in a course, or when a plan was completed. */
export interface CompetencyRating {
    competencyid: number;
    userid: number;

    /** One of `USER_COMPETENCY_STATUS`; only of the rating on the whole. */
    status?: number;

    /** Step of the scale; null for none yet. */
    grade?: number | null;
    gradename?: string;
    proficiency?: boolean | null;
    proficiencyname?: string;

    // Added by the app.
    statusname?: string;
}

export interface LearningPlan {
    id: number;
    name: string;

    /** Markup. */
    description?: string;
    userid: number;

    /** One of `PLAN_STATUS`. */
    status: number;

    /** Seconds; 0 for none. */
    duedate?: number;
    template?: { shortname: string };
}

export interface LearningPlansReply {
    plans: LearningPlan[];
}

export interface PlanCompetencyItem {
    competency: CompetencyRecord;

    /** Missing in a completed plan, which keeps the rating of that day. */
    usercompetency?: CompetencyRating;
    usercompetencyplan?: CompetencyRating;
}

export interface LearningPlanReply {
    plan: LearningPlan;
    competencies: PlanCompetencyItem[];
    competencycount: number;
    proficientcompetencycount: number;
    proficientcompetencypercentage: number;
}

/** Something that speaks for a rating. */
export interface CompetencyEvidence {
    id: number;

    /** Of one of the site's own texts, or empty. */
    descidentifier?: string;
    desca?: string;

    /** Markup. */
    description?: string;

    /** What somebody has written about it. */
    note?: string | null;
    url?: string | null;
    gradename?: string;
    actionuser?: UserSummary;

    /** Seconds. */
    timecreated?: number;
}

/** Where a competency sits on the site. */
export interface CompetencyPath {
    ancestors: { id: number; name: string }[];
    framework: { id: number; name: string };
    pluginbaseurl: string;
    pagecontextid: number;
}

export interface UserCompetencySummaryRecord {
    user: UserSummary;
    competency: {
        competency: CompetencyRecord;
        comppath: CompetencyPath;
        relatedcompetencies?: CompetencyRecord[];
    };
    usercompetency?: CompetencyRating;
    usercompetencyplan?: CompetencyRating;
    usercompetencycourse?: CompetencyRating;
    evidence: CompetencyEvidence[];
}

export interface CompetencyInPlanReply {
    plan: LearningPlan;
    usercompetencysummary: UserCompetencySummaryRecord;
}

export interface CompetencyCourseModule {
    id: number;
    name: string;
    url?: string;
    iconurl?: string;
}

export interface CompetencyInCourseReply {
    coursemodules: CompetencyCourseModule[];
    plans?: LearningPlan[];
    usercompetencysummary: UserCompetencySummaryRecord;
}

export type CompetencySummaryReply = UserCompetencySummaryRecord;

export interface CourseCompetencyItem {
    competency: CompetencyRecord;
    coursemodules?: CompetencyCourseModule[];
    usercompetencycourse?: CompetencyRating;

    /** What completing the course does; one of them is selected. */
    ruleoutcomeoptions?: { text: string; selected: boolean }[];
}

export interface CourseCompetenciesReply {
    competencies: CourseCompetencyItem[];
    settings?: { pushratingstouserplans: boolean };
    statistics?: {
        competencycount: number;
        proficientcompetencycount: number;
        proficientcompetencypercentage: number;
        canmanagecoursecompetencies: boolean;
        leastproficient: CompetencyRecord[];
    };
}

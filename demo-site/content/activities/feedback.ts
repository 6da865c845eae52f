import { type Activity, defineActivityType, describeOpening } from '../../kit/activities';
import { defineTable } from '../../kit/table';

/** A form that people fill in page by page. */
export interface Feedback extends Activity {
    items: FeedbackItem[];
    /** Nobody learns who has answered what. */
    anonymous?: boolean;
    /** People may answer again, and see their last answers then. */
    multiple?: boolean;
    timeopen?: number;
    timeclose?: number;
    /** HTML, and an address, for those who have finished. */
    pageaftersubmit?: string;
    siteaftersubmit?: string;
    /** Learners see what came out. */
    publishstats?: boolean;
}

/** A question, a text or a page break. Its id follows from its place. */
export interface FeedbackItem {
    typ: string;
    name?: string;
    presentation?: string;
    options?: string;
    required?: boolean;
    /** Shown only after this answer to the item at that place, counted from 1. */
    depends?: { on: number; value: string };
    otherdata?: string;
}

/** What somebody has answered, by item: the unfinished answers and each response that was handed in. */
export interface FeedbackResponse {
    id: number;
    feedback: number;
    user: number;
    isFinished: boolean;
    timemodified: number;
    values: Record<number, string>;
    /** The page that was answered last. */
    page: number;
}

const responseSources: (() => FeedbackResponse[])[] = [];

export const feedbackResponses = defineTable<FeedbackResponse>('feedback_completed', () =>
    responseSources.flatMap(source => source()),
);

/** Responses that are there from the start. */
export function addFeedbackResponses(source: () => FeedbackResponse[]): void {
    responseSources.push(source);
}

export const feedbacks = defineActivityType<Feedback>('feedback', {
    plural: 'Feedback',
    completionRule: (_rule, feedback, user, site) => ({
        done: !!site.rows(feedbackResponses).first({ feedback: feedback.id, user: user.id, isFinished: true }),
        description: 'Submit feedback',
    }),
    dates: ({ timeopen, timeclose }) => describeOpening(['timeopen', timeopen], ['timeclose', timeclose]),
    updates: (feedback, user, since, site) =>
        [true, false].flatMap(isFinished => {
            const changed = site
                .rows(feedbackResponses)
                .where({ feedback: feedback.id, user: user.id, isFinished })
                .filter(({ timemodified }) => timemodified > since);

            return changed.length
                ? [
                      {
                          name: isFinished ? 'attemptsfinished' : 'attemptsunfinished',
                          itemids: changed.map(({ id }) => id),
                      },
                  ]
                : [];
        }),
});

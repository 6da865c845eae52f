import { ReadingStrategy } from '@core/classes/site/types';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { LESSON_PAGE_BRANCHTABLE, TYPE_QUESTION, TYPE_STRUCTURE } from '@core/site-protocol/lesson';
import { type GradedAttempt, gradeAttempts, type LessonGrade } from '../judge/grade';
import { createPagesIndex } from '../judge/jumps';
import { calculateProgress } from '../judge/progress';
import { type JudgedAnswer, judgePage } from '../judge/tries';
import { AddonModLesson } from './lesson';
import { AddonModLessonOffline } from './lesson-offline';
import type {
    LessonAccessInfo,
    LessonPageAnswer,
    LessonPageData,
    LessonPageFields,
    LessonPagesIndex,
    LessonPossibleJumps,
    LessonRecord,
} from './types';

/** All that the device knows of the attempt that is being made: enough to judge the next answer, and to tell the grade. */
export class LessonRetakeState {
    /** By page. */
    private readonly answers = new Map<number, readonly LessonPageAnswer[]>();

    private constructor(
        readonly lesson: LessonRecord,
        readonly access: LessonAccessInfo,
        readonly pages: LessonPagesIndex,
        readonly jumps: LessonPossibleJumps,

        /** Answers to questions, the first ones first. */
        private readonly attempts: GradedAttempt[],

        /** Ids of the texts that were seen. */
        private readonly viewed: Set<number>,
    ) {}

    /** Reads what was stored before, or else asks the site. */
    static async read(
        lesson: LessonRecord,
        access: LessonAccessInfo,
        options: ActivityWsOptions & { password?: string },
    ): Promise<LessonRetakeState> {
        const readOptions = { ...options, readingStrategy: ReadingStrategy.PREFER_CACHE };
        const retake = access.attemptscount;
        const [pages, jumps, attempts, viewed, steps] = await Promise.all([
            AddonModLesson.getPages(lesson.id, readOptions),
            AddonModLesson.getPagesPossibleJumps(lesson.id, readOptions),
            AddonModLesson.getQuestionsAttemptsOnline(lesson.id, retake, readOptions),
            AddonModLesson.getContentPagesViewedOnline(lesson.id, retake, readOptions),
            AddonModLessonOffline.getRetakeAttempts(lesson.id, retake, options.siteId),
        ]);
        const state = new LessonRetakeState(
            lesson,
            access,
            createPagesIndex(pages),
            jumps,
            [...attempts, ...steps.filter(({ type }) => type === TYPE_QUESTION)],
            new Set([...viewed, ...steps.filter(({ type }) => type === TYPE_STRUCTURE)].map(({ pageid }) => pageid)),
        );

        if (lesson.custom) {
            await Promise.all(
                [...state.answered].map(async pageId => {
                    const { answers } = await AddonModLesson.getPageData(lesson.id, pageId, readOptions);
                    state.answers.set(pageId, answers);
                }),
            );
        }

        return state;
    }

    get answered(): Set<number> {
        return new Set(this.attempts.map(({ pageid }) => pageid));
    }

    countTries(pageId: number): number {
        return this.attempts.filter(({ pageid }) => pageid === pageId).length;
    }

    /** @param tries How often the question had been answered before. */
    judge(
        { page, answers }: LessonPageData,
        fields: LessonPageFields,
        tries = this.countTries(page!.id),
    ): JudgedAnswer {
        const { access, lesson, pages, jumps, answered } = this;
        const judged = { lesson, page: page!, answers, pages, jumps, answered };

        // Teachers only look.
        return judgePage({ ...judged, tries: access.canmanage ? 0 : tries }, fields);
    }

    /** The page was left with this result. */
    add({ page, answers }: LessonPageData, { answerid, correctanswer, userresponse }: JudgedAnswer): void {
        if (page!.type !== TYPE_QUESTION) {
            this.viewed.add(page!.id);

            return;
        }

        this.answers.set(page!.id, answers);
        this.attempts.push({
            pageid: page!.id,
            correct: correctanswer,
            answerid,
            useranswer: JSON.stringify(userresponse),
        });
    }

    /** Nothing where the lesson doesn't show it. */
    getProgress(): number | undefined {
        const { access, answered, lesson, pages, viewed } = this;

        return lesson.progressbar && !access.canmanage
            ? calculateProgress(pages, access.firstpageid, [...answered, ...viewed])
            : undefined;
    }

    getGrade(): LessonGrade {
        return gradeAttempts(this.lesson, this.attempts, this.pages, this.answers);
    }

    /** Whether the page tells how far the learner is: at texts, where a number of questions is asked for. */
    tellsGrade({ qtype }: { qtype: number }): boolean {
        return !this.access.canmanage && qtype === LESSON_PAGE_BRANCHTABLE && !!this.lesson.minquestions;
    }
}

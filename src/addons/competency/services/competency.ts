import { Injectable } from '@angular/core';
import { CoreSite } from '@core/classes/site/site';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreSites } from '@core/services/sites';
import { makeSingleton } from '@core/singletons/singletons';
import { PLAN_STATUS } from '@core/site-protocol/competency';
import { promiseWorks } from '@core/utils/promises';
import { isAllowedBySite } from '@core/utils/site-refusals';
import { areCompetenciesEnabled } from '../enabled';
import type {
    CompetencyInCourseReply,
    CompetencyInPlanReply,
    CompetencySummaryReply,
    CourseCompetenciesReply,
    LearningPlan,
    LearningPlanReply,
    LearningPlansReply,
} from './types';

const CACHE_KEY = 'zqaCompetency:';

/** Never answers with what is stored. */
const FROM_SITE: WSPreSets = { getFromCache: false, emergencyCache: false };

/** Reads learning plans and how well people do. Without a user, or with 0, it is about the one who is signed in. */
@Injectable({ providedIn: 'root' })
export class AddonCompetencyProvider {
    /** Of a learning plan. */
    static readonly STATUS_COMPLETE = PLAN_STATUS.COMPLETE;

    async allCompetenciesDisabled(siteId?: string): Promise<boolean> {
        return !areCompetenciesEnabled(await CoreSites.getSite(siteId));
    }

    /** Whether the site tells of competencies in the course, even if there are none. */
    async isPluginForCourseEnabled(courseId: number, siteId?: string): Promise<boolean> {
        return CoreSites.isLoggedIn() && promiseWorks(this.getCourseCompetencies(courseId, undefined, siteId));
    }

    /** Whether there is something in the course that the signed-in user may see of somebody. */
    async canViewUserCompetenciesInCourse(courseId: number, userId?: number, siteId?: string): Promise<boolean> {
        if (!CoreSites.isLoggedIn()) {
            return false;
        }

        const page = this.getCourseCompetenciesPage(courseId, siteId);
        if (!(await isAllowedBySite(page))) {
            return false;
        }

        const [first] = (await page).competencies;
        if (!first || (await this.isOwn(userId, siteId))) {
            return !!first;
        }

        return isAllowedBySite(this.getCompetencyInCourse(courseId, first.competency.id, userId, siteId));
    }

    async getLearningPlans(userId?: number, siteId?: string): Promise<LearningPlan[]> {
        const site = await CoreSites.getSite(siteId);
        const usedUserId = userId || site.getUserId();
        const { plans } = await site.read<LearningPlansReply>(
            'tool_lp_data_for_plans_page',
            { userid: usedUserId },
            { cacheKey: this.getLearningPlansCacheKey(usedUserId), updateFrequency: CoreSite.FREQUENCY_RARELY },
        );

        return plans;
    }

    async getLearningPlan(planId: number, siteId?: string): Promise<LearningPlanReply> {
        const site = await CoreSites.getSite(siteId);

        return site.read<LearningPlanReply>(
            'tool_lp_data_for_plan_page',
            { planid: planId },
            { cacheKey: this.getLearningPlanCacheKey(planId), updateFrequency: CoreSite.FREQUENCY_RARELY },
        );
    }

    async getCompetencyInPlan(planId: number, competencyId: number, siteId?: string): Promise<CompetencyInPlanReply> {
        const site = await CoreSites.getSite(siteId);

        return site.read<CompetencyInPlanReply>(
            'tool_lp_data_for_user_competency_summary_in_plan',
            { planid: planId, competencyid: competencyId },
            {
                cacheKey: this.getCompetencyInPlanCacheKey(planId, competencyId),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
            },
        );
    }

    async getCompetencyInCourse(
        courseId: number,
        competencyId: number,
        userId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<CompetencyInCourseReply> {
        const site = await CoreSites.getSite(siteId);
        const usedUserId = userId || site.getUserId();

        return site.read<CompetencyInCourseReply>(
            'tool_lp_data_for_user_competency_summary_in_course',
            { courseid: courseId, competencyid: competencyId, userid: usedUserId },
            {
                cacheKey: this.getCompetencyInCourseCacheKey(courseId, competencyId, usedUserId),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                ...(ignoreCache && FROM_SITE),
            },
        );
    }

    async getCompetencySummary(
        competencyId: number,
        userId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<CompetencySummaryReply> {
        const site = await CoreSites.getSite(siteId);
        const usedUserId = userId || site.getUserId();

        return site.read<CompetencySummaryReply>(
            'tool_lp_data_for_user_competency_summary',
            { competencyid: competencyId, userid: usedUserId },
            {
                cacheKey: this.getCompetencySummaryCacheKey(competencyId, usedUserId),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                typeExpected: 'record',
                ...(ignoreCache && FROM_SITE),
            },
        );
    }

    /** The competencies of a course, with the ratings of the signed-in user. */
    async getCourseCompetenciesPage(
        courseId: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<CourseCompetenciesReply> {
        const site = await CoreSites.getSite(siteId);

        return site.read<CourseCompetenciesReply>(
            'tool_lp_data_for_course_competencies_page',
            { courseid: courseId },
            {
                cacheKey: this.getCourseCompetenciesCacheKey(courseId),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                typeExpected: 'record',
                // Each course asks for it, if only to know whether there is a tab.
                isSecondary: true,
                ...(ignoreCache && FROM_SITE),
            },
        );
    }

    /** The same, with the ratings of anybody. */
    async getCourseCompetencies(
        courseId: number,
        userId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<CourseCompetenciesReply> {
        const reply = await this.getCourseCompetenciesPage(courseId, siteId, ignoreCache);
        if (await this.isOwn(userId, siteId)) {
            return reply;
        }

        const ratings = await Promise.all(
            reply.competencies.map(({ competency }) =>
                this.getCompetencyInCourse(courseId, competency.id, userId, siteId),
            ),
        );
        reply.competencies.forEach((item, index) => {
            item.usercompetencycourse = ratings[index].usercompetencysummary.usercompetencycourse;
        });

        return reply;
    }

    // Having stored answers read anew.

    async invalidateLearningPlans(userId?: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(this.getLearningPlansCacheKey(userId || site.getUserId()));
    }

    async invalidateLearningPlan(planId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(this.getLearningPlanCacheKey(planId));
    }

    async invalidateCompetencyInPlan(planId: number, competencyId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(this.getCompetencyInPlanCacheKey(planId, competencyId));
    }

    async invalidateCompetencyInCourse(
        courseId: number,
        competencyId: number,
        userId?: number,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(
            this.getCompetencyInCourseCacheKey(courseId, competencyId, userId || site.getUserId()),
        );
    }

    async invalidateCompetencySummary(competencyId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(this.getCompetencySummaryCacheKey(competencyId, userId || site.getUserId()));
    }

    async invalidateCourseCompetencies(courseId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.invalidateWsCacheForKey(this.getCourseCompetenciesCacheKey(courseId));
        if (await this.isOwn(userId, siteId)) {
            return;
        }

        const { competencies } = await this.getCourseCompetencies(courseId, 0, siteId);

        await Promise.all(
            competencies.map(({ competency }) =>
                this.invalidateCompetencyInCourse(courseId, competency.id, userId, siteId),
            ),
        );
    }

    // Telling the site what the user has seen.

    async logCompetencyInPlanView(
        planId: number,
        competencyId: number,
        planStatus: number,
        userId?: number,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.write<boolean>(
            planStatus === AddonCompetencyProvider.STATUS_COMPLETE
                ? 'core_competency_user_competency_plan_viewed'
                : 'core_competency_user_competency_viewed_in_plan',
            { planid: planId, competencyid: competencyId, userid: userId || site.getUserId() },
            { typeExpected: 'boolean' },
        );
    }

    async logCompetencyInCourseView(
        courseId: number,
        competencyId: number,
        userId?: number,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.write<boolean>(
            'core_competency_user_competency_viewed_in_course',
            { courseid: courseId, competencyid: competencyId, userid: userId || site.getUserId() },
            { typeExpected: 'boolean' },
        );
    }

    async logCompetencyView(competencyId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.write<boolean>(
            'core_competency_competency_viewed',
            { id: competencyId },
            { typeExpected: 'boolean' },
        );
    }

    protected getLearningPlansCacheKey(userId: number): string {
        return `${CACHE_KEY}userplans:${userId}`;
    }

    protected getLearningPlanCacheKey(planId: number): string {
        return `${CACHE_KEY}learningplan:${planId}`;
    }

    protected getCompetencyInPlanCacheKey(planId: number, competencyId: number): string {
        return `${CACHE_KEY}plancompetency:${planId}:${competencyId}`;
    }

    protected getCompetencyInCourseCacheKey(courseId: number, competencyId: number, userId: number): string {
        return `${CACHE_KEY}coursecompetency:${userId}:${courseId}:${competencyId}`;
    }

    protected getCompetencySummaryCacheKey(competencyId: number, userId: number): string {
        return `${CACHE_KEY}competencysummary:${userId}:${competencyId}`;
    }

    protected getCourseCompetenciesCacheKey(courseId: number): string {
        return `${CACHE_KEY}coursecompetencies:${courseId}`;
    }

    /** Whether the user is the one of the site that serves the call: links can belong to another account. */
    private async isOwn(userId?: number, siteId?: string): Promise<boolean> {
        return !userId || userId === (await CoreSites.getSite(siteId)).getUserId();
    }
}

export const AddonCompetency = makeSingleton(AddonCompetencyProvider);

/*
 * Downloads a forum for use without a connection, and lists its files. Both ways load the forum
 * first and then go through readPosts, which gets from the user's groups to lists of discussions,
 * from these to a set of ids, and from the ids to posts. The download has two stages, because
 * files, avatars and ratings are found by means of the posts. A failure to read the posts ends the
 * download, while one with the course, the ratings or a single permission is passed over. The
 * services are imported when a method needs them, not together with the handler.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { ActivityWsOptions, CourseModuleRecord } from '@core/features/course/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreGroups } from '@core/services/groups';
import { FORUM_ALL_PARTICIPANTS } from '@core/site-protocol/forum';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';
import { FORUM_COMPONENT } from '../../component';
import type { AddonModForumProvider } from '../forum';
import type { ForumPostRecord, ForumPosts, ForumRecord } from '../types';

/** Of each group's discussions, this many pages come to the device. */
const PAGES = 2;

/** Makes forums available without a connection: their newest discussions with all posts. */
@Injectable({ providedIn: 'root' })
export class AddonModForumPrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModForum';
    override modName = 'forum';
    override component = FORUM_COMPONENT;
    /**
     * The first and last alternatives match whole names, the middle one any name that ends in
     * "files": "introfiles" matches, "discussionsread" doesn't.
     */
    override updatesNames = /^configuration$|^.*files$|^discussions$/;

    /**
     * Gives no reading strategy and no site id, unlike the download, so the defaults of the
     * services decide where the answers come from.
     */
    override async getFiles(module: CourseModuleRecord, courseId: number): Promise<RemoteFileInfo[]> {
        try {
            const forum = await (await this.loadService()).getForum(courseId, module.id);
            const answers = await this.readPosts(forum, { cmId: module.id });

            return [
                ...this.getIntroFilesFromInstance(module, forum),
                ...getPostsFiles(answers.flatMap(({ posts }) => posts)),
            ];
        } catch {
            // An empty list stands both for a forum without files and for one that couldn't be
            // read.
            return [];
        }
    }

    override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        return this.prefetchPackage(module, courseId, siteId => this.prefetchForum(module, courseId, siteId));
    }

    async sync(module: CourseModuleRecord, _courseId: number, siteId?: string): Promise<unknown> {
        const { AddonModForumSync } = await import('../forum-sync');

        return AddonModForumSync.syncForum(module.instance ?? 0, module.id, siteId);
    }

    protected override async loadService(): Promise<AddonModForumProvider> {
        return (await import('../forum')).AddonModForum;
    }

    private async prefetchForum(module: CourseModuleRecord, courseId: number, siteId: string): Promise<void> {
        const service = await this.loadService();
        const { CoreUser } = await import('@core/features/user/services/user');
        const { CoreCourses } = await import('@core/features/courses/services/courses');
        const { CoreRating } = await import('@core/features/rating/services/rating');
        // The reads below share these options, so that they ask the network, not stored answers,
        // and stay with the site of the download.
        const options = { cmId: module.id, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const forum = await service.getForum(courseId, module.id, options);
        // Comes after getForum, whose id these reads need. Just the posts are used further on; the
        // others are awaited and their answers dropped. If the access information fails, the
        // download fails.
        const [answers] = await Promise.all([
            this.readPosts(forum, options),
            service.getAccessInformation(forum.id, options),
            this.prefetchPermissions(forum, options),
            // It limits the size of files.
            ignoreErrors(CoreCourses.getCourseByField('id', courseId, siteId)),
        ]);
        const posts = answers.flatMap(answer => answer.posts);
        // Someone with three posts is in this list three times. The key "picture" has to be the
        // one named to prefetchUserAvatars below.
        const authors = posts.map(({ author }) => ({ picture: author.urls?.profileimage }));

        await Promise.all([
            CoreFilepool.addFilesToQueue(
                siteId,
                [...this.getIntroFilesFromInstance(module, forum), ...getPostsFiles(posts)],
                this.component,
                module.id,
            ),
            CoreUser.prefetchUserAvatars(authors, 'picture', siteId),
            // Who has rated is no reason to be without the posts.
            ...answers.map(({ ratinginfo }) =>
                ignoreErrors(
                    CoreRating.prefetchRatings('module', module.id, forum.scale ?? 0, courseId, ratinginfo, siteId),
                ),
            ),
        ]);
    }

    /** What the site tells of each discussion. */
    private async readPosts(forum: ForumRecord, options: ActivityWsOptions): Promise<ForumPosts[]> {
        const service = await this.loadService();
        // The order that the user has selected goes along with the requests, as it decides which
        // discussions are on the first pages.
        const [{ value: sortOrder }, groupIds] = await Promise.all([
            service.getSelectedSortOrder(),
            this.getGroupIds(forum, options.siteId),
        ]);
        // The limit counts for each group: groups 4 and 6 give two calls with up to two pages
        // each.
        const pages = await Promise.all(
            groupIds.map(groupId =>
                service.getDiscussionsInPages(forum.id, { ...options, sortOrder, groupId, numPages: PAGES }),
            ),
        );
        // A failure can come as a mark on the result instead of a rejection. Without this check a
        // list that broke off would pass for a whole one.
        if (pages.some(({ error }) => error)) {
            throw new CoreError('Failed getting discussions');
        }

        // The same discussion can be in the lists of several groups. Lists with 7, 9 and 9, 12
        // give three ids, so 9 is read once.
        const ids = new Set(pages.flatMap(({ discussions }) => discussions.map(({ discussion }) => discussion)));

        // One discussion that can't be read rejects them all, so a caller gets everything or an
        // error.
        return Promise.all([...ids].map(id => service.getDiscussionPosts(id, options)));
    }

    /** Those whose lists the user may open. 0 has the discussions of all, and is what people without a group open. */
    private async getGroupIds({ cmid }: ForumRecord, siteId?: string): Promise<number[]> {
        const info = await CoreGroups.getActivityGroupInfo(cmid, false, undefined, siteId);
        const ids = info.groups.map(({ id }) => id);

        const hasGroups = (info.separateGroups || info.visibleGroups) && ids.length > 0;

        // Groups 4 and 6 give both; 0, 4 and 6 give just 0, whose list has the others' discussions
        // too. An activity that doesn't use groups gives 0 even if some are listed.
        return !hasGroups || ids.includes(0) ? [0] : ids;
    }

    /** Where the user may write is asked when a discussion is started. */
    private async prefetchPermissions(forum: ForumRecord, options: ActivityWsOptions): Promise<void> {
        const service = await this.loadService();
        const { groups } = await CoreGroups.getActivityGroupInfo(forum.cmid, false, undefined, options.siteId);
        // The entry 0 is no group to write in. All participants are asked about through the
        // constant instead.
        const groupIds = groups.map(({ id }) => id).filter(id => id > 0);

        // Errors are dropped one by one, so a refusal for one group doesn't lose the answers for
        // the rest.
        await Promise.all(
            [FORUM_ALL_PARTICIPANTS, ...groupIds].map(id =>
                ignoreErrors(service.canAddDiscussion(forum.id, id, options)),
            ),
        );
    }
}

export const AddonModForumPrefetchHandler = makeSingleton(AddonModForumPrefetchHandlerService);

function getPostsFiles(posts: ForumPostRecord[]): RemoteFileInfo[] {
    // Files of the device are left out, as there is nothing to download. The message is searched
    // for files just where the site sent no list of them; an empty list counts as an answer.
    return posts.flatMap(({ attachments = [], messageinlinefiles, message }) => [
        ...attachments.filter((file): file is RemoteFileInfo => !valueIsFileEntry(file)),
        ...(messageinlinefiles ?? CoreFilepool.extractDownloadableFilesFromHtmlAsFakeFileObjects(message)),
    ]);
}

/*
 * Wraps the forum's web-service functions, with a cache key for each kind of data, and brings the
 * answers of old sites into the shape of new ones. New discussions and replies are first stored as
 * rows by `AddonModForumOffline` and then handed to `AddonModForumSync`, whose outboxes call the
 * methods ending in `Online` here. After a reply or a changed post, the stored discussion is
 * edited and then invalidated: it is right without a connection and is read again with one. The
 * keys of a forum's lists share a prefix, by which they are edited and invalidated together.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreGoneError } from '@core/classes/errors/goneerror';
import { CoreSite } from '@core/classes/site/site';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import type { ActivityWsOptions } from '@core/features/course/services/types';
import { CoreUser } from '@core/features/user/services/user';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreGroups } from '@core/services/groups';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import {
    FORUM_ALL_PARTICIPANTS,
    FORUM_LOCK_STATES,
    FORUM_SORT_ORDER_PREFERENCE,
    FORUM_SORT_ORDERS,
} from '@core/site-protocol/forum';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { uniqueArray } from '@core/utils/lists';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { readId } from '@core/utils/read-id';
import { isGoneFromSite } from '@core/utils/site-refusals';
import { FORUM_COMPONENT } from '../component';
import type { ForumOfflineDiscussionRow, ForumOfflineReplyRow } from './database/offline';
import { AddonModForumOffline, type UnsentPost } from './forum-offline';
import { AddonModForumSync, NEW_DISCUSSIONS, REPLIES } from './forum-sync';
import { type OldPostRecord, translateOldPost, translateTags } from './older-sites';
import type {
    ForumAccessInformation,
    ForumCanAddDiscussionResult,
    ForumDiscussionRecord,
    ForumDiscussionsPage,
    ForumPostRecord,
    ForumPosts,
    ForumRecord,
    ForumSortOrder,
} from './types';

/** Which discussions to read. */
export interface DiscussionsOptions extends ActivityWsOptions {
    /** One of `FORUM_SORT_ORDERS`. The newest posts come first unless it is given. */
    sortOrder?: number;

    /** Begins at 0. */
    page?: number;

    /** Without it, or with 0, those of all groups. */
    groupId?: number;
}

/** What has become of a discussion that was started in one or more groups. */
export interface NewDiscussions {
    /** Of those that the site has already. */
    ids: number[];

    /** Whether the site gets some of them later. */
    isWaiting: boolean;
    /**
     * Set when at least one group was refused while another was accepted or waits. If all are
     * refused, `addNewDiscussion` rejects instead.
     */
    isRefusedSomewhere: boolean;
}

/** What goes with a post, under the site's names. */
export type PostOptions = Record<string, string | number | boolean | undefined>;

const DISCUSSIONS = 'mod_forum_get_forum_discussions';
const POSTS = 'mod_forum_get_discussion_posts';

/** What sites without `DISCUSSIONS` have. */
const OLD_DISCUSSIONS = 'mod_forum_get_forum_discussions_paginated';
const OLD_POSTS = 'mod_forum_get_forum_discussion_posts';

/** Reads forums, their discussions and posts, and writes what the user does there to the site. */
@Injectable({ providedIn: 'root' })
export class AddonModForumProvider extends CoreCourseActivityServiceBase<ForumRecord> {
    /**
     * Also the measure for whether more can be loaded: a page with fewer is taken for the last.
     */
    static readonly DISCUSSIONS_PER_PAGE = 20;

    static readonly NEW_DISCUSSION_EVENT = 'addon_mod_forum_new_discussion';
    static readonly REPLY_DISCUSSION_EVENT = 'addon_mod_forum_reply_discussion';
    static readonly CHANGE_DISCUSSION_EVENT = 'addon_mod_forum_change_discussion_status';
    static readonly MARK_READ_EVENT = 'addon_mod_forum_mark_read';

    constructor() {
        super({ modName: 'forum', component: FORUM_COMPONENT });
    }

    // Forums.

    async getCourseForums(courseId: number, options: ActivityWsOptions = {}): Promise<ForumRecord[]> {
        // The answer covers all forums of the course, so the `cmId` of the one that the caller
        // wants is taken out of the options.
        const forums = await this.read<ForumRecord[]>(
            'mod_forum_get_forums_by_courses',
            { courseids: [courseId] },
            {
                cacheKey: this.getCacheKey('forum', courseId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                typeExpected: 'object',
            },
            { ...options, cmId: undefined },
        );

        // The site calls the module's id `cmid`; the copy lets code that reads `coursemodule` find
        // it too.
        return forums.map(forum => ({ ...forum, coursemodule: forum.cmid }));
    }

    getForum(courseId: number, cmId: number, options?: ActivityWsOptions): Promise<ForumRecord> {
        return this.getActivity(courseId, cmId, options);
    }

    override async getActivityByField(
        courseId: number,
        field: string & keyof ForumRecord,
        value: unknown,
        options?: ActivityWsOptions,
    ): Promise<ForumRecord> {
        // Compared as strings, so an id that comes as '12' finds the forum with 12.
        const forum = (await this.getCourseForums(courseId, options)).find(
            candidate => String(candidate[field]) === String(value),
        );

        if (!forum) {
            throw new CoreGoneError(Translate.instant('core.course.modulenotfound'));
        }

        return forum;
    }

    async getAccessInformation(forumId: number, options: ActivityWsOptions = {}): Promise<ForumAccessInformation> {
        const site = await CoreSites.getSite(options.siteId);
        const name = 'mod_forum_get_forum_access_information';

        // Sites without the function give an empty object, so callers have to cope with any
        // permission being absent.
        return site.wsAvailable(name)
            ? this.read(
                  name,
                  { forumid: forumId },
                  { cacheKey: this.getCacheKey('access', forumId), isSecondary: true },
                  options,
              )
            : {};
    }

    /** @param groupId `FORUM_ALL_PARTICIPANTS` unless given. */
    async canAddDiscussion(
        forumId: number,
        groupId: number = FORUM_ALL_PARTICIPANTS,
        options?: ActivityWsOptions,
    ): Promise<ForumCanAddDiscussionResult> {
        const answer = await this.read<Partial<ForumCanAddDiscussionResult> & { status: boolean }>(
            'mod_forum_can_add_discussion',
            { forumid: forumId, groupid: groupId },
            { cacheKey: this.getCacheKey('canadd', forumId, groupId), isSecondary: true },
            options,
        );

        // The defaults stand before the spread, so they hold only for what the site leaves out: no
        // pinning, but attachments allowed.
        return { canpindiscussions: false, cancreateattachment: true, ...answer };
    }

    // Discussions.

    async getDiscussions(forumId: number, options: DiscussionsOptions = {}): Promise<ForumDiscussionsPage> {
        const { sortOrder = FORUM_SORT_ORDERS.LASTPOST_DESC, page = 0, groupId } = options;
        const site = await CoreSites.getSite(options.siteId);
        // The key ends with the sort order, so each order has its own key, while the forum's part
        // in front is common to all. `editInLists` and `invalidateAll` rely on that.
        const preSets = { cacheKey: this.getCacheKey('discussions', forumId, sortOrder) };
        const perpage = AddonModForumProvider.DISCUSSIONS_PER_PAGE;
        const isNewestFirst = sortOrder === FORUM_SORT_ORDERS.LASTPOST_DESC;
        // The old function gets a fixed order and no group. It shares the key with the new one, so
        // invalidating the lists of a forum covers both.
        const readOld = (strategy = options.readingStrategy): Promise<{ discussions: ForumDiscussionRecord[] }> =>
            this.read(
                OLD_DISCUSSIONS,
                { forumid: forumId, page, perpage, sortby: 'timemodified', sortdirection: 'DESC' },
                preSets,
                { ...options, readingStrategy: strategy },
            );
        let answer: { discussions: ForumDiscussionRecord[] };

        if (site.wsAvailable(DISCUSSIONS)) {
            // Group 0 is left out of the request just like a missing one, since the site would
            // look for a group with that id.
            answer = await this.read<typeof answer>(
                DISCUSSIONS,
                { forumid: forumId, page, perpage, sortorder: sortOrder, ...(groupId ? { groupid: groupId } : {}) },
                preSets,
                options,
            ).catch(error => {
                // The site may have been older when the device last saw the forum.
                if (isNewestFirst && !CoreNetwork.isOnline()) {
                    // What the old function has stored is sorted by the last change, so it can
                    // stand in only for that order. With a connection the error is passed on, as
                    // the site itself has then refused or failed.
                    return readOld(ReadingStrategy.PREFER_CACHE);
                }

                throw error;
            });
        } else if (isNewestFirst) {
            answer = await readOld();
        } else {
            // Better an error than a list in another order than the one asked for.
            throw new CoreError('Sorting not supported with the old WS method.');
        }

        // A discussion names two people: who started it and who wrote last. An empty name becomes
        // `undefined`, and `storeUsers` leaves out people without a name.
        this.storeUsers(
            answer.discussions.flatMap(discussion => [
                {
                    id: discussion.userid,
                    fullname: discussion.userfullname || undefined,
                    profileimageurl: discussion.userpictureurl,
                },
                {
                    id: discussion.usermodified,
                    fullname: discussion.usermodifiedfullname,
                    profileimageurl: discussion.usermodifiedpictureurl,
                },
            ]),
            site.getId(),
        );

        // A full page counts as a sign of more. With exactly 40 discussions, page 1 still says so,
        // and page 2 comes back empty.
        return { discussions: answer.discussions, canLoadMore: answer.discussions.length >= perpage };
    }

    /**
     * Reads several pages, one after the other.
     *
     * @param numPages All unless given.
     * @returns Also what was read before a page failed: then `error` is true.
     */
    async getDiscussionsInPages(
        forumId: number,
        { numPages = Infinity, page = 0, ...options }: DiscussionsOptions & { numPages?: number } = {},
    ): Promise<{ discussions: ForumDiscussionRecord[]; error: boolean }> {
        // Declared outside the `try`, so that the pages read before a failure can still be
        // returned.
        const discussions: ForumDiscussionRecord[] = [];

        try {
            for (let read = 0; read < numPages; read++) {
                // Counts from the page given: `page` 2 and `numPages` 3 read pages 2, 3 and 4.
                // With the default of `Infinity`, only a page that isn't full or a failure ends
                // the loop.
                const result = await this.getDiscussions(forumId, { ...options, page: page + read });
                discussions.push(...result.discussions);

                if (!result.canLoadMore) {
                    break;
                }
            }

            return { discussions, error: false };
        } catch {
            return { discussions, error: true };
        }
    }

    /**
     * Finds the list's record of a discussion. Long lists aren't read whole for it.
     *
     * @param created When the discussion was started, in seconds.
     */
    async getDiscussionById(
        forumId: number,
        cmId: number,
        discussionId: number,
        created: number,
        siteId?: string,
    ): Promise<ForumDiscussionRecord> {
        // Skipping pages needs a list sorted by creation, newest first. Where the site can't sort,
        // the order is left open and the pages are read one by one.
        const sortOrder = this.isDiscussionListSortingAvailable() ? FORUM_SORT_ORDERS.CREATED_DESC : undefined;
        // The pages that may have it.
        let [from, to] = [0, Infinity];

        // The discussion can only be on pages from `from` up to, but without, `to`. Each round
        // raises `from` or lowers `to` past the page just read, so the loop ends even if the
        // discussion doesn't exist.
        for (let page = 0; from < to;) {
            const { discussions, canLoadMore } = await this.getDiscussions(forumId, { cmId, sortOrder, page, siteId });
            const found = discussions.find(({ discussion }) => discussion === discussionId);
            if (found) {
                return found;
            }

            // In a sorted list it is further down if the last entry of this page isn't older. An
            // equal time counts too, because discussions of the same second may run over to the
            // next page. An empty or short page can't load more and so becomes the upper limit.
            const isFurtherDown = canLoadMore && (!sortOrder || (discussions.at(-1)?.created ?? Infinity) >= created);
            if (isFurtherDown) {
                from = page + 1;
            } else {
                to = page;
            }
            // While no limit is known, the page number grows quickly; after that, the range is
            // halved. Number 477 of 1000, counted from 0, is found on page 23 by way of pages 0,
            // 2, 6, 14, 30, 22, 26 and 24. In an unsorted list the factor 1 leads to the very next
            // page.
            page = sortOrder && isFinite(to) ? Math.floor((from + to) / 2) : from * (sortOrder ? 2 : 1);
        }

        throw new CoreError('Discussion not found');
    }

    /** Gives discussions the names of their groups. */
    async formatDiscussionsGroups<T extends { groupid: number; groupname?: string }>(
        cmId: number,
        discussions: T[],
    ): Promise<T[]> {
        // When the groups can't be read, the discussions still come back, just without the names
        // of single groups.
        const { groups } = await ignoreErrors(CoreGroups.getActivityAllowedGroups(cmId), { groups: [] });
        const names = new Map(
            await Promise.all(groups.map(async ({ id, name }) => [id, await getPlainName(name)] as const)),
        );

        // Gives copies and leaves the records passed in unchanged. A group that isn't among the
        // allowed ones gets `undefined`, even if the record had a name before.
        return discussions.map(discussion => ({
            ...discussion,
            groupname:
                discussion.groupid === FORUM_ALL_PARTICIPANTS
                    ? Translate.instant('core.allparticipants')
                    : names.get(discussion.groupid),
        }));
    }

    // Posts.

    /** @param asWritten To change one: in all its languages. */
    async getDiscussionPosts(
        discussionId: number,
        options: ActivityWsOptions = {},
        asWritten = false,
    ): Promise<ForumPosts> {
        const site = await CoreSites.getSite(options.siteId);
        // Decides both which function is asked and how its answer is translated below, so the two
        // can't fall apart.
        const isOld = !this.isGetDiscussionPostsAvailable(site);
        // Read as written, the text comes without the site's filters and isn't stored. In the
        // cache it would replace the filtered text that the discussion shows.
        const answer = await this.read<Omit<ForumPosts, 'posts'> & { posts: (ForumPostRecord | OldPostRecord)[] }>(
            isOld ? OLD_POSTS : POSTS,
            { discussionid: discussionId },
            {
                cacheKey: this.getDiscussionPostsCacheKey(discussionId),
                ...(asWritten ? { filter: false, saveToCache: false } : {}),
            },
            options,
        );
        const posts = answer.posts.map(post =>
            isOld ? translateOldPost(post as OldPostRecord) : translateTags(post as ForumPostRecord),
        );

        // The picture's address lies deeper in the author's record than `storeUsers` expects it.
        this.storeUsers(
            posts.map(({ author }) => ({ ...author, profileimageurl: author.urls?.profileimage })),
            site.getId(),
        );

        return { ...answer, posts };
    }

    /**
     * The posts of a discussion from a list, which may know of newer ones than the device has. They must not count as read
     * before somebody has seen them.
     */
    async getListedDiscussionPosts(
        discussionId: number,
        numUnread: number,
        options?: ActivityWsOptions,
    ): Promise<ForumPosts> {
        const answer = await this.getDiscussionPosts(discussionId, options);
        // The first answer will do if the list knows of nothing unread, or if the posts already
        // contain something unread.
        if (!numUnread || answer.posts.some(({ unread }) => unread)) {
            return answer;
        }

        // If the list counts one unread post but all stored ones are read, the stored copy must be
        // older than the list. It is invalidated, so that the second reading asks the site. Should
        // that fail, reading goes on regardless.
        await ignoreErrors(this.invalidateDiscussionPosts(discussionId, options?.siteId));

        return this.getDiscussionPosts(discussionId, options);
    }

    /** Reads one post of which only the id is known. */
    async getDiscussionPost(postId: number, options?: ActivityWsOptions): Promise<ForumPostRecord> {
        const { post } = await this.read<{ post?: ForumPostRecord }>(
            'mod_forum_get_discussion_post',
            { postid: postId },
            { cacheKey: this.getCacheKey('post', postId) },
            options,
        );
        if (!post) {
            throw new CoreError('Post not found');
        }

        return translateTags(post);
    }

    isGetDiscussionPostsAvailable(site = CoreSites.getCurrentSite()): boolean {
        // Without a site, as before anybody has signed in, this is `false` rather than an error.
        return !!site?.wsAvailable(POSTS);
    }

    // The order of discussions.

    isDiscussionListSortingAvailable(): boolean {
        return !!CoreSites.getCurrentSite()?.wsAvailable(DISCUSSIONS);
    }

    getAvailableSortOrders(): ForumSortOrder[] {
        const { LASTPOST_DESC, LASTPOST_ASC, CREATED_DESC, CREATED_ASC, REPLIES_DESC, REPLIES_ASC } = FORUM_SORT_ORDERS;
        // The newest posts must stay first in this array. Old sites get just the first entry,
        // `getDiscussions` accepts no other order from them, and `getSelectedSortOrder` falls back
        // on it.
        const orders = [
            { value: LASTPOST_DESC, label: 'addon.mod_forum.discussionlistsortbylastpostdesc' },
            { value: LASTPOST_ASC, label: 'addon.mod_forum.discussionlistsortbylastpostasc' },
            { value: CREATED_DESC, label: 'addon.mod_forum.discussionlistsortbycreateddesc' },
            { value: CREATED_ASC, label: 'addon.mod_forum.discussionlistsortbycreatedasc' },
            { value: REPLIES_DESC, label: 'addon.mod_forum.discussionlistsortbyrepliesdesc' },
            { value: REPLIES_ASC, label: 'addon.mod_forum.discussionlistsortbyrepliesasc' },
        ];

        return this.isDiscussionListSortingAvailable() ? orders : orders.slice(0, 1);
    }

    /** What the user has chosen, in this forum or another. */
    async getSelectedSortOrder(): Promise<ForumSortOrder> {
        const orders = this.getAvailableSortOrders();
        // With a single order there is nothing to choose, so the preference isn't even asked for.
        const preference =
            orders.length > 1 && (await ignoreErrors(CoreUser.getUserPreference(FORUM_SORT_ORDER_PREFERENCE)));

        // A stored value that matches none of the available orders gives the first one.
        return orders.find(({ value }) => value === Number(preference)) ?? orders[0];
    }

    // What the user writes.

    /**
     * Starts a discussion in each of some groups, now or after the next connection.
     *
     * @param discussion Has the `timecreated` of one that waits and has been changed.
     * @param replaced The rows of that one.
     * @returns Rejects when the site has refused all of them.
     */
    async addNewDiscussion(
        discussion: Omit<UnsentPost<ForumOfflineDiscussionRow>, 'groupid'>,
        groupIds: number[],
        siteId?: string,
        replaced: ForumOfflineDiscussionRow[] = [],
    ): Promise<NewDiscussions> {
        // One time for all groups: together with the group it identifies a row, and it ties the
        // rows of one discussion together. A changed discussion keeps the time it had.
        const { timecreated = CoreTimeUtils.now() } = discussion;
        // Marks the rows as parts of one discussion when there are two groups or more.
        // `uploadFiles` takes the mark out again before sending.
        const options = { ...discussion.options, allGroups: groupIds.length > 1 ? timecreated : undefined };
        // All are stored before the first is sent.
        const rows = await AddonModForumOffline.addNewDiscussion(
            { ...discussion, options, timecreated },
            groupIds,
            siteId,
        );
        // Old rows go only after the new ones are stored, so if storing fails, the earlier text is
        // still there. Rows with the same `timecreated` as the new ones aren't deleted here.
        await Promise.all(
            replaced
                .filter(old => !rows.some(row => row.timecreated === old.timecreated))
                .map(old => AddonModForumOffline.delete(old, siteId)),
        );
        // Waits for all groups even when one is refused, so that the outcome of the others isn't
        // lost.
        const results = await Promise.allSettled(
            rows.map(row => AddonModForumSync.deliverForAnswer(NEW_DISCUSSIONS, row, siteId)),
        );
        // A delivery that resolves with `undefined` means that the row still waits. It counts as
        // an answer, not as a refusal.
        const answers = results.flatMap(result => (result.status === 'fulfilled' ? [result.value] : []));
        const refusals = results.flatMap(result => (result.status === 'rejected' ? [result.reason] : []));
        if (!answers.length) {
            throw refusals[0];
        }

        // If group A gets discussion 8, group B waits and group C refuses, this gives `ids` [8]
        // with both flags set. A delivery without an id adds 0, so the length of `ids` still tells
        // how many have arrived.
        return {
            ids: answers.flatMap(answer => (answer ? [answer.newId ?? 0] : [])),
            isWaiting: answers.includes(undefined),
            isRefusedSomewhere: refusals.length > 0,
        };
    }

    async addNewDiscussionOnline(
        forumId: number,
        subject: string,
        message: string,
        options: PostOptions,
        groupId?: number,
        siteId?: string,
    ): Promise<number> {
        const site = await CoreSites.getSite(siteId);
        const { discussionid } = await site.write<{ discussionid: number }>('mod_forum_add_discussion', {
            forumid: forumId,
            subject,
            message,
            options: toOptionList(options),
            ...(groupId ? { groupid: groupId } : undefined),
        });

        const id = readId(discussionid);
        // The discussion is on the site by now. A rejection here would look to the outbox like a
        // failed sending, so trouble with the cache is ignored.
        await ignoreErrors(this.invalidateDiscussionsList(forumId, site.getId()));

        return id;
    }

    /** Answers a post. Returns whether the site has it. If not, it gets it later. */
    async replyPost(reply: UnsentPost<ForumOfflineReplyRow>, siteId?: string): Promise<boolean> {
        // The row is stored before anything is sent, so the text outlives a failed request.
        return AddonModForumSync.deliver(REPLIES, await AddonModForumOffline.replyPost(reply, siteId), siteId);
    }

    async replyPostOnline(
        postId: number,
        discussionId: number,
        subject: string,
        message: string,
        options: PostOptions,
        siteId?: string,
    ): Promise<number> {
        const site = await CoreSites.getSite(siteId);
        const { post, postid } = await site.write<{ postid: number; post?: ForumPostRecord }>(
            'mod_forum_add_discussion_post',
            {
                postid: postId,
                subject,
                message,
                options: toOptionList(options),
            },
        );

        const id = readId(postid);
        // Not every answer contains the post itself; without it, the stored posts stay as they are
        // and are just invalidated. Comparing by id keeps a reply from standing there twice if the
        // stored discussion has it already.
        await this.keepInDiscussion(discussionId, site, posts => (post ? uniqueArray([...posts, post], 'id') : posts));

        return id;
    }

    /** Changes a post. That needs a connection. */
    async updatePost(
        post: Pick<ForumPostRecord, 'id' | 'discussionid' | 'message'>,
        subject: string,
        message: string,
        options: PostOptions,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        // Pictures stand in the text under addresses of the app. They are turned back into the
        // site's placeholders with the help of the files found in `post.message`, so that has to
        // be a text with these addresses.
        const { status } = await site.write<{ status?: boolean }>('mod_forum_update_discussion_post', {
            postid: post.id,
            subject,
            message: CoreTextUtils.restorePluginfileUrls(message, getInlineFiles(post)),
            options: toOptionList(options),
        });

        // The site can turn a change down without an exception, by a `status` that isn't true. The
        // stored post must not be changed then.
        if (!status) {
            throw new CoreError(Translate.instant('addon.mod_forum.couldnotupdate'));
        }
        // The subject is typed as plain text but stored as HTML, so `Heron & egret` needs
        // escaping. The message is HTML already and goes in as it is.
        await this.keepInDiscussion(post.discussionid, site, posts =>
            posts.map(known =>
                known.id === post.id ? { ...known, subject: CoreTextUtils.escapeHTML(subject), message } : known,
            ),
        );
    }

    /** Deletes a post, with the answers to it. That needs a connection. */
    async deletePost(
        { id, discussionid }: Pick<ForumPostRecord, 'id' | 'discussionid'>,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        try {
            // A `status` that isn't true becomes an error here and takes the same way as one
            // thrown by the site.
            const { status } = await site.write<{ status?: boolean }>('mod_forum_delete_post', { postid: id });

            if (!status) {
                throw new CoreError(Translate.instant('addon.mod_forum.couldnotdelete'));
            }
        } catch (error) {
            // If the post is already gone, the aim is reached, so the error is dropped and the
            // discussion is still invalidated below. Other errors, such as a missing permission,
            // go to the caller.
            if (!isGoneFromSite(error)) {
                throw error;
            }
        }
        await ignoreErrors(this.invalidateDiscussionPosts(discussionid, site.getId()));
    }

    /** Has people see what they have written also when the connection ends before the discussion is read again. */
    private async keepInDiscussion(
        discussionId: number,
        site: CoreSite,
        change: (posts: ForumPostRecord[]) => ForumPostRecord[],
    ): Promise<void> {
        // `change` expects posts in the new shape. Old sites have theirs stored as they came,
        // untranslated, so these are only invalidated.
        if (this.isGetDiscussionPostsAvailable(site)) {
            await ignoreErrors(
                site.editWsCacheForKey<ForumPosts>(this.getDiscussionPostsCacheKey(discussionId), stored => {
                    stored.posts = change(stored.posts);
                }),
            );
        }
        // Comes after the edit: without a connection the edited posts are shown, and with one the
        // discussion is read anew. The write has succeeded already, so a failure in the cache
        // isn't reported.
        await ignoreErrors(this.invalidateDiscussionPosts(discussionId, site.getId()));
    }

    isDeletePostAvailable(): boolean {
        return !!CoreSites.getCurrentSite()?.wsAvailable('mod_forum_delete_post');
    }

    isUpdatePostAvailable(): boolean {
        return !!CoreSites.getCurrentSite()?.wsAvailable('mod_forum_update_discussion_post');
    }

    // What else the user does.

    logDiscussionView(discussionId: number, forumId: number, siteId?: string): Promise<void> {
        return CoreCourseLogHelper.log(
            'mod_forum_view_forum_discussion',
            { discussionid: discussionId },
            FORUM_COMPONENT,
            forumId,
            siteId,
        );
    }

    /** Notes on the device that the user has read a discussion. The site knows it by itself, and isn't asked for all anew. */
    async storeAsRead(forumId: number, discussionId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // Edits the stored answers in place and, unlike `storeChange`, invalidates nothing: coming
        // back to the list or the discussion needs no request.
        await Promise.all([
            site.editWsCacheForKey<{ posts: object[] }>(this.getDiscussionPostsCacheKey(discussionId), ({ posts }) =>
                // The second one is the word of older sites.
                posts.forEach(post => Object.assign(post, { unread: false, postread: true })),
            ),
            this.editInLists(forumId, discussionId, { numunread: 0 }, site),
        ]);
    }

    /** Applies what the user has done with a discussion to the cached lists, and has it read again. */
    async storeChange(
        forumId: number,
        discussionId: number,
        changes: Partial<ForumDiscussionRecord>,
        siteId?: string,
    ): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // The edit comes first, so that the change shows even if nothing can be read afterwards.
        // If it fails, the lists and the posts still have to be invalidated.
        await ignoreErrors(this.editInLists(forumId, discussionId, changes, site));
        await allPromises([
            this.invalidateDiscussionsList(forumId, siteId),
            this.invalidateDiscussionPosts(discussionId, siteId),
        ]);
    }

    /** @returns Whether it is locked now. */
    async setLockState(forumId: number, discussionId: number, locked: boolean, siteId?: string): Promise<boolean> {
        const site = await CoreSites.getSite(siteId);
        const answer = await site.write<{ locked: boolean }>('mod_forum_set_lock_state', {
            forumid: forumId,
            discussionid: discussionId,
            targetstate: locked ? FORUM_LOCK_STATES.LOCKED : FORUM_LOCK_STATES.OPEN,
        });

        // What the site says, which needn't be the state that was asked for.
        return answer.locked;
    }

    async setPinState(discussionId: number, pinned: boolean, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // The state goes as 1 or 0 here, while `toggleFavouriteState` sends a boolean.
        await site.write('mod_forum_set_pin_state', { discussionid: discussionId, targetstate: Number(pinned) });
    }

    async toggleFavouriteState(discussionId: number, starred: boolean, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        await site.write('mod_forum_toggle_favourite_state', { discussionid: discussionId, targetstate: starred });
    }

    // Forgetting what was read.

    invalidateForumData(courseId: number, siteId?: string): Promise<void> {
        return this.invalidateActivities(courseId, siteId);
    }

    invalidateDiscussionsList(forumId: number, siteId?: string): Promise<void> {
        // Covers the lists in every sort order, as only the part of the key before the order is
        // given.
        return this.invalidateAll(this.getCacheKey('discussions', forumId), siteId);
    }

    invalidateCanAddDiscussion(forumId: number, siteId?: string): Promise<void> {
        return this.invalidateAll(this.getCacheKey('canadd', forumId), siteId);
    }

    invalidateAccessInformation(forumId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getCacheKey('access', forumId), siteId);
    }

    invalidateDiscussionPosts(discussionId: number, siteId?: string): Promise<void> {
        return this.invalidate(this.getDiscussionPostsCacheKey(discussionId), siteId);
    }

    getDiscussionPostsCacheKey(discussionId: number): string {
        return this.getCacheKey('posts', discussionId);
    }

    protected override async invalidateDetails({ id, cmid }: ForumRecord, siteId: string): Promise<void> {
        // Before the lists are forgotten: they tell which posts are known.
        const lists = await Promise.all(
            this.getAvailableSortOrders().map(({ value }) =>
                this.getDiscussionsInPages(id, {
                    cmId: cmid,
                    sortOrder: value,
                    readingStrategy: ReadingStrategy.ONLY_CACHE,
                    siteId,
                }),
            ),
        );
        // The same discussion can be in the lists of several orders, but its posts need
        // invalidating only once.
        const discussionIds = new Set(lists.flatMap(({ discussions }) => discussions.map(item => item.discussion)));

        await allPromises([
            this.invalidateDiscussionsList(id, siteId),
            this.invalidateCanAddDiscussion(id, siteId),
            this.invalidateAccessInformation(id, siteId),
            CoreUser.invalidateUserPreference(FORUM_SORT_ORDER_PREFERENCE, siteId),
            ...[...discussionIds].map(discussionId => this.invalidateDiscussionPosts(discussionId, siteId)),
        ]);
    }

    private editInLists(
        forumId: number,
        discussionId: number,
        changes: Partial<ForumDiscussionRecord>,
        site: CoreSite,
    ): Promise<void> {
        // Changes the record in each stored list of the forum, whatever its order. Lists without
        // the discussion stay as they are, and fields not named in `changes` keep their values.
        return site.editWsCacheForKeyStartingWith<{ discussions: ForumDiscussionRecord[] }>(
            `${this.getCacheKey('discussions', forumId)}:`,
            ({ discussions }) =>
                discussions
                    .filter(({ discussion }) => discussion === discussionId)
                    .forEach(discussion => Object.assign(discussion, changes)),
        );
    }

    private async invalidateAll(prefix: string, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);

        // The colon ends the id: without it, forum 1 would also reach the lists of forum 12.
        await site.invalidateWsCacheForKeyStartingWith(`${prefix}:`);
    }

    /** So that they have names and pictures without a connection. */
    private storeUsers(users: { id?: number; fullname?: string; profileimageurl?: string }[], siteId: string): void {
        // Somebody who appears several times is stored once, with the last record. People without
        // a name are left out first, so that an empty record can't replace a full one.
        const byId = new Map(users.filter(({ fullname }) => fullname).map(user => [user.id, user]));

        // Nobody waits for this: reading discussions or posts is neither slowed down nor made to
        // fail by it.
        void ignoreErrors(CoreUser.storeUsers([...byId.values()], siteId));
    }
}

export const AddonModForum = makeSingleton(AddonModForumProvider);

/** The pictures in the text. Their addresses hold only for the app, so they don't go back to the site. */
function getInlineFiles({ message }: Pick<ForumPostRecord, 'message'>): RemoteFileInfo[] {
    const files = CoreFilepool.extractDownloadableFilesFromHtmlAsFakeFileObjects(message);

    // Keeps only files from the text of forum posts. The separator may be a slash or its encoded
    // form, and `\1` demands the same one again: `mod_forum/post/` and `mod_forum%2Fpost%2F`
    // match, a mixture doesn't.
    return files.filter(({ fileurl }) => /mod_forum(\/|%2F)post\1/.test(fileurl ?? ''));
}

function toOptionList(options: PostOptions): { name: string; value: string | number | boolean }[] {
    // Only `undefined` is dropped; `false`, 0 and an empty string are values that the site gets.
    // From `attachmentsid` 7 and an undefined `allGroups`, one entry is left.
    return Object.entries(options).flatMap(([name, value]) => (value === undefined ? [] : [{ name, value }]));
}

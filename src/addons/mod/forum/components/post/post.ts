import { booleanAttribute, Component, Input } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreLocalFileComponent } from '@core/components/local-file/local-file';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreRatingAggregateComponent } from '@core/features/rating/components/aggregate/aggregate';
import { CoreRatingRateComponent } from '@core/features/rating/components/rate/rate';
import type { RatingInfo } from '@core/features/rating/services/types';
import { CoreTagListComponent } from '@core/features/tag/components/tag-list/tag-list';
import { CoreTag } from '@core/features/tag/services/tag';
import type { FileEntry } from '@core/native/file-system';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import type { FileItem } from '@core/services/file-helper';
import { CoreTextUtils } from '@core/services/utils/text';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';
import { isOfflineReply } from '../../classes/offline-replies';
import { FORUM_COMPONENT } from '../../component';
import { AddonModForum } from '../../services/forum';
import { AddonModForumSync } from '../../services/forum-sync';
import type { ForumPostRecord, ForumRecord } from '../../services/types';

/** A post of a discussion, with what belongs to it. Buttons go inside. */
@Component({
    selector: 'addon-mod-forum-post',
    imports: [
        BASIC_PARTS,
        CoreFileComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLocalFileComponent,
        CoreRatingAggregateComponent,
        CoreRatingRateComponent,
        CoreTagListComponent,
        CoreUnsentWorkComponent,
        CoreUserAvatarComponent,
        LIST_PARTS,
    ],
    templateUrl: './post.html',
    styleUrl: './post.scss',
    host: {
        '[id]': "'addon-mod_forum-post-' + post.id",
        '[class.core-forum-highlight]': 'highlight',
        '[class.core-forum-pending]': 'post.id < 0',
    },
})
export class AddonModForumPostComponent {
    @Input({ required: true }) post!: ForumPostRecord;
    @Input({ required: true }) forum!: ForumRecord;
    @Input() ratingInfo?: RatingInfo;

    /** The post that it answers, unless that is right above it. */
    @Input() answered?: ForumPostRecord;

    /** The subject of what it answers: the same again is no news. */
    @Input() parentSubject?: string;

    /** The one that the user came for. */
    @Input({ transform: booleanAttribute }) highlight = false;

    /** Whether the form that changes the post is open. */
    @Input() isEdited = false;

    protected readonly component = FORUM_COMPONENT;
    protected readonly sync = AddonModForumSync.instance;
    protected readonly hasTags = CoreTag.areTagsAvailableInSite();

    protected isLocal(file: FileItem): file is FileEntry {
        return valueIsFileEntry(file);
    }

    /** As it waits to be sent, or was refused. */
    protected get waiting(): object | undefined {
        return isOfflineReply(this.post) ? this.post.row : undefined;
    }

    protected get syncId(): string {
        return AddonModForumSync.getDiscussionSyncId(this.post.discussionid);
    }

    protected get hasOwnSubject(): boolean {
        const { post, parentSubject } = this;

        return parentSubject === undefined || !isSameSubject(post.subject, parentSubject);
    }

    protected get groups(): string {
        return (this.post.author.groups ?? []).map(({ name }) => name).join(', ');
    }

    /** The site sends ratings with the posts. Without a connection, people look for their own. */
    protected async renewPosts(): Promise<void> {
        const { post, forum } = this;

        await AddonModForum.invalidateDiscussionPosts(post.discussionid);
        const options = { cmId: forum.cmid, readingStrategy: ReadingStrategy.ONLY_NETWORK };
        const answer = await ignoreErrors(AddonModForum.getDiscussionPosts(post.discussionid, options));
        // The site may have kept a newer one.
        this.ratingInfo = answer?.ratinginfo ?? this.ratingInfo;
    }
}

/** Answers lose the markup of the subject. */
function isSameSubject(a: string, b: string): boolean {
    const withoutPrefix = (subject: string): string => subject.replace(/^(re:\s*)+/i, '');
    const [first, second] = [withoutPrefix(a), withoutPrefix(b)];

    return first === second || CoreTextUtils.cleanTags(first) === CoreTextUtils.cleanTags(second);
}

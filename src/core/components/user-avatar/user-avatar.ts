/*
 * Works out from a loosely shaped record, and from inputs that go before it, what to show for a
 * person: picture, initials, colour, online mark and link. All of it is derived anew whenever an
 * input changes. In between, an event can bring a new picture, and a picture that fails to load is
 * dropped, which brings the initials back.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { booleanAttribute, Component, Input, type OnChanges, type OnDestroy, type OnInit } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreExternalContentDirective } from '@core/directives/external-content';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';

/** What the many records that stand for a person call the same things. */
export interface UserWithAvatar {
    id?: number;
    userid?: number;
    fullname?: string;
    userfullname?: string;
    profileimageurl?: string;
    profileimageurlsmall?: string;
    userprofileimageurl?: string;
    userpictureurl?: string;
    isonline?: boolean | null;
    lastaccess?: number;
}

/** Someone counts as online for this long after their last access. */
const ONLINE_SECONDS = 5 * 60;
/**
 * Colours to choose from, spread evenly round the circle of hues, 30 degrees apart.
 */
const TONES = 12;

/** A person's picture. Until it is there, or without one, their initials on a colour of their own. */
@Component({
    selector: 'core-user-avatar',
    imports: [BASIC_PARTS, CoreExternalContentDirective],
    template: `
        @if (pictureUrl) {
            <img
                core-external-content
                [src]="pictureUrl"
                [siteId]="siteId"
                [alt]="label"
                [hidden]="!isPictureLoaded"
                (load)="isPictureLoaded = true"
                (error)="pictureUrl = undefined"
            />
        }
        @if (!pictureUrl || !isPictureLoaded) {
            <span class="core-avatar-initials" [attr.role]="label ? 'img' : null" [attr.aria-label]="label || null">
                {{ initials }}
            </span>
        }
        @if (isOnline) {
            <span class="core-avatar-online" role="img" [attr.aria-label]="'core.online' | translate"></span>
        }
        <ng-content />
    `,
    styleUrl: './user-avatar.scss',
    host: {
        '[class.clickable]': 'canOpenProfile',
        '[attr.role]': "canOpenProfile ? 'link' : null",
        '[attr.tabindex]': 'canOpenProfile ? 0 : null',
        '[style.--core-avatar-hue]': 'hue',
        '(click)': 'openProfile($event)',
        '(keydown.enter)': 'openProfile($event)',
    },
})
export class CoreUserAvatarComponent implements OnInit, OnChanges, OnDestroy {
    @Input() user?: UserWithAvatar;

    /** These stand in for what the record lacks. */
    @Input() userId?: number;
    @Input() fullname?: string;
    @Input() profileUrl?: string;
    @Input() courseId?: number;
    @Input() siteId?: string;
    @Input({ transform: booleanAttribute }) linkProfile = true;

    /** Marks people who are using the site now. */
    @Input({ transform: booleanAttribute }) checkOnline = false;

    protected pictureUrl?: string;
    protected isPictureLoaded = false;
    protected label = '';
    protected initials = '';
    protected hue = 0;
    protected isOnline = false;
    protected canOpenProfile = false;

    private id?: number;
    private listener?: ListenerHandle;

    ngOnInit(): void {
        // The first ngOnChanges() has run by now, so the id is known where inputs were given. It
        // is compared when the event comes, and so follows a change of user.
        this.listener = CoreEvents.on(
            'user_profile_picture_updated',
            ({ userId, picture }) => {
                if (userId === this.id) {
                    // Someone who has removed their picture gets the site's default one, which
                    // turns into undefined here and so into initials.
                    this.pictureUrl = withoutDefaultPicture(picture);
                }
            },
            this.siteId ?? CoreSites.getCurrentSiteId(),
        );
    }

    /**
     * Angular calls this when an input gets another value. Changing a field inside the same user
     * object does not count; pass a new object for that.
     */
    ngOnChanges(): void {
        const { user } = this;

        // The input goes first, then userid before id, for records that have both.
        this.id = this.userId ?? user?.userid ?? user?.id;
        this.label = this.fullname ?? user?.fullname ?? user?.userfullname ?? '';
        this.initials = getInitials(this.label);
        // The same person has the same colour everywhere. For id 5: 35 % 12 = 11, times 30 gives
        // 330. As 7 and 12 share no factor, twelve ids in a row get twelve different hues. Without
        // an id, the length of the name decides.
        this.hue = (((this.id ?? this.label.length) * 7) % TONES) * (360 / TONES);
        // Only null and undefined pass on to the next field. An empty text ends the search and
        // counts as no picture.
        this.pictureUrl = withoutDefaultPicture(
            this.profileUrl ??
                user?.profileimageurl ??
                user?.userprofileimageurl ??
                user?.userpictureurl ??
                user?.profileimageurlsmall,
        );
        // An id of 0 counts as none, so there is no profile to open.
        this.canOpenProfile = this.linkProfile && !!this.id;
        // What the site says goes first, even if it is false; only null or undefined leave it to
        // the last access. 299 seconds ago is online, 300 is not, and a last access of 0 never is.
        // It is judged when inputs change, not as time passes.
        this.isOnline =
            this.checkOnline &&
            (user?.isonline ?? (!!user?.lastaccess && CoreTimeUtils.now() / 1000 - user.lastaccess < ONLINE_SECONDS));
    }

    ngOnDestroy(): void {
        this.listener?.off();
    }

    protected openProfile(event: Event): void {
        // Something inside the avatar may have dealt with the event already.
        if (!this.canOpenProfile || event.defaultPrevented) {
            return;
        }

        // Keeps what surrounds the avatar, such as a row that can be tapped, from acting on the
        // same tap.
        event.preventDefault();
        event.stopPropagation();
        // The course is left out altogether when there is none, rather than passed as undefined.
        void CoreNavigator.navigateToSitePath('user', {
            params: { userId: this.id, ...(this.courseId ? { courseId: this.courseId } : undefined) },
        });
    }
}

/**
 * Takes the first and the last word: "one two three" gives "OT", "one" gives "O", and an empty
 * name gives an empty text.
 */
function getInitials(name: string): string {
    // Splitting an empty text gives one empty word, which has no first letter; the filter removes
    // it.
    const words = name.trim().split(/\s+/).filter(Boolean);
    const chosen = words.length > 1 ? [words[0], words[words.length - 1]] : words;

    // Spreading a word splits it by code points, so a character made of two UTF-16 units is not
    // cut in half.
    return chosen
        .map(word => [...word][0])
        .join('')
        .toUpperCase();
}

/** Sites send a grey figure for people without a picture; their initials tell more. */
function withoutDefaultPicture(url?: string): string | undefined {
    // Matches paths that end in /u/f1 or /u/f2, also with an extension or a query behind, as in
    // /u/f2.png. /u/f3 and /u/f10 are kept.
    return url && !/\/u\/f[12]($|[?.])/.test(url) ? url : undefined;
}

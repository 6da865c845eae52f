/*
 * Shows one award of a badge, found by the hash in the route. When the route also names a user,
 * the page shares the list of that user's badges, to swipe between neighbours and to take the
 * badge from it without another request. The loader drives the rest: it reads through readBadge(),
 * shows the result by calling the function that this returns, and clears the caches before a
 * renewed read. The details are prepared as sections of label and text, from which empty ones are
 * already gone.
 */
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreTimeUtils } from '@core/services/utils/time';
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreExternalContentDirective } from '@core/directives/external-content';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import { CoreUser } from '@core/features/user/services/user';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { BADGE_PAGE } from '@core/site-protocol/badges';
import { ignoreErrors } from '@core/utils/promises';
import { AddonBadgesUserBadgesSource } from '../../classes/user-badges-source';
import { BADGES_COMPONENT } from '../../constants';
import { AddonBadges, type IssuedBadge } from '../../services/badges';

/**
 * One line of a section: describe() makes them, and drops those without a text.
 */
interface Detail {
    /** Language key. */
    label: string;
    text?: string;

    /** Where the text leads. */
    href?: string;
}

/** What somebody got a badge for, from whom, and until when. */
@Component({
    selector: 'page-addon-badges-issued-badge',
    imports: [
        CoreExternalContentDirective,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CoreLoadedComponent,
        CoreSwipeNavigationDirective,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './issued-badge.html',
    styleUrl: './issued-badge.scss',
})
export class AddonBadgesIssuedBadgePage implements OnInit, OnDestroy {
    /**
     * Undefined until the first read has succeeded. A later read that fails leaves the badge that
     * is shown.
     */
    badge?: IssuedBadge;

    /** The other badges of the list that it was opened from. */
    badges?: CoreSwipeNavigationItemsManager<IssuedBadge, AddonBadgesUserBadgesSource>;

    /**
     * Stays undefined if neither the badge nor a profile tells the name.
     */
    protected recipient?: string;
    protected isExpired = false;
    protected sections: { title: string; details: Detail[] }[] = [];
    protected readonly component = BADGES_COMPONENT;
    /**
     * Taken from the route in ngOnInit(), before anything is read: reading, forgetting and logging
     * all go by it.
     */
    private hash = '';
    protected readonly loader = new CoreLoader({
        read: () => this.readBadge(),
        forget: async () => {
            const source = this.badges?.getSource();

            // Settled rather than all, so that one cache that can't be cleared doesn't keep the
            // list from being reloaded. Without a list the second entry is just undefined, which
            // counts as done.
            await Promise.allSettled([
                AddonBadges.invalidateUserBadgeByHash(this.hash),
                source && AddonBadges.invalidateUserBadges(source.COURSE_ID, source.USER_ID),
            ]);
            // Has to come after the caches are cleared, or it could get the old answer again. It
            // is also needed: readBadge() loads the list only if it isn't loaded yet, and would
            // otherwise find the old badge in it.
            await this.badges?.reload();
        },
        errorText: 'addon.badges.notfound',
        logView: () => this.logView(),
    });

    ngOnInit(): void {
        try {
            this.hash = CoreNavigator.getRequiredRouteParam('badgeHash');
        } catch (error) {
            // Without a hash there is nothing to read, so no list is set up either.
            this.loader.leave(error);

            return;
        }

        // A list adds it to the address of its badges, see getItemQueryParams(). A link from
        // elsewhere opens the badge by its hash alone, and then there are no neighbours to swipe
        // to.
        const userId = CoreNavigator.getRouteNumberParam('userId');

        if (userId) {
            // The arguments follow the source's constructor, course first, and must be the same as
            // those of the list page for both to mean the same source. A missing course becomes 0,
            // which stands for all courses.
            this.badges = new CoreSwipeNavigationItemsManager(
                CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonBadgesUserBadgesSource, [
                    CoreNavigator.getRouteNumberParam('courseId') ?? 0,
                    userId,
                ]),
            );
        }
    }

    ngOnDestroy(): void {
        // Not there when the badge was opened without a list.
        this.badges?.destroy();
    }

    /**
     * Changes nothing on the page by itself. All that has to be waited for happens first, and the
     * returned function then sets the fields together, so that a new badge never stands beside the
     * recipient of the old one.
     */
    private async readBadge(): Promise<ShowContent> {
        const { badges } = this;

        if (badges && !badges.loaded) {
            // The list is a convenience here: if it can't be loaded, the badge is still asked for
            // by its hash below.
            await ignoreErrors(badges.load());
        }
        await badges?.start();

        // The list has them whole.
        const listed = badges?.items.find(({ uniquehash }) => uniquehash === this.hash);
        // Throws if the site doesn't know the hash.
        const badge = listed ?? (await AddonBadges.getUserBadgeByHash(this.hash));
        // A badge that doesn't name its recipient belongs to the user whose list it came from.
        const userId = badge.recipientid ?? badges?.getSource().USER_ID;
        // A profile is only asked for when the name is missing and the user is known. If that
        // fails, the badge is shown without a name.
        const user = badge.recipientfullname || !userId ? undefined : await ignoreErrors(CoreUser.getProfile(userId));

        return () => {
            this.recipient = badge.recipientfullname ?? user?.fullname;
            // The site counts in seconds and the clock here in milliseconds: 1700000000 becomes
            // 1700000000000 before they are compared. A date that is missing, null or 0 means that
            // the badge doesn't expire.
            this.isExpired = !!badge.dateexpire && badge.dateexpire * 1000 < CoreTimeUtils.now();
            this.sections = describe(badge);
            this.badge = badge;
        };
    }

    private logView(): void {
        const { badge } = this;

        // Not waited for, so that the page doesn't depend on the log.
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_badges_get_user_badge_by_hash',
            name: badge?.name ?? '',
            data: { id: this.hash, category: 'badges' },
            url: `${BADGE_PAGE}?hash=${this.hash}`,
        });
    }
}

/**
 * Writes down every detail that a badge could have, and sorts out the missing ones at the end. A
 * badge with an issuer's name and a version, but no endorsement, gives two sections of one detail
 * each.
 */
function describe(badge: IssuedBadge): { title: string; details: Detail[] }[] {
    const { endorsement } = badge;
    const sections: { title: string; details: Detail[] }[] = [
        {
            title: 'addon.badges.issuerdetails',
            details: [
                { label: 'addon.badges.issuername', text: badge.issuername },
                { label: 'addon.badges.issuerurl', ...getLink(badge.issuerurl) },
                { label: 'addon.badges.contact', ...getMail(badge.issuercontact) },
            ],
        },
        {
            title: 'addon.badges.badgedetails',
            details: [
                { label: 'core.course', text: badge.coursefullname },
                { label: 'addon.badges.version', text: badge.version },
                { label: 'addon.badges.language', text: badge.language },
                { label: 'addon.badges.imagecaption', text: badge.imagecaption },
                { label: 'addon.badges.imageauthorname', text: badge.imageauthorname },
                { label: 'addon.badges.imageauthoremail', ...getMail(badge.imageauthoremail) },
                { label: 'addon.badges.imageauthorurl', ...getLink(badge.imageauthorurl) },
            ],
        },
        {
            title: 'addon.badges.bendorsement',
            details: [
                { label: 'addon.badges.issuername', text: endorsement?.issuername },
                { label: 'addon.badges.issueremail', ...getMail(endorsement?.issueremail) },
                { label: 'addon.badges.issuerurl', ...getLink(endorsement?.issuerurl) },
                { label: 'addon.badges.claimid', ...getLink(endorsement?.claimid) },
                { label: 'addon.badges.claimcomment', text: endorsement?.claimcomment },
            ],
        },
    ];

    // The details go first, because a section can only be seen to be empty after that.
    return sections
        .map(({ title, details }) => ({ title, details: details.filter(({ text }) => text) }))
        .filter(({ details }) => details.length);
}

/**
 * Without an address the text is undefined as well, so that describe() drops the detail.
 */
const getLink = (address?: string): Omit<Detail, 'label'> => ({ text: address, href: address });

/**
 * Sites may hold any text as a contact. Without an @ it is still shown, but leads nowhere.
 */
const getMail = (address?: string): Omit<Detail, 'label'> => ({
    text: address,
    href: address?.includes('@') ? `mailto:${address}` : undefined,
});

/*
 * Lists the badges of one user, in one course or in all of them. The route names both, and they
 * pick the source that holds the items; a badge opened from here asks for the same source to find
 * its neighbours. The manager handles the list and logs that it was viewed, while the loader reads
 * it and clears its cache when it is renewed. For another person's badges the name is fetched on
 * the side.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { Component, inject, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreLoader } from '@core/classes/loader/loader';
import { ITEM_LIST_PARTS } from '@core/components/item-list/item-list';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreExternalContentDirective } from '@core/directives/external-content';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreUser } from '@core/features/user/services/user';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { AddonBadgesUserBadgesSource } from '../../classes/user-badges-source';
import { BADGES_COMPONENT } from '../../constants';
import { AddonBadges, type IssuedBadge } from '../../services/badges';

/** The badges on a screen. */
class AddonBadgesUserBadgesManager extends CoreListItemsManager<IssuedBadge, AddonBadgesUserBadgesSource> {
    /**
     * Course and user come from the source, so the log names what is listed even where the route
     * left them out.
     */
    protected override async logActivity(): Promise<void> {
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_badges_get_user_badges',
            name: Translate.instant('addon.badges.badges'),
            data: { courseId: this.getSource().COURSE_ID, userId: this.getSource().USER_ID, category: 'badges' },
            url: '/badges/mybadges.php',
        });
    }
}

/** What somebody has been honoured for, in one course or everywhere. */
@Component({
    selector: 'page-addon-badges-user-badges',
    imports: [
        CoreExternalContentDirective,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        ITEM_LIST_PARTS,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './user-badges.html',
    styleUrl: './user-badges.scss',
})
export class AddonBadgesUserBadgesPage implements OnInit {
    /**
     * Must stay above `badges`, which uses it while the fields are being set.
     */
    private readonly route = inject(ActivatedRoute);
    /**
     * Without a course in the route it is 0, for all courses, and without a user it is the reader.
     * At "badges" this gives [0, own id], at "badges-of/7/3" it gives [3, 7]: the order is that of
     * the source's constructor, not of the path.
     */
    readonly badges = new AddonBadgesUserBadgesManager(
        CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonBadgesUserBadgesSource, [
            CoreNavigator.getRouteNumberParam('courseId', { route: this.route }) ?? 0,
            CoreNavigator.getRouteNumberParam('userId', { route: this.route }) ?? CoreSites.getCurrentSiteUserId(),
        ]),
        this.route,
    );
    /**
     * Has to follow `badges`, which it takes as its list.
     */
    protected readonly loader = new CoreLoader({
        list: this.badges,
        // Clears the very answer that the source reads, as both use the same course and user.
        forget: () => {
            const { COURSE_ID, USER_ID } = this.badges.getSource();

            return AddonBadges.invalidateUserBadges(COURSE_ID, USER_ID);
        },
    });
    protected readonly component = BADGES_COMPONENT;
    /**
     * In seconds, like the dates of the badges, to compare them directly. Taken once, when the
     * page is made.
     */
    protected readonly now = CoreTimeUtils.now() / 1000;

    /** Whose badges these are, unless they are the reader's own. */
    protected recipient?: string;

    ngOnInit(): void {
        const { COURSE_ID, USER_ID } = this.badges.getSource();

        // Readers know their own name, so `recipient` stays undefined for them.
        if (USER_ID !== CoreSites.getCurrentSiteUserId()) {
            // Not waited for: the list can show before the name arrives, and without it if the
            // profile can't be read. Course 0 is no real course, so it is passed as undefined.
            void ignoreErrors(CoreUser.getProfile(USER_ID, COURSE_ID || undefined, true)).then(
                user => (this.recipient = user?.fullname),
            );
        }
    }
}

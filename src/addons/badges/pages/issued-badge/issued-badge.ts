import { CoreTimeUtils } from '@core/services/utils/time';
import { Component, type OnDestroy, type OnInit } from '@angular/core';
import { CoreRoutedItemsManagerSourcesTracker } from '@core/classes/items-management/routed-items-manager-sources-tracker';
import { CoreSwipeNavigationItemsManager } from '@core/classes/items-management/swipe-navigation-items-manager';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreExternalContentDirective } from '@core/directives/external-content';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreSwipeNavigationDirective } from '@core/directives/swipe-navigation';
import { CoreUser } from '@core/features/user/services/user';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTime } from '@core/singletons/time';
import { BADGE_PAGE } from '@core/site-protocol/badges';
import { ignoreErrors } from '@core/utils/promises';
import { AddonBadgesUserBadgesSource } from '../../classes/user-badges-source';
import { BADGES_COMPONENT } from '../../constants';
import { AddonBadges, type IssuedBadge } from '../../services/badges';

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
        CoreEmptyBoxComponent,
        CoreExternalContentDirective,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLinkDirective,
        CoreLoadingComponent,
        CoreSwipeNavigationDirective,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './issued-badge.html',
    styleUrl: './issued-badge.scss',
})
export class AddonBadgesIssuedBadgePage implements OnInit, OnDestroy {
    badge?: IssuedBadge;
    loaded = false;

    /** The other badges of the list that it was opened from. */
    badges?: CoreSwipeNavigationItemsManager<IssuedBadge, AddonBadgesUserBadgesSource>;

    protected recipient?: string;
    protected isExpired = false;
    protected sections: { title: string; details: Detail[] }[] = [];
    protected readonly component = BADGES_COMPONENT;
    private hash = '';
    private readonly logView = CoreTime.once((badge: IssuedBadge) =>
        CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'core_badges_get_user_badge_by_hash',
            name: badge.name,
            data: { id: badge.uniquehash, category: 'badges' },
            url: `${BADGE_PAGE}?hash=${badge.uniquehash}`,
        }),
    );

    async ngOnInit(): Promise<void> {
        try {
            this.hash = CoreNavigator.getRequiredRouteParam('badgeHash');
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        const userId = CoreNavigator.getRouteNumberParam('userId');

        if (userId) {
            this.badges = new CoreSwipeNavigationItemsManager(
                CoreRoutedItemsManagerSourcesTracker.getOrCreateSource(AddonBadgesUserBadgesSource, [
                    CoreNavigator.getRouteNumberParam('courseId') ?? 0,
                    userId,
                ]),
            );
            if (!this.badges.loaded) {
                await ignoreErrors(this.badges.load());
            }
            await this.badges.start();
        }

        await this.load();
    }

    ngOnDestroy(): void {
        this.badges?.destroy();
    }

    async refreshBadge(refresher?: HTMLIonRefresherElement): Promise<void> {
        const source = this.badges?.getSource();

        await Promise.allSettled([
            AddonBadges.invalidateUserBadgeByHash(this.hash),
            source && AddonBadges.invalidateUserBadges(source.COURSE_ID, source.USER_ID),
        ]);
        await ignoreErrors(this.badges?.reload());
        await this.load();
        void refresher?.complete();
    }

    protected async load(): Promise<void> {
        try {
            // The list has them whole.
            const listed = this.badges?.items.find(({ uniquehash }) => uniquehash === this.hash);

            await this.show(listed ?? (await AddonBadges.getUserBadgeByHash(this.hash)));
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'addon.badges.notfound', true);
        }

        this.loaded = true;
    }

    private async show(badge: IssuedBadge): Promise<void> {
        const userId = badge.recipientid ?? this.badges?.getSource().USER_ID;
        const user = badge.recipientfullname || !userId ? undefined : await ignoreErrors(CoreUser.getProfile(userId));

        this.recipient = badge.recipientfullname ?? user?.fullname;
        this.isExpired = !!badge.dateexpire && badge.dateexpire * 1000 < CoreTimeUtils.now();
        this.sections = describe(badge);
        this.badge = badge;
        this.logView(badge);
    }
}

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

    return sections
        .map(({ title, details }) => ({ title, details: details.filter(({ text }) => text) }))
        .filter(({ details }) => details.length);
}

const getLink = (address?: string): Omit<Detail, 'label'> => ({ text: address, href: address });

const getMail = (address?: string): Omit<Detail, 'label'> => ({
    text: address,
    href: address?.includes('@') ? `mailto:${address}` : undefined,
});

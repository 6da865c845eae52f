import { Component, inject, type OnDestroy, type OnInit } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { Subscription } from 'rxjs';
import type { CoreSite } from '@core/classes/site/site';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreFileUploaderHelper } from '@core/features/fileuploader/services/fileuploader-helper';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { CoreUserProfileFieldComponent } from '../../components/user-profile-field/user-profile-field';
import type { UserSummary } from '../../services/types';
import { CoreUser, CoreUserProvider } from '../../services/user';
import { CoreUserProfileFieldDelegate } from '../../services/user-profile-field-delegate';
import { followRefreshes, followUserOfRoute, hideStreet } from '../shown-user';
import { isSamePicture } from './same-picture';

/** How to reach somebody, and what else they tell of themselves. Users change their picture here. */
@Component({
    selector: 'page-core-user-about',
    imports: [
        CoreEmptyBoxComponent,
        CoreLinkDirective,
        CoreLoadingComponent,
        CoreUserAvatarComponent,
        CoreUserProfileFieldComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './about.html',
    styleUrl: './about.scss',
})
export class CoreUserAboutPage implements OnInit, OnDestroy {
    courseId = 0;
    userId = 0;
    user?: UserSummary;
    title = '';
    interests?: string[];
    hasContact = false;
    hasDetails = false;
    displayTimezone = false;
    canShowDepartment = false;
    canChangeProfilePicture = false;
    userLoaded = false;

    protected site!: CoreSite;
    private readonly route = inject(ActivatedRoute);
    private refreshListener?: ListenerHandle;
    private routeSubscription?: Subscription;

    /** The site's two answers about the picture can differ for good: the page reads them anew only once. */
    private hasReadPictureAgain = false;

    async ngOnInit(): Promise<void> {
        try {
            this.site = CoreSites.getRequiredCurrentSite();
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        this.refreshListener = followRefreshes(this.site.getId(), () => this.user);
        this.routeSubscription = followUserOfRoute(this.route, () => this.show());
        await this.show();
    }

    ngOnDestroy(): void {
        this.refreshListener?.off();
        this.routeSubscription?.unsubscribe();
    }

    async refreshUser(refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(CoreUser.invalidateUserCache(this.userId));
        await this.fetchUser();
        void refresher?.complete();

        if (this.user) {
            const { courseId, userId, user } = this;
            CoreEvents.trigger(
                CoreUserProvider.USER_PROFILE_REFRESHED,
                { siteId: this.site.getId(), courseId, userId, user },
                this.site.getId(),
            );
        }
    }

    async changeProfilePicture(): Promise<void> {
        let modal: { dismiss(): unknown } | undefined;

        try {
            const { itemid } = await CoreFileUploaderHelper.selectAndUploadFile(
                -1,
                Translate.instant('core.user.newpicture'),
                CoreMimetypeUtils.getGroupMimeInfo('image', 'mimetypes'),
            );
            modal = await CoreDomUtils.showModalLoading('core.sending', true);

            const url = await CoreUser.changeProfilePicture(itemid, this.userId, this.site.getId());

            this.announcePicture(url);
            void ignoreErrors(CoreSites.updateSiteInfo(this.site.getId()));
            void this.refreshUser();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.user.errorchangepicture', true);
        } finally {
            void modal?.dismiss();
        }
    }

    async openInterest(interest: string): Promise<void> {
        await CoreNavigator.navigateToSitePath('/tag/index', { params: { tagName: interest } });
    }

    /** Shows the person that the page was opened for. */
    private async show(): Promise<void> {
        const userId = CoreNavigator.getRouteNumberParam('userId') ?? 0;
        const isSelf = userId === this.site.getUserId();

        this.userId = userId;
        this.courseId = CoreNavigator.getRouteNumberParam('courseId') ?? 0;
        this.canShowDepartment = !isSelf;
        this.canChangeProfilePicture =
            isSelf &&
            !this.courseId &&
            this.site.canUploadFiles() &&
            !CoreUser.isUpdatePictureDisabledInSite(this.site);
        this.user = undefined;
        this.title = '';
        this.userLoaded = false;
        this.hasReadPictureAgain = false;

        await this.fetchUser();
        this.userLoaded ||= userId === this.userId;
    }

    private async fetchUser(): Promise<void> {
        const { userId } = this;

        try {
            const user = await CoreUser.getProfile(userId, this.courseId);
            await CoreUserProfileFieldDelegate.loadFieldComponents(user.customfields);
            if (userId !== this.userId) {
                return;
            }

            const interests = await Promise.all((user.interests?.split(',') ?? []).map(getPlainName));
            if (userId !== this.userId) {
                return;
            }

            this.interests = interests.map(interest => interest.trim());
            this.hasContact = !!(user.email || user.phone1 || user.phone2 || user.city || user.country || user.address);
            this.hasDetails = !!(user.url || user.interests || user.customfields?.length);

            hideStreet(user);
            this.title = user.fullname;
            this.user = user;

            const timezone = this.site.getStoredConfig('timezone');
            this.displayTimezone = !!timezone;
            if (timezone && user.timezone === CoreUserProvider.USER_PROFILE_SERVER_TIMEZONE) {
                user.timezone = timezone;
            }

            await this.checkUserImageUpdated();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.user.errorloaduser', true);
        }
    }

    /** The rest of the app shows the picture that the site's information has: it must be the profile's. */
    private async checkUserImageUpdated(): Promise<void> {
        const { user } = this;
        if (!user || user.id !== this.site.getUserId() || !this.site.getInfo() || !this.isUserAvatarDirty()) {
            return;
        }

        try {
            await CoreSites.updateSiteInfo(this.site.getId());
        } catch {
            this.announcePicture(user.profileimageurl);
        }

        if (!this.isUserAvatarDirty()) {
            this.announcePicture(user.profileimageurl);
        } else if (!this.hasReadPictureAgain) {
            this.hasReadPictureAgain = true;
            await this.refreshUser();
        }
    }

    private isUserAvatarDirty(): boolean {
        return (
            !!this.user &&
            !isSamePicture(this.user.profileimageurl, this.site.getInfo()?.userpictureurl, this.site.getURL())
        );
    }

    private announcePicture(picture: string): void {
        const siteId = this.site.getId();

        CoreEvents.trigger(
            CoreUserProvider.USER_PROFILE_PICTURE_UPDATED,
            { siteId, userId: this.userId, picture },
            siteId,
        );
    }
}

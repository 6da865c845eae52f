/*
 * Shows a user's contact data, interests and custom profile fields, and lets users replace their
 * own picture. The route's parameters decide whose profile it is and what is allowed, and
 * prepare() derives what the page shows from the user that was read. A further part of the loader
 * compares the profile's picture with the one in the site's information. When they differ, it
 * updates that information, and then either announces the picture or has the profile read once
 * more.
 */
import { Component } from '@angular/core';
import type { ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreFileUploaderHelper } from '@core/features/fileuploader/services/fileuploader-helper';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { CoreEvents } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { CoreUserProfileFieldComponent } from '../../components/user-profile-field/user-profile-field';
import type { UserSummary } from '../../services/types';
import { CoreUser, CoreUserProvider } from '../../services/user';
import { CoreUserProfileFieldDelegate } from '../../services/user-profile-field-delegate';
import { CoreUserPage } from '../user-page';
import { isSamePicture } from './same-picture';

/** How to reach somebody, and what else they tell of themselves. Users change their picture here. */
@Component({
    selector: 'page-core-user-about',
    imports: [
        CoreLinkDirective,
        CoreLoadedComponent,
        CoreUserAvatarComponent,
        CoreUserProfileFieldComponent,
        LIST_PARTS,
        PAGE_PARTS,
    ],
    templateUrl: './about.html',
    styleUrl: './about.scss',
})
export class CoreUserAboutPage extends CoreUserPage {
    interests?: string[];
    hasContact = false;
    hasDetails = false;
    displayTimezone = false;
    canShowDepartment = false;
    canChangeProfilePicture = false;

    /** The site's two answers about the picture can differ for good: the page reads them anew only once. */
    private hasReadPictureAgain = false;

    constructor() {
        super();
        this.loader.addPart({ read: () => this.checkUserImageUpdated() });
    }

    async changeProfilePicture(): Promise<void> {
        // Stays undefined when choosing or uploading the file fails, so the cleanup at the end has
        // to allow for that.
        let modal: { dismiss(): unknown } | undefined;

        try {
            const { itemid } = await CoreFileUploaderHelper.selectAndUploadFile(
                -1,
                Translate.instant('core.user.newpicture'),
                CoreMimetypeUtils.getGroupMimeInfo('image', 'mimetypes'),
            );
            modal = await CoreDomUtils.showModalLoading('core.sending', true);

            const url = await CoreUser.changeProfilePicture(itemid, this.userId, this.site.getId());

            // The new address is announced right away. Updating the site's information and
            // reloading the page go on in the background, so the loading message doesn't wait for
            // them.
            this.announcePicture(url);
            void ignoreErrors(CoreSites.updateSiteInfo(this.site.getId()));
            void this.loader.refresh();
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'core.user.errorchangepicture', true);
        } finally {
            void modal?.dismiss();
        }
    }

    async openInterest(interest: string): Promise<void> {
        await CoreNavigator.navigateToSitePath('/tag/index', { params: { tagName: interest } });
    }

    protected override readParams(): void {
        // Compared before a missing parameter is turned into 0, so a route without a user never
        // counts as the user's own profile.
        const isSelf = CoreNavigator.getRouteNumberParam('userId') === this.site.getUserId();

        this.userId = CoreNavigator.getRouteNumberParam('userId') ?? 0;
        this.courseId = CoreNavigator.getRouteNumberParam('courseId') ?? 0;
        this.canShowDepartment = !isSelf;
        // The picture can be changed only on the user's own profile outside a course, and only
        // where the site accepts uploads and hasn't disabled the feature.
        this.canChangeProfilePicture =
            isSelf &&
            !this.courseId &&
            this.site.canUploadFiles() &&
            !CoreUser.isUpdatePictureDisabledInSite(this.site);
        this.hasReadPictureAgain = false;
    }

    protected override async prepare(user: UserSummary): Promise<ShowContent> {
        // Names are made plain before they are trimmed. "birds , chess" is split into "birds " and
        // " chess" and ends up as two clean names, while an empty string gives one empty name that
        // is filtered out below.
        const [interests] = await Promise.all([
            Promise.all((user.interests?.split(',') ?? []).map(getPlainName)),
            CoreUserProfileFieldDelegate.loadFieldComponents(user.customfields),
        ]);

        // The page's fields change only when this function is called, so the waiting above leaves
        // what is on the screen as it was.
        return () => {
            this.interests = interests.map(interest => interest.trim()).filter(Boolean);
            this.hasContact = !!(user.email || user.phone1 || user.phone2 || user.city || user.country || user.address);
            this.hasDetails = !!(user.url || user.interests || user.customfields?.length);

            const timezone = this.site.getStoredConfig('timezone');
            this.displayTimezone = !!timezone;
            // A user who follows the server's time zone gets the site's name for it. This changes
            // the user object itself, and without a stored time zone the value stays as it came.
            if (timezone && user.timezone === CoreUserProvider.USER_PROFILE_SERVER_TIMEZONE) {
                user.timezone = timezone;
            }
        };
    }

    /** The rest of the app shows the picture that the site's information has: it must be the profile's. */
    private async checkUserImageUpdated(): Promise<void> {
        const { user } = this;
        // Only the signed-in user's picture is also in the site's information, so there is nothing
        // to compare for others. Equal pictures end here as well, without a request.
        if (!user || user.id !== this.site.getUserId() || !this.site.getInfo() || !this.isUserAvatarDirty()) {
            return;
        }

        try {
            await CoreSites.updateSiteInfo(this.site.getId());
        } catch {
            // A failed update doesn't end the method: the profile's picture is announced, and the
            // comparison below still runs with the information as it stands.
            this.announcePicture(user.profileimageurl);
        }

        // This compares again, now with the updated information. If the pictures agree, the site's
        // information was the old one, and the rest of the app is told of the picture.
        if (!this.isUserAvatarDirty()) {
            this.announcePicture(user.profileimageurl);
        } else if (!this.hasReadPictureAgain) {
            // Set before the refresh, because that leads back to this method. If the pictures
            // still differ then, neither branch applies and the loop ends.
            this.hasReadPictureAgain = true;
            void this.loader.refresh(undefined, true);
        }
    }

    /**
     * Without a user there is nothing to compare, which counts as up to date. The site's address
     * is passed along because pictures are not compared by their plain URLs alone: a theme's
     * default picture may differ in theme and version and still be the same.
     */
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

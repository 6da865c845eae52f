import { Injectable } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { type ActivityInstance, CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreSites } from '@core/services/sites';
import { CoreMimetypeUtils } from '@core/services/utils/mimetype';
import { makeSingleton } from '@core/singletons/singletons';
import { URL_COMPONENT } from '../component';

export interface UrlRecord extends ActivityInstance {
    /** As the teacher has typed it. The module's contents have it with its parameters. */
    externalurl: string;
    display: number;

    /** In the site's own notation. */
    displayoptions: string;
}

/** What opens better outside of a page of the app. */
const DOWNLOADED_TYPES = ['application/zip', 'application/x-tar', 'application/g-zip', 'application/pdf', 'text/html'];

/** Reads links, and knows how each is best shown on a device. */
@Injectable({ providedIn: 'root' })
export class AddonModUrlProvider extends CoreCourseActivityServiceBase<UrlRecord> {
    constructor() {
        super({ modName: 'url', component: URL_COMPONENT });
    }

    /** One of the display codes, never the automatic one. -1 when nothing is known of the link. */
    getFinalDisplayType(url?: Pick<UrlRecord, 'externalurl' | 'display'>): number {
        if (!url) {
            return -1;
        }

        const { externalurl, display } = url;
        const extension = CoreMimetypeUtils.guessExtensionFromUrl(externalurl);

        if (display === CoreConstants.RESOURCELIB_DISPLAY_EMBED && extension === 'pdf') {
            return CoreConstants.RESOURCELIB_DISPLAY_DOWNLOAD;
        }
        if (display !== CoreConstants.RESOURCELIB_DISPLAY_AUTO) {
            return display;
        }

        const isPage = externalurl.includes('.php');
        if (isPage && !externalurl.includes('file.php') && CoreSites.getCurrentSite()?.containsUrl(externalurl)) {
            return CoreConstants.RESOURCELIB_DISPLAY_OPEN;
        }

        const isHostOnly = externalurl.includes('//') && externalurl.split('/').length === 3;
        const mimetype =
            isPage || isHostOnly || externalurl.endsWith('/') ? 'text/html' : CoreMimetypeUtils.getMimeType(extension);

        if (mimetype && DOWNLOADED_TYPES.includes(mimetype)) {
            return CoreConstants.RESOURCELIB_DISPLAY_DOWNLOAD;
        }

        return CoreMimetypeUtils.canBeEmbedded(extension)
            ? CoreConstants.RESOURCELIB_DISPLAY_EMBED
            : CoreConstants.RESOURCELIB_DISPLAY_OPEN;
    }

    /** The icon of the file that an address leads to. Nothing when it leads to a page, or who knows where. */
    guessIcon(url = ''): string {
        if (url.split('/').length < 4 || url.endsWith('/') || CoreMimetypeUtils.getFileExtension(url) === 'php') {
            return '';
        }

        const icon = CoreMimetypeUtils.getFileIcon(url);
        const saysNothing = ['unknown', 'html'].some(type => icon === CoreMimetypeUtils.getFileIconForType(type));

        return saysNothing ? '' : icon;
    }
}

export const AddonModUrl = makeSingleton(AddonModUrlProvider);

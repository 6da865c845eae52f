/*
 * Puts the download menu of the card base on a course that is already open. The status is followed
 * from the start if the site allows offline use, and the button shows a spinner, the status icon
 * or a cloud with a tick from the record that the base keeps up to date. What belongs to a list,
 * such as stars and opening, is switched off or left empty.
 */
import { Component, Input, type OnInit } from '@angular/core';
import type { Params } from '@angular/router';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreSites } from '@core/services/sites';
import { CoreCoursesCourseCardBase } from '../course-card';

/** Downloads the open course, or removes it from the device. */
@Component({
    selector: 'core-courses-course-downloads-button',
    imports: [BASIC_PARTS],
    template: `
        @if (canDownload) {
            <ion-button
                fill="clear"
                [attr.aria-label]="
                    isDownloaded
                        ? ('core.labelledtext'
                          | translate
                              : {
                                    label: 'core.course.managedownloads' | translate,
                                    text: 'core.downloaded' | translate,
                                })
                        : ('core.course.managedownloads' | translate)
                "
                [core-action]="event => showCourseOptionsMenu(event)"
            >
                @if (prefetchCourseData.loading) {
                    <ion-spinner slot="icon-only" aria-hidden="true" />
                } @else {
                    <ion-icon
                        slot="icon-only"
                        [name]="isDownloaded ? 'cloud-done' : prefetchCourseData.icon"
                        aria-hidden="true"
                    />
                }
            </ion-button>
        }
    `,
})
export class CoreCoursesCourseDownloadsButtonComponent extends CoreCoursesCourseCardBase implements OnInit {
    /** The section that the user is looking at. */
    @Input() getSectionId?: () => Promise<number | undefined>;

    protected override readonly hasDownloadsOnly = true;
    /** Single sections and activities can be downloaded even where whole courses can't. */
    protected readonly canDownload = !CoreSites.getCurrentSite()?.isOfflineDisabled();
    protected readonly isStarred = false;

    /**
     * Skipped where downloads are off, since no button would show the status. The decision is made
     * once, when the component is created.
     */
    ngOnInit(): void {
        if (this.canDownload) {
            void this.followCourseStatus();
        }
    }

    /** The course is open already. */
    openCourse(): void {}

    /**
     * Nothing to derive: the template reads the status directly from the base.
     */
    protected updateCourseFields(): void {}

    protected override async getDownloadsParams(): Promise<Params> {
        // Keeps the title from the base and adds the section, asked for at the moment the user
        // opens the page. Without the input, sectionId is undefined.
        return { ...(await super.getDownloadsParams()), sectionId: await this.getSectionId?.() };
    }
}

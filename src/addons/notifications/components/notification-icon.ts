/*
 * Shows the picture beside a notification: the sender's avatar if there is a profile picture,
 * otherwise the notification's own icon, and a bell if there is none or it can't be loaded. The
 * host is hidden from screen readers and the image has an empty `alt`, so whatever the picture
 * tells must also stand in the text next to it.
 */
import { Component, Input } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreExternalContentDirective } from '@core/directives/external-content';
import { NOTIFICATIONS_COMPONENT } from '../constants';
import type { FormattedNotification } from '../services/types';

/** Who has sent a notification, or what it is about. */
@Component({
    selector: 'addon-notifications-icon',
    imports: [BASIC_PARTS, CoreExternalContentDirective, CoreUserAvatarComponent],
    template: `
        @if (notification.profileimageurlfrom) {
            <core-user-avatar
                [userId]="notification.useridfrom"
                [fullname]="notification.userfromfullname"
                [profileUrl]="notification.profileimageurlfrom"
                [linkProfile]="false"
            />
        } @else if (notification.iconurl && !hasFailed) {
            <img
                core-external-content
                [src]="notification.iconurl"
                [component]="component"
                alt=""
                (error)="hasFailed = true"
            />
        } @else {
            <ion-icon name="fas-bell" />
        }
    `,
    styles: `
        :host {
            display: flex;
            align-items: center;
            justify-content: center;
            width: var(--core-touch);
            height: var(--core-touch);
            margin-inline-end: var(--core-space-2);
        }

        img {
            width: var(--core-space-3);
        }

        ion-icon {
            color: var(--core-text-soft);
            font-size: var(--core-text-xl);
        }
    `,
    host: { 'aria-hidden': 'true' },
})
export class AddonNotificationsIconComponent {
    /**
     * Angular sets this after the constructor has run, so it can't be read there.
     */
    @Input({ required: true }) notification!: FormattedNotification;

    /**
     * Set by the image's error event, which makes the template go on to the bell.
     */
    protected hasFailed = false;
    /**
     * A template reaches only members of its class, so the constant is repeated here for
     * `core-external-content`.
     */
    protected readonly component = NOTIFICATIONS_COMPONENT;
}

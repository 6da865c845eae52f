/*
 * Lists the users it is given as items that lead to their profiles. The whole item carries the
 * link, so the avatar's own link is turned off, and the avatar is hidden from screen readers
 * because the name is next to it. With no items the list is empty.
 */
import { Component, Input } from '@angular/core';
import { LIST_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreUserLinkDirective } from '@core/directives/user-link';
import type { TaggedUser } from '../../services/handlers/tag-area';

/** The people who are interested in what a tag names. */
@Component({
    selector: 'core-user-tag-area',
    imports: [CoreUserAvatarComponent, CoreUserLinkDirective, LIST_PARTS],
    template: `
        <ion-list class="core-card-list">
            @for (user of items; track user.id) {
                <ion-item button detail core-user-link [userId]="user.id">
                    <core-user-avatar slot="start" aria-hidden="true" [user]="user" [linkProfile]="false" />
                    <ion-label>{{ user.fullname }}</ion-label>
                </ion-item>
            }
        </ion-list>
    `,
})
export class CoreUserTagAreaComponent {
    @Input() items: TaggedUser[] = [];
}

/*
 * Draws tagged things as a flat list, one row for each, with a heading and, where there are any,
 * details and a picture. An item marked as a portrait gets an avatar even without a picture
 * address, and its details then serve as the person's name. Any other item gets an image only if
 * it has an address for one. Rows are tracked by their position, so two equal items don't clash,
 * and only a row with an address looks like a button.
 */
import { Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreExternalContentDirective } from '@core/directives/external-content';
import { CoreLinkDirective } from '@core/directives/link';
import type { TagFeedItem } from '../../services/types';

/** Most kinds of things with a tag: posts, entries, pages. */
@Component({
    selector: 'core-tag-feed',
    imports: [BASIC_PARTS, CoreExternalContentDirective, CoreLinkDirective, CoreUserAvatarComponent, LIST_PARTS],
    template: `
        <ion-list class="core-card-list">
            @for (item of items; track $index) {
                <ion-item core-link [capture]="true" [href]="item.url" [button]="!!item.url" [detail]="!!item.url">
                    @if (item.isPortrait) {
                        <core-user-avatar
                            slot="start"
                            aria-hidden="true"
                            [fullname]="item.details"
                            [profileUrl]="item.pictureUrl"
                        />
                    } @else if (item.pictureUrl) {
                        <img slot="start" alt="" core-external-content [src]="item.pictureUrl" />
                    }
                    <ion-label class="ion-text-wrap">
                        {{ item.heading }}
                        @if (item.details) {
                            <p>{{ item.details }}</p>
                        }
                    </ion-label>
                </ion-item>
            }
        </ion-list>
    `,
    styles: `
        img {
            width: var(--core-space-4);
            height: var(--core-space-4);
            object-fit: contain;
        }
    `,
})
export class CoreTagFeedComponent {
    /**
     * The name is fixed by what `TagAreaHandler.getComponent` promises: the result of
     * `parseContent` comes in as `items`.
     */
    @Input() items: TagFeedItem[] = [];
}

/*
 * Shows the picture at the given address in a round frame as large as an avatar, or an icon of
 * people if there is no address or the picture fails to load.
 */
import { Component, Input } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreExternalContentDirective } from '@core/directives/external-content';

/** The picture of a group conversation, in place of a person's. */
@Component({
    selector: 'addon-messages-group-picture',
    imports: [BASIC_PARTS, CoreExternalContentDirective],
    template: `
        @if (url) {
            <img core-external-content [src]="url" alt="" (error)="url = undefined" />
        } @else {
            <ion-icon name="fas-users" aria-hidden="true" />
        }
    `,
    styles: `
        :host {
            display: flex;
            flex: none;
            align-items: center;
            justify-content: center;
            width: var(--core-avatar-size, 40px);
            height: var(--core-avatar-size, 40px);
            overflow: hidden;
            border-radius: 50%;
            font-size: var(--core-text-sm);
            color: var(--core-accent);
            background: var(--core-accent-soft);
        }

        img {
            width: 100%;
            height: 100%;
            object-fit: cover;
        }
    `,
})
export class AddonMessagesGroupPictureComponent {
    /**
     * Null, undefined and an empty address all give the icon. The template clears this field when
     * loading fails, and the icon then stays until the parent binds a different address, since
     * Angular sets an input again only when the bound value changes.
     */
    @Input() url?: string | null;
}

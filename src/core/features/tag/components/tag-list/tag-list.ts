/*
 * Draws one chip for each tag and opens the page of the tag that is chosen. Tags are told apart by
 * their id, so an id should occur only once in the list.
 */
import { Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import type { TagItem } from '../../services/types';

/** The tags of something. Each leads to all that has it. */
@Component({
    selector: 'core-tag-list',
    imports: [BASIC_PARTS, LIST_PARTS],
    template: `
        @for (tag of tags; track tag.id) {
            <ion-chip role="link" [core-action]="() => openTag(tag)">{{ tag.rawname }}</ion-chip>
        }
    `,
    styles: `
        :host {
            display: flex;
            flex-wrap: wrap;
        }

        ion-chip {
            min-height: var(--core-touch);
            margin-inline: 0 var(--core-space-1);
        }
    `,
})
export class CoreTagListComponent {
    @Input() tags: readonly TagItem[] = [];

    /**
     * Hands over the values under the names that `CoreTagQuery.readQuery` looks for. The context
     * of the tag's use becomes `fromContextId`, and what isn't given here, such as the area, falls
     * back to its default there.
     */
    async openTag({ id, rawname, tagcollid, taginstancecontextid }: TagItem): Promise<void> {
        await CoreNavigator.navigateToSitePath('/tag/index', {
            params: { tagId: id, tagName: rawname, collectionId: tagcollid, fromContextId: taginstancecontextid },
        });
    }
}

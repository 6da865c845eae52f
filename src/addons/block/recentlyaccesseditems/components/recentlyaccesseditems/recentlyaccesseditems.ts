/*
 * Shows a row of the activities opened last and opens the one that is tapped. The items come from
 * the service, which also owns their cache; the component only holds the list on display and the
 * id of its scrolling element.
 */
import { Component, type OnInit } from '@angular/core';
import type { ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreBlockBaseComponent } from '@core/features/block/classes/base-block-component';
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { CoreModIconComponent } from '@core/features/course/components/mod-icon/mod-icon';
import { CoreTextUtils } from '@core/services/utils/text';
import { getUniqueId } from '@core/utils/values';
import { AddonBlockRecentlyAccessedItems, type RecentlyAccessedItem } from '../../services/recentlyaccesseditems';

/** What the user has opened last. */
@Component({
    selector: 'addon-block-recentlyaccesseditems',
    imports: [BASIC_PARTS, CoreFormatTextDirective, CoreLoadedComponent, CoreModIconComponent, LIST_PARTS],
    templateUrl: './recentlyaccesseditems.html',
    styleUrl: '../../../../../core/features/block/classes/row-block.scss',
})
export class AddonBlockRecentlyAccessedItemsComponent extends CoreBlockBaseComponent implements OnInit {
    items: RecentlyAccessedItem[] = [];
    scrollElementId = '';

    constructor() {
        super('AddonBlockRecentlyAccessedItemsComponent');
    }

    override async ngOnInit(): Promise<void> {
        // A page can hold this block more than once, so the id needs a unique part. It is set
        // before the base class begins its own start.
        const id = getUniqueId('AddonBlockRecentlyAccessedItemsComponent-Scroll');

        this.scrollElementId = `addon-block-recentlyaccesseditems-scroll-${id}`;
        await super.ngOnInit();
    }

    override async invalidateContent(): Promise<void> {
        await AddonBlockRecentlyAccessedItems.invalidateRecentItems();
    }

    async action(event: Event, item: RecentlyAccessedItem): Promise<void> {
        // Stops the browser from following the link itself and keeps the tap from reaching outer
        // elements; openLink alone decides where to go.
        event.preventDefault();
        event.stopPropagation();
        // Decoding turns "?id=5&amp;section=2" into "?id=5&section=2"; undecoded, the second
        // parameter would be named "amp;section".
        await CoreContentLinksHelper.openLink(CoreTextUtils.decodeHTMLEntities(item.viewurl));
    }

    protected override async fetchContent(): Promise<ShowContent> {
        const items = await AddonBlockRecentlyAccessedItems.getRecentItems();

        // The new items are put in place only when the caller runs this function, so the old ones
        // stay until then.
        return () => (this.items = items);
    }
}

import type { Params } from '@angular/router';
import {
    CoreRoutedItemsManagerSource,
    type LoadedItemsPage,
} from '@core/classes/items-management/routed-items-manager-source';
import { AddonBadges, type IssuedBadge } from '../services/badges';

/** The badges that somebody has got, in one course or in all of them (0). */
export class AddonBadgesUserBadgesSource extends CoreRoutedItemsManagerSource<IssuedBadge> {
    constructor(
        readonly COURSE_ID: number,
        readonly USER_ID: number,
    ) {
        super();
    }

    override getItemPath({ uniquehash }: IssuedBadge): string {
        return uniquehash;
    }

    /** By these the badge finds its neighbours. */
    override getItemQueryParams(): Params {
        return { courseId: this.COURSE_ID, userId: this.USER_ID };
    }

    protected override async loadPageItems(): Promise<LoadedItemsPage<IssuedBadge>> {
        return { items: await AddonBadges.getUserBadges(this.COURSE_ID, this.USER_ID) };
    }
}

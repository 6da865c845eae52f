import { CoreTagAreaDelegate } from '../services/tag-area-delegate';
import type { TagIndexArea } from '../services/types';

/** The things of one kind that have a tag, or a page of them. */
export interface TagArea {
    id: number;
    componentName: string;
    itemType: string;
    nameKey: string;
    items: unknown[];
    canLoadMore: boolean;
}

export async function readArea({ ta, component, itemtype, content, nextpageurl }: TagIndexArea): Promise<TagArea> {
    return {
        id: ta,
        componentName: component,
        itemType: itemtype,
        nameKey: CoreTagAreaDelegate.getDisplayNameKey(component, itemtype),
        items: (await CoreTagAreaDelegate.parseContent(component, itemtype, content)) ?? [],
        canLoadMore: !!nextpageurl,
    };
}

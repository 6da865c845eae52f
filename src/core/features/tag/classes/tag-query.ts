import type { Params } from '@angular/router';
import { CoreNavigator } from '@core/services/navigator';

/** Which tag a page is about, and where its things are looked for. */
export abstract class CoreTagQuery {
    /** 0 where only the name is known. */
    tagId = 0;
    tagName = '';
    collectionId = 0;

    /** The kind of things; 0 for all. */
    areaId = 0;

    /** Where the user has found the tag. */
    fromContextId = 0;
    contextId = 0;
    recursive = true;

    /** In the order in which `CoreTag` takes them. */
    protected get query(): [number, string, number, number, number, number, boolean] {
        const { tagId, tagName, collectionId, areaId, fromContextId, contextId, recursive } = this;

        return [tagId, tagName, collectionId, areaId, fromContextId, contextId, recursive];
    }

    /** Takes over what the page was opened with. */
    protected readQuery(params: Params): void {
        const readNumber = (name: string): number | undefined => CoreNavigator.getRouteNumberParam(name, { params });

        this.tagId = readNumber('tagId') || 0;
        this.tagName = CoreNavigator.getRouteParam('tagName', { params }) ?? '';
        this.collectionId = readNumber('collectionId') || 0;
        this.areaId = readNumber('areaId') || 0;
        this.fromContextId = readNumber('fromContextId') || 0;
        this.contextId = readNumber('contextId') || 0;
        this.recursive = CoreNavigator.getRouteBooleanParam('recursive', { params }) ?? true;
    }
}

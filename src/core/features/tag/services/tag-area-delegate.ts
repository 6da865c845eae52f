import { Injectable, type Type } from '@angular/core';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import { makeSingleton } from '@core/singletons/singletons';

/** Shows the tagged things of one kind. */
export interface TagAreaHandler extends DelegateHandler {
    /** The site's component and kind of item, such as "mod_forum/forum_posts". */
    type: string;

    /** Reads the things out of the list that the site has drawn. Without any, the app can't show the area. */
    parseContent(content: string): unknown[] | Promise<unknown[]>;

    /** Gets them as its input `items`. */
    getComponent(): Type<unknown> | Promise<Type<unknown>>;
}

/** Knows how to show what has a tag, by kinds of things. */
@Injectable({ providedIn: 'root' })
export class CoreTagAreaDelegateService extends CoreDelegate<TagAreaHandler> {
    protected override readonly handlerNameProperty = 'type';

    constructor() {
        super('CoreTagAreaDelegate');
    }

    async parseContent(component: string, itemType: string, content: string): Promise<unknown[] | undefined> {
        // Who opens the app with the address of a tag asks early.
        await this.handlersInitPromise;

        return this.getHandler(`${component}/${itemType}`, true)?.parseContent(content);
    }

    async getComponent(component: string, itemType: string): Promise<Type<unknown> | undefined> {
        await this.handlersInitPromise;

        return this.getHandler(`${component}/${itemType}`, true)?.getComponent();
    }

    getDisplayNameKey(component: string, itemType: string): string {
        return `${component.startsWith('mod_') ? `addon.${component}` : 'core.tag'}.tagarea_${itemType}`;
    }
}

export const CoreTagAreaDelegate = makeSingleton(CoreTagAreaDelegateService);

import { CorePlatform } from '@core/services/platform';

/** What tells an id from a text that a page was given. The account follows. */
const PREFIX = 'core-param-';

/** Characters. */
const SPARE_ROOM = 50_000;

/**
 * Keeps the objects that pages are given, while the address carries their ids.
 * In a browser they are also written down, so that a page still has them after it is loaded anew.
 */
export class ObjectParams {
    private readonly objects = new Map<string, object>();

    /** Gives the id that stands for the object, which is the account's own. */
    store(object: object, siteId: string): string {
        const id = `${PREFIX}${siteId}-${crypto.randomUUID()}`;
        this.objects.set(id, object);

        if (!CorePlatform.isMobile()) {
            writeDown(id, object);
        }

        return id;
    }

    /**
     * What a page was given: the object of an id, or the value itself. An object is forgotten, but for what was written down.
     * There is nothing for an id from another device or account: addresses are kept and sent on.
     */
    take(value: unknown, siteId: string): unknown {
        if (typeof value !== 'string' || !value.startsWith(PREFIX)) {
            return value ?? undefined;
        }

        const isOfOther = siteId && !value.startsWith(`${PREFIX}-`) && !value.startsWith(`${PREFIX}${siteId}-`);
        if (isOfOther) {
            return undefined;
        }

        const object = this.objects.get(value);
        this.objects.delete(value);

        if (object || CorePlatform.isMobile()) {
            return object;
        }

        const json = localStorage.getItem(value);

        return json ? JSON.parse(json) : undefined;
    }
}

/** An address without the ids of objects. */
export const withoutObjectParams = (url: string): string => url.replace(new RegExp(`${PREFIX}[\\w-]+`, 'g'), '');

/** Deletes what was written down for an account. */
export function forgetObjectParams(siteId: string): void {
    forget(`${PREFIX}${siteId}-`);
}

function forget(prefix: string): void {
    Object.keys(localStorage)
        .filter(key => key.startsWith(prefix))
        .forEach(key => localStorage.removeItem(key));
}

/** Fails while there is still room for the little that others store. */
function setItem(id: string, json: string): void {
    localStorage.setItem(id, json.padEnd(json.length + SPARE_ROOM));
    localStorage.setItem(id, json);
}

function writeDown(id: string, object: object): void {
    try {
        const json = JSON.stringify(object);

        try {
            setItem(id, json);
        } catch {
            // The storage is full, most likely of objects that no page needs any more.
            forget(PREFIX);
            setItem(id, json);
        }
    } catch {
        // It can't be written, or is too large: the page has it until it is loaded anew.
    }
}

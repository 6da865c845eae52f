import type { Observable } from 'rxjs';
import { makeSingleton } from '@core/singletons/singletons';

export type InAppBrowserEventName = 'loadstart' | 'loadstop' | 'loaderror' | 'exit';

export interface InAppBrowserEvent {
    type: InAppBrowserEventName;

    /** Missing where the platform doesn't tell the pages of an open browser. */
    url?: string;
}

/** One open browser. */
export interface InAppBrowserObject {
    on(eventName: InAppBrowserEventName): Observable<InAppBrowserEvent>;
    close(): void;
}

/** Settings of the browser's frame. */
export interface InAppBrowserSettings {
    /** Colours are written as "#" and six hexadecimal digits. */
    toolbarcolor?: string;
    closebuttoncolor?: string;
    navigationbuttoncolor?: string;
    locationcolor?: string;
    locationtextcolor?: string;

    closebuttoncaption?: string;

    /** "yes" starts without the browser's cookies. */
    clearsessioncache?: 'yes' | 'no';
}

/** Shows web pages above the app, which stays open behind them. */
export abstract class CoreInAppBrowser {
    /** Options can also be a text of "key=value" pairs, separated by commas. */
    abstract create(url: string, target?: string, options?: string | InAppBrowserSettings): InAppBrowserObject;
}

export const InAppBrowser = makeSingleton(CoreInAppBrowser);

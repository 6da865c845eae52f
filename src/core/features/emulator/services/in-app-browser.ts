import { Injectable } from '@angular/core';
import { NEVER, Observable } from 'rxjs';
import {
    CoreInAppBrowser,
    type InAppBrowserEvent,
    type InAppBrowserEventName,
    type InAppBrowserObject,
    type InAppBrowserSettings,
} from '@core/native/in-app-browser';
import { NgZone } from '@core/singletons/angular';
import { Translate } from '@core/singletons/translate';

/** Opens pages in a tab or window of their own, the closest a browser has. */
@Injectable({ providedIn: 'root' })
export class InAppBrowserMock extends CoreInAppBrowser {
    create(
        url: string,
        target = '_blank',
        options: string | InAppBrowserSettings = 'location=yes',
    ): InAppBrowserObject {
        const optionsText =
            typeof options === 'string'
                ? options
                : Object.entries(options)
                      .map(([key, value]) => `${key}=${value}`)
                      .join(',');

        return new BrowserWindow(() => {
            const opened = window.open(url, target, optionsText);

            if (opened && target === '_blank') {
                // A foreign page must not be able to lead the app elsewhere.
                opened.opener = null;
            }

            return opened;
        });
    }
}

class BrowserWindow implements InAppBrowserObject {
    private opened: Window | null;
    private isAsking = false;

    constructor(private readonly open: () => Window | null) {
        this.opened = open();

        if (!this.opened) {
            void this.openAfterClick();
        }
    }

    on(eventName: InAppBrowserEventName): Observable<InAppBrowserEvent> {
        // A page can't follow what happens in another window, only see that it is gone.
        if (eventName !== 'exit') {
            return NEVER;
        }

        return new Observable(subscriber => {
            const timer = NgZone.runOutsideAngular(() =>
                setInterval(() => {
                    if (!this.isAsking && (!this.opened || this.opened.closed)) {
                        subscriber.next({ type: 'exit' });
                        subscriber.complete();
                    }
                }, 500),
            );

            return () => clearInterval(timer);
        });
    }

    close(): void {
        this.opened?.close();
    }

    /** Browsers block a window when the last click is too long ago. The site may have taken its time to tell the address. */
    private async openAfterClick(): Promise<void> {
        this.isAsking = true;

        try {
            const { announceBrowser } = await import('@core/services/utils/utils/browser');
            await announceBrowser(Translate.instant('core.pageisready'));
            this.opened = this.open();
        } finally {
            this.isAsking = false;
        }
    }
}

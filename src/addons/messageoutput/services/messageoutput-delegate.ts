import { Injectable } from '@angular/core';
import type { Params } from '@angular/router';
import { CoreDelegate, type DelegateHandler } from '@core/classes/delegate';
import { makeSingleton } from '@core/singletons/singletons';

/** A way in which the site delivers notifications. */
export interface MessageProcessor {
    name: string;
    displayname?: string;
    hassettings?: boolean;

    /** Whether the app has a page for its settings. Added by the app. */
    supported?: boolean;
}

/** What opens the settings of a way of delivery. */
export interface MessageOutputDisplayData {
    priority: number;

    /** Language key. */
    label: string;
    icon: string;

    /** Site path of the page. */
    page: string;
    pageParams?: Params;
}

export interface MessageOutputProcessorHandler extends DelegateHandler {
    /** The way of delivery whose settings it has. */
    processorName: string;
    getDisplayData(processor: MessageProcessor): MessageOutputDisplayData;
}

/** Knows where the settings of the site's ways of delivery are. */
@Injectable({ providedIn: 'root' })
export class AddonMessageOutputDelegateService extends CoreDelegate<MessageOutputProcessorHandler> {
    protected override readonly handlerNameProperty = 'processorName';

    constructor() {
        super('AddonMessageOutputDelegate', true);
    }

    getDisplayData(processor: MessageProcessor): MessageOutputDisplayData | undefined {
        return this.executeFunctionOnEnabled<MessageOutputDisplayData>(processor.name, 'getDisplayData', [processor]);
    }
}

export const AddonMessageOutputDelegate = makeSingleton(AddonMessageOutputDelegateService);

/*
 * Tells the message output delegate where the settings of push delivery are. The delegate finds
 * the handler by `processorName` and asks it for a label, an icon and a page. That page is the
 * constant with which the route is registered, so a changed path stays the same in both places.
 * The handler is enabled without any condition.
 */
import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import { PUSH_PROCESSOR } from '@core/site-protocol/notifications';
import type { MessageOutputDisplayData, MessageOutputProcessorHandler } from '../../../services/messageoutput-delegate';
import { DEVICES_PAGE_NAME } from '../../constants';

/** Leads from the preferences for notifications to the phones that get them. */
@Injectable({ providedIn: 'root' })
export class AddonMessageOutputAirnotifierHandlerService implements MessageOutputProcessorHandler {
    static readonly PAGE_NAME = DEVICES_PAGE_NAME;

    readonly name = 'AddonMessageOutputAirnotifier';
    readonly processorName = PUSH_PROCESSOR;

    async isEnabled(): Promise<boolean> {
        return true;
    }

    getDisplayData(): MessageOutputDisplayData {
        return {
            priority: 600,
            label: 'addon.messageoutput_airnotifier.processorsettingsdesc',
            icon: 'fas-gear',
            page: DEVICES_PAGE_NAME,
        };
    }
}

export const AddonMessageOutputAirnotifierHandler = makeSingleton(AddonMessageOutputAirnotifierHandlerService);

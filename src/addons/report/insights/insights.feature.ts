/*
 * Registers the handler for prediction action links with the content links delegate when the app
 * starts, so that matching links get its actions.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonReportInsightsActionLinkHandler } from './services/handlers/action-link';

export const AddonReportInsightsModule = makeEnvironmentProviders([
    onAppStart(() => CoreContentLinksDelegate.registerHandler(AddonReportInsightsActionLinkHandler.instance)),
]);

import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreTimeUtils } from '@core/services/utils/time';
import { Translate } from '@core/singletons/translate';

/**
 * Whether an activity has closed while its site can't be reached. The stored responses of the site may still say that it's open.
 * With a connection, the site decides: a teacher can give more time.
 *
 * @param date When it closes, in seconds. 0 if it stays open.
 */
export function hasClosedOffline(date = 0): boolean {
    const isOver = !!date && date <= CoreTimeUtils.timestamp();

    return isOver && (!CoreNetwork.isOnline() || !!CoreSites.getCurrentSite()?.isSilent());
}

/** Like `hasClosedOffline`, but returns the reason to show. */
export function getClosedReason(date = 0): string | undefined {
    return hasClosedOffline(date)
        ? Translate.instant('core.labelledtext', {
              label: Translate.instant('addon.mod_feedback.feedbackclose'),
              text: CoreTimeUtils.userDate(date * 1000),
          })
        : undefined;
}

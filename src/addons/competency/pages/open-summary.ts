import { CoreNavigator } from '@core/services/navigator';
import { ADDON_COMPETENCY_SUMMARY_PAGE } from '../constants';

/** Opens what a competency is about, beside the one that is open. */
export function openCompetencySummary(
    competencyId: number,
    contextLevel?: string,
    contextInstanceId?: number,
): Promise<boolean> {
    // A summary has the name of its page behind the id.
    const listPath = CoreNavigator.getCurrentPath().replace(
        new RegExp(`/\\d+(/${ADDON_COMPETENCY_SUMMARY_PAGE})?$`),
        '',
    );

    return CoreNavigator.navigate(`${listPath}/${competencyId}/${ADDON_COMPETENCY_SUMMARY_PAGE}`, {
        params: { contextLevel, contextInstanceId },
    });
}

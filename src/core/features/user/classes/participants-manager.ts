import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import type { UserProfileRecord } from '../services/types';
import { CoreUser } from '../services/user';
import type { CoreUserParticipantsSource } from './participants-source';

/** The list of a course's people on a screen. */
export class CoreUserParticipantsManager extends CoreListItemsManager<UserProfileRecord, CoreUserParticipantsSource> {
    /** Tells the site that the user has seen the people of the course. */
    async logView(): Promise<void> {
        const { COURSE_ID: courseId } = this.getSource();

        await ignoreErrors(CoreUser.logParticipantsView(courseId));
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_user_view_user_list',
            name: Translate.instant('core.user.participants'),
            data: { courseid: courseId, category: 'user' },
            url: `/user/index.php?id=${courseId}`,
        });
    }
}

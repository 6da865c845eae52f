import type { ActivatedRoute } from '@angular/router';
import { CoreListItemsManager } from '@core/classes/items-management/list-items-manager';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import type { UserProfileRecord } from '../services/types';
import { CoreUser } from '../services/user';
import type { CoreUserParticipantsSource } from './participants-source';

/** The list of a course's people on a screen. */
export class CoreUserParticipantsManager extends CoreListItemsManager<UserProfileRecord, CoreUserParticipantsSource> {
    /** @param isFirst A search in the list is no other view of it. */
    constructor(
        source: CoreUserParticipantsSource,
        route: ActivatedRoute,
        private readonly isFirst = true,
    ) {
        super(source, route);
    }

    protected override async logActivity(): Promise<void> {
        if (!this.isFirst) {
            return;
        }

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

/*
 * Describes the forum activity to the course pages and keeps its unread badge up to date. The
 * display data is returned at once, without a badge from here; the count is requested in the
 * background and written into that same object when it arrives. A listener repeats the request
 * each time posts of this forum are marked as read, until onDestroy is called.
 */
import { Injectable, type Type } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreConstants } from '@core/constants';
import { ACTIVITY_FEATURES, CoreModuleHandlerBase } from '@core/features/course/classes/module-base-handler';
import type { ActivityTypeHandler, ModuleDisplayData } from '@core/features/course/services/module-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreSites } from '@core/services/sites';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';

@Injectable({ providedIn: 'root' })
export class AddonModForumModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    /**
     * Also the first segment of the paths that the link handlers build, so both have to change
     * together.
     */
    static readonly PAGE_NAME = 'mod_forum';

    readonly name = 'AddonModForum';
    readonly modName = 'forum';
    protected override readonly pageName = AddonModForumModuleHandlerService.PAGE_NAME;

    /**
     * The shared features are spread first, so the entries below win where a key is in both.
     */
    readonly supportedFeatures = {
        ...ACTIVITY_FEATURES,
        [CoreConstants.FEATURE_GRADE_HAS_GRADE]: true,
        [CoreConstants.FEATURE_GRADE_OUTCOMES]: true,
        [CoreConstants.FEATURE_MOD_PURPOSE]: CoreConstants.MOD_PURPOSE_COMMUNICATION,
    };

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModForumIndexComponent;
    }

    /** The list has one of its own: it scrolls beside the opened discussion. */
    displayRefresherInSingleActivity(): boolean {
        return false;
    }

    /** With the number of posts that the user hasn't read, which follows what they read. */
    override getData(module: CourseModuleRecord, courseId: number): ModuleDisplayData {
        const data = super.getData(module, courseId) as ModuleDisplayData;
        // Changes data in place, so callers have to keep that object and not a copy of it. The
        // badge is assigned after the request succeeds: a failure leaves the previous one. A count
        // of 3 gives a text with 3 in it, while 0 or no count removes the badge.
        const update = async (readingStrategy?: ReadingStrategy): Promise<void> => {
            const { AddonModForum } = await import('../forum');
            const { unreadpostscount = 0 } = await AddonModForum.getForum(courseId, module.id, { readingStrategy });

            data.extraBadge = unreadpostscount
                ? Translate.instant('addon.mod_forum.unreadpostsnumber', { $a: unreadpostscount })
                : undefined;
        };
        const listener = CoreEvents.on(
            'addon_mod_forum_mark_read',
            async ({ moduleId }) => {
                // The event also comes for other forums, whose counts don't matter here. The
                // stored count predates the reading, hence the request to the network.
                if (moduleId === module.id) {
                    // Whoever goes back to the forum meanwhile finds it on the device.
                    await update(ReadingStrategy.ONLY_NETWORK).catch(async () => {
                        const { AddonModForum } = await import('../forum');
                        await ignoreErrors(AddonModForum.invalidateForumData(courseId));
                    });
                }
            },
            CoreSites.getCurrentSiteId(),
        );

        // Not awaited, since getData has to return synchronously. If it fails, the forum is still
        // listed, just without the count.
        void ignoreErrors(update());
        // The listener holds on to data and module, so it stays registered with them until this is
        // called.
        data.onDestroy = () => listener.off();

        return data;
    }
}

export const AddonModForumModuleHandler = makeSingleton(AddonModForumModuleHandlerService);

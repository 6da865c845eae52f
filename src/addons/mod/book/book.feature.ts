import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, registerActivityType } from '@core/features/course/activity-type';
import { CoreTagFeedAreaHandler } from '@core/features/tag/classes/feed-area-handler';
import { CoreTagAreaDelegate } from '@core/features/tag/services/tag-area-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonModBook } from './services/book';
import { AddonModBookModuleHandler, AddonModBookModuleHandlerService } from './services/handlers/module';
import { AddonModBookPrefetchHandler } from './services/handlers/prefetch';

export const AddonModBookModule = makeEnvironmentProviders([
    provideActivityPage(
        AddonModBookModuleHandlerService.PAGE_NAME,
        async () => (await import('./components/index/index')).AddonModBookIndexComponent,
    ),
    provideActivityPage(
        AddonModBookModuleHandlerService.PAGE_NAME,
        async () => (await import('./components/contents/contents')).AddonModBookContentsComponent,
        { subPath: 'contents', ownsNavigation: true },
    ),
    onAppStart(() => {
        registerActivityType({
            handler: AddonModBookModuleHandler.instance,
            downloads: AddonModBookPrefetchHandler.instance,
            instanceIdParam: 'b',
            isEnabledOnSite: siteId => AddonModBook.isPluginEnabled(siteId),
            getLinkOptions: ({ chapterid }) => ({
                nextNavigation: {
                    path: 'contents',
                    options: { params: { chapterId: chapterid ? parseInt(chapterid, 10) : undefined } },
                },
            }),
        });
        CoreTagAreaDelegate.registerHandler(
            new CoreTagFeedAreaHandler('AddonModBookTagAreaHandler', 'mod_book/book_chapters'),
        );
    }),
]);

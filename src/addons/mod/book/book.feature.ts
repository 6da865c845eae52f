/*
 * Registers the book activity with the app: its type, with first screen, downloads and links, a
 * second page for the contents, and a tag area that is added when the app starts.
 */
import { makeEnvironmentProviders } from '@angular/core';
import { provideActivityPage, provideActivityType } from '@core/features/course/activity-type';
import { READING_FEATURES } from '@core/features/course/classes/module-base-handler';
import { CoreTagFeedAreaHandler } from '@core/features/tag/classes/feed-area-handler';
import { CoreTagAreaDelegate } from '@core/features/tag/services/tag-area-delegate';
import { onAppStart } from '@core/utils/feature';
import { AddonModBook } from './services/book';
import { AddonModBookPrefetchHandler } from './services/handlers/prefetch';

export const AddonModBookModule = makeEnvironmentProviders([
    provideActivityType({
        name: 'AddonModBook',
        modName: 'book',
        supportedFeatures: READING_FEATURES,
        loadScreen: async () => (await import('./components/index/index')).AddonModBookIndexComponent,
        // A function, so the handler's instance is looked up when asked for and not while this
        // list is built.
        downloads: () => AddonModBookPrefetchHandler.instance,
        instanceIdParam: 'b',
        isEnabledOnSite: siteId => AddonModBook.isPluginEnabled(siteId),
        // A link with chapterid=12 leads on to the contents page with chapterId 12, which that
        // page takes from its query. Without one the value is undefined, and the page turns to the
        // chapter viewed last.
        getLinkOptions: ({ chapterid }) => ({
            nextNavigation: {
                path: 'contents',
                options: { params: { chapterId: chapterid ? parseInt(chapterid, 10) : undefined } },
            },
        }),
    }),
    provideActivityPage(
        'mod_book',
        async () => (await import('./components/contents/contents')).AddonModBookContentsComponent,
        { subPath: 'contents', ownsNavigation: true },
    ),
    onAppStart(() => {
        CoreTagAreaDelegate.registerHandler(
            new CoreTagFeedAreaHandler('AddonModBookTagAreaHandler', 'mod_book/book_chapters'),
        );
    }),
]);

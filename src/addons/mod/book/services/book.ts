/*
 * Fetches chapter texts and keeps the user's place in each book. The texts are found through a map
 * that getContentsMap builds from the module's files. The last chapter is stored per site under
 * this component and the book's id, so storing and reading must use the same id. Telling the site
 * about a view is a separate call and doesn't move the stored place.
 */
import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { type ActivityInstance, CoreCourseActivityServiceBase } from '@core/features/course/classes/activity-service';
import { CoreCourseLogHelper } from '@core/features/course/services/log-helper';
import { CoreFile } from '@core/services/file';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreWS } from '@core/services/ws';
import { makeSingleton } from '@core/singletons/singletons';
import type { BookNavStyle, BookNumbering } from '@core/site-protocol/book';
import type { BookContentsMap } from './book-contents';

export interface BookRecord extends ActivityInstance {
    numbering: BookNumbering;
    navstyle: BookNavStyle;
}

/** Reads books, and remembers how far the user is in each. */
@Injectable({ providedIn: 'root' })
export class AddonModBookProvider extends CoreCourseActivityServiceBase<BookRecord> {
    static readonly COMPONENT = 'zqaModBook';

    constructor() {
        super({ modName: 'book', component: AddonModBookProvider.COMPONENT, isMadeOfFiles: true });
    }

    /** The text of a chapter, from the device if it is there. */
    async getChapterContent(contents: BookContentsMap, chapterId: number, moduleId: number): Promise<string> {
        // A chapter that isn't in the map gives an empty object here, so it ends in the same error
        // as one whose text has no address.
        const { indexUrl, paths } = contents[chapterId] ?? {};
        if (!indexUrl) {
            throw new CoreError('Could not locate the index chapter.');
        }

        const site = CoreSites.getRequiredCurrentSite();
        // With file storage the text goes through the file pool, filed under this component and
        // module. Without it the site's own address is used, once the site has adjusted it.
        const url = CoreFile.isAvailable()
            ? await CoreFilepool.downloadUrl(site.getId(), indexUrl, false, this.component, moduleId)
            : await site.checkAndFixPluginfileURL(indexUrl);

        // The text names its pictures and other files by relative paths, and paths gives the full
        // address for each.
        return CoreDomUtils.restoreSourcesInHtml(await CoreWS.getText(url), paths);
    }

    /** @param id The book's own id. */
    async getLastChapterViewed(id: number, siteId?: string): Promise<number | undefined> {
        const site = await CoreSites.getSite(siteId);
        // With nothing stored this is Number(undefined), which is NaN. The check below turns that,
        // and 0, into undefined.
        const chapterId = Number((await site.getLastViewed(this.component, id))?.value);

        return chapterId || undefined;
    }

    async storeLastChapterViewed(id: number, chapterId: number, courseId: number, siteId?: string): Promise<void> {
        const site = await CoreSites.getSite(siteId);
        await site.storeLastViewed(this.component, id, chapterId, { data: String(courseId) });
    }

    /** Tells the site that the user has seen a chapter, now or after the next connection. */
    async logChapterView(id: number, chapterId: number, siteId?: string): Promise<void> {
        await CoreCourseLogHelper.log(
            'mod_book_view_book',
            { bookid: id, chapterid: chapterId },
            this.component,
            id,
            siteId,
        );
    }
}

export const AddonModBook = makeSingleton(AddonModBookProvider);

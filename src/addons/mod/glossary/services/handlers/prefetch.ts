/*
 * Downloads a glossary for offline use and lists the files that belong to it. A download first
 * gets the glossary and its entries by letter, because the files, the comments and the further
 * browse orders all depend on them; the remaining requests then start together. The file list and
 * the download collect their files through the same helper, so both cover the intro, the
 * attachments and the files inside definitions.
 */
import { Injectable } from '@angular/core';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivityPrefetchHandlerBase } from '@core/features/course/classes/activity-prefetch-handler';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { GLOSSARY_COMPONENT } from '../../component';
import type { AddonModGlossaryProvider } from '../glossary';
import type { GlossaryEntry, GlossaryRecord } from '../types';

/** Makes glossaries available without a connection, with all entries in all their orders. */
@Injectable({ providedIn: 'root' })
export class AddonModGlossaryPrefetchHandlerService extends CoreCourseActivityPrefetchHandlerBase {
    override name = 'AddonModGlossary';
    override modName = 'glossary';
    override component = GLOSSARY_COMPONENT;
    /**
     * Matches configuration and entries as whole names, but anything that ends in files, such as
     * introfiles.
     */
    override updatesNames = /^configuration$|^.*files$|^entries$/;

    /**
     * The letter order is enough here, since the other orders would only repeat the same entries
     * and their files.
     */
    override async getFiles(module: CourseModuleRecord, courseId: number): Promise<RemoteFileInfo[]> {
        try {
            const service = await this.loadService();
            const glossary = await service.getGlossary(courseId, module.id);
            const entries = await service.fetchAllEntries(options => service.getEntriesByLetter(glossary.id, options), {
                cmId: module.id,
            });

            return this.getFilesFromGlossaryAndEntries(module, glossary, entries);
        } catch {
            // A failed request gives the same result as a glossary without files, so callers can't
            // tell the two apart.
            return [];
        }
    }

    /**
     * The work is handed to prefetchPackage as a callback, which supplies the site ID that all
     * requests of the download use.
     */
    override prefetch(module: CourseModuleRecord, courseId: number): Promise<void> {
        return this.prefetchPackage(module, courseId, siteId => this.prefetchGlossary(module, courseId, siteId));
    }

    /**
     * The sync service is loaded only when a sync is asked for. A module without an instance is
     * passed on as glossary 0.
     */
    async sync(module: CourseModuleRecord, _courseId: number, siteId?: string): Promise<unknown> {
        const { AddonModGlossarySync } = await import('../glossary-sync');

        return AddonModGlossarySync.syncGlossary(module.instance ?? 0, module.id, siteId);
    }

    /**
     * Unlike in getFiles, errors from the glossary or the entries are not caught here but reject
     * the promise, so a download can't pass for complete without them.
     */
    protected async prefetchGlossary(module: CourseModuleRecord, courseId: number, siteId: string): Promise<void> {
        const service = await this.loadService();
        // Reading from the network only keeps an older cached answer from being taken for the
        // fresh download. The same options go to every paged list below.
        const options = { cmId: module.id, readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const glossary = await service.getGlossary(courseId, module.id, options);
        // Without browse modes, just the letter order and the categories are fetched.
        const { id, browsemodes = [] } = glossary;
        const entries = await service.fetchAllEntries(page => service.getEntriesByLetter(id, page), options);
        const files = this.getFilesFromGlossaryAndEntries(module, glossary, entries);
        const { CoreComments } = await import('@core/features/comments/services/comments');
        // Checked once for the whole glossary; when comments are off, the list of comment requests
        // below stays empty.
        const hasComments = !!glossary.allowcomments && !CoreComments.areCommentsDisabledInSite();

        // A browse mode that the glossary lacks leaves false in this list instead of a promise.
        // The date mode adds two lists, one by creation and one by update, so modes cat and date
        // mean three further runs through all pages. Comments are requested once per entry, and
        // each failure is ignored on its own.
        await allPromises([
            browsemodes.includes('cat') &&
                service.fetchAllEntries(page => service.getEntriesByCategory(id, page), options),
            browsemodes.includes('author') &&
                service.fetchAllEntries(page => service.getEntriesByAuthor(id, page), options),
            ...(browsemodes.includes('date') ? (['CREATION', 'UPDATE'] as const) : []).map(order =>
                service.fetchAllEntries(page => service.getEntriesByDate(id, order, page), options),
            ),
            service.getAllCategories(id, options),
            CoreFilepool.addFilesToQueue(siteId, files, this.component, module.id),
            // The entries are worth having without them.
            ...(hasComments ? entries : []).map(entry =>
                ignoreErrors(
                    CoreComments.getComments(
                        'module',
                        module.id,
                        'mod_glossary',
                        entry.id,
                        'glossary_entry',
                        0,
                        siteId,
                    ),
                ),
            ),
        ]);
    }

    /**
     * Imported when first needed; the type-only import at the top leaves no trace at run time, so
     * it doesn't load the service early.
     */
    protected override async loadService(): Promise<AddonModGlossaryProvider> {
        return (await import('../glossary')).AddonModGlossary;
    }

    /**
     * Entries without attachments or inline files add nothing. A file that occurs twice stays in
     * the list twice.
     */
    private getFilesFromGlossaryAndEntries(
        module: CourseModuleRecord,
        glossary: GlossaryRecord,
        entries: GlossaryEntry[],
    ): RemoteFileInfo[] {
        return [
            ...this.getIntroFilesFromInstance(module, glossary),
            ...entries.flatMap(({ attachments = [], definitioninlinefiles = [] }) => [
                ...attachments,
                ...definitioninlinefiles,
            ]),
        ];
    }
}

export const AddonModGlossaryPrefetchHandler = makeSingleton(AddonModGlossaryPrefetchHandlerService);

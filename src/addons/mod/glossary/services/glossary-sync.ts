import { Injectable } from '@angular/core';
import type { Outbox, SyncResult } from '@core/classes/outbox/outbox';
import { renewPages } from '@core/classes/outbox/renew-pages';
import { findSent, readBackTo } from '@core/classes/outbox/same-text';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreCourseActivitySyncBaseProvider } from '@core/features/course/classes/activity-sync';
import { CoreEditorOffline } from '@core/features/editor/services/editor-offline';
import { CoreFileUploader, type OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import { CoreRatingOffline } from '@core/features/rating/services/rating-offline';
import { CoreRatingSync } from '@core/features/rating/services/rating-sync';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { GLOSSARY_RATINGS } from '@core/site-protocol/glossary';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { GLOSSARY_COMPONENT, OFFLINE_ENTRY_PREFIX } from '../component';
import { type GlossaryOfflineRow, OFFLINE_ENTRIES_TABLE_NAME } from './database/glossary';
import { GLOSSARY_ENTRY_ADDED } from './events';
import { AddonModGlossary, AddonModGlossaryProvider, type GlossaryEntriesReadOptions } from './glossary';
import { AddonModGlossaryOffline, getFilesFolder, type GlossaryEntryOptions } from './glossary-offline';
import type { GlossaryEntriesPage } from './types';

export interface GlossarySyncResult extends SyncResult {
    /** Of the entry that was sent last. */
    newId?: number;
}

export const GLOSSARY_AUTO_SYNCED = 'addon_mod_glossary_auto_synced';

/** Tells the drafts of different entries apart. */
export const getFormName = (slug: string | number): string => `glossary_definition_${slug || 'new'}`;

export const GLOSSARY_ENTRIES: Outbox<GlossaryOfflineRow, GlossarySyncResult> = {
    table: OFFLINE_ENTRIES_TABLE_NAME,
    getItem: row => ({
        syncId: AddonModGlossarySync.getGlossarySyncId(row.glossaryid, row.userid),
        blockId: AddonModGlossarySync.getEntryBlockId(row),
        instanceId: row.glossaryid,
        name: row.concept,
        text: `<h3>${CoreTextUtils.escapeHTML(row.concept)}</h3>${row.definition}`,
        page: `entry/${OFFLINE_ENTRY_PREFIX}${row.timecreated}/edit`,
        folder: getFilesFolder(row),
        courseId: row.courseid,
        userId: row.userid,
        event: { glossaryId: row.glossaryid, userId: row.userid },
    }),

    async send(row, siteId) {
        const { glossaryid, concept, definition } = row;
        const options = CoreTextUtils.parseJSON<GlossaryEntryOptions>(row.options, {});
        const attachId = row.attachments ? await sendFiles(row, siteId) : undefined;
        const newId = await AddonModGlossary.addEntryOnline(
            ...([glossaryid, concept, definition, options, attachId, siteId] as const),
        );

        return { newId };
    },

    async isOnSite(row, siteId, lastId, since, isGone) {
        const options = { readingStrategy: ReadingStrategy.ONLY_NETWORK, siteId };
        const entries = await readBackTo(
            since,
            async page => {
                const from = page * AddonModGlossaryProvider.LIMIT_ENTRIES;

                return (await AddonModGlossary.getEntriesByDate(row.glossaryid, 'CREATION', { ...options, from }))
                    .entries;
            },
            ({ timecreated }) => timecreated,
        );

        return findSent(
            entries
                .filter(({ userid }) => userid === row.userid)
                .map(({ id, attachments = [], concept, definition, timecreated }) => ({
                    id,
                    html: concept + definition,
                    time: timecreated,
                    files: attachments,
                })),
            {
                html: CoreTextUtils.escapeHTML(row.concept) + row.definition,
                time: since,
                files: isGone ? undefined : await AddonModGlossaryOffline.getFiles(row, siteId),
            },
            lastId,
        );
    },

    isVersionOf: (row, { timecreated }) => row.timecreated === timecreated,
    changeFunction: 'mod_glossary_update_entry',
    takeBackFunction: 'mod_glossary_delete_entry',

    async change(row, siteId, id) {
        const { glossaryid, concept, definition } = row;

        await AddonModGlossary.updateEntry(
            ...([glossaryid, id, concept, definition] as const),
            CoreTextUtils.parseJSON<GlossaryEntryOptions>(row.options, {}),
            // An empty area takes away the last file.
            await sendFiles(row, siteId),
            siteId,
        );
    },

    takeBack: ({ glossaryid }, siteId, id) => AddonModGlossary.deleteEntry(glossaryid, id, siteId),

    /** Where the site lets nobody change entries, it can still be sent as a new one. */
    async passDraftOn({ timecreated }, siteId, newId) {
        const slug = (await AddonModGlossary.canUpdateEntries(siteId)) ? newId : '';

        await CoreEditorOffline.renameForm(
            getFormName(`${OFFLINE_ENTRY_PREFIX}${timecreated}`),
            getFormName(slug),
            siteId,
        );
    },

    /** The lists lack it, and who looks at it goes on with the site's entry. */
    async whenSent({ glossaryid: glossaryId, timecreated }, siteId, entryId) {
        await ignoreErrors(AddonModGlossary.invalidateLists(glossaryId, siteId));
        CoreEvents.trigger(GLOSSARY_ENTRY_ADDED, { glossaryId, entryId, timecreated }, siteId);
    },

    renew({ glossaryid: id }, options) {
        const { LIMIT_ENTRIES } = AddonModGlossaryProvider;
        const lists: ((place: GlossaryEntriesReadOptions) => Promise<GlossaryEntriesPage>)[] = [
            place => AddonModGlossary.getEntriesByLetter(id, place),
            place => AddonModGlossary.getEntriesByCategory(id, place),
            place => AddonModGlossary.getEntriesByAuthor(id, place),
            place => AddonModGlossary.getEntriesByDate(id, 'CREATION', place),
            place => AddonModGlossary.getEntriesByDate(id, 'UPDATE', place),
        ];

        return Promise.allSettled(
            lists.map(read =>
                renewPages(async (page, readingStrategy) => {
                    const { entries } = await read({ ...options, readingStrategy, from: page * LIMIT_ENTRIES });

                    return entries.length >= LIMIT_ENTRIES;
                }),
            ),
        );
    },

    removeFiles: (row, siteId) => AddonModGlossaryOffline.removeFiles(row, siteId),
};

/** Sends the entries that people have written in glossaries, and their ratings. */
@Injectable({ providedIn: 'root' })
export class AddonModGlossarySyncProvider extends CoreCourseActivitySyncBaseProvider<GlossarySyncResult> {
    override readonly syncedEvent = GLOSSARY_AUTO_SYNCED;
    protected override readonly componentTranslatableString = 'glossary';
    protected override readonly blockedComponent = GLOSSARY_COMPONENT;
    protected override readonly outboxes = [GLOSSARY_ENTRIES];

    constructor() {
        super('AddonModGlossarySyncProvider');
    }

    /** Of somebody's entries in a glossary. */
    getGlossarySyncId(glossaryId: number, userId = CoreSites.getCurrentSiteUserId()): string {
        return `glossary#${glossaryId}#${userId}`;
    }

    /** Screens block this id under `GLOSSARY_COMPONENT` while they change an entry: what waits of others is sent meanwhile. */
    getEntryBlockId({ glossaryid, timecreated }: Pick<GlossaryOfflineRow, 'glossaryid' | 'timecreated'>): string {
        return `entry#${glossaryid}#${timecreated}`;
    }

    hasRatings(cmId: number, siteId?: string): Promise<boolean> {
        const { AREA, COMPONENT } = GLOSSARY_RATINGS;

        return CoreRatingOffline.hasRatings(COMPONENT, AREA, 'module', cmId, undefined, siteId);
    }

    /** Sends all that waits of a glossary: entries and ratings. */
    async syncGlossary(
        glossaryId: number,
        cmId: number,
        siteId = CoreSites.getCurrentSiteId(),
    ): Promise<GlossarySyncResult> {
        const { AREA, COMPONENT } = GLOSSARY_RATINGS;
        const userId = (await CoreSites.getSite(siteId)).getUserId();
        let result: GlossarySyncResult = { updated: false, warnings: [] };

        await allPromises([
            this.syncItem(this.getGlossarySyncId(glossaryId, userId), siteId).then(entries => (result = entries)),
            CoreRatingSync.syncRatings(COMPONENT, AREA, 'module', cmId, undefined, true, siteId),
        ]);

        return result;
    }
}

export const AddonModGlossarySync = makeSingleton(AddonModGlossarySyncProvider);

function sendFiles(row: GlossaryOfflineRow, siteId: string): Promise<number> {
    return CoreFileUploader.uploadStoredFiles(
        CoreTextUtils.parseJSON<Partial<OfflineFilesSummary>>(row.attachments || '{}', {}),
        getFilesFolder(row),
        GLOSSARY_COMPONENT,
        row.glossaryid,
        siteId,
    );
}

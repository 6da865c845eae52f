import { Injectable } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import type { SqlStatement } from '@core/native/database';
import { CoreSites } from '@core/services/sites';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { sortAndStringify } from '@core/utils/objects';
import { ignoreErrors } from '@core/utils/promises';
import type { DraftField } from '../classes/draft';
import { DRAFT_TABLE, type EditorDraftKey, type EditorDraftRow } from './database/editor';

type ExtraParams = Record<string, unknown>;

/**
 * A special context level. Its rows are not drafts: they map a form's earlier name (`elementid`) to its new one
 * (`drafttext`).
 */
const RENAMED = 'renamed';

/**
 * Stores the text of a field until its form is submitted or cancelled. A field has one draft, which belongs to the
 * editor that opened the field last.
 */
@Injectable({ providedIn: 'root' })
export class CoreEditorOfflineProvider {
    protected readonly logger = CoreLogger.getInstance('CoreEditorOfflineProvider');

    /** Rejects if the field has no draft. */
    async getDraft(
        contextLevel: string,
        contextInstanceId: number,
        elementId: string,
        extraParams?: ExtraParams,
        siteId?: string,
    ): Promise<EditorDraftRow> {
        const db = await CoreSites.getSiteDb(siteId);

        return db.getRecord(
            DRAFT_TABLE,
            this.fixDraftPrimaryData(contextLevel, contextInstanceId, elementId, extraParams),
        );
    }

    /** Returns the names of the fields in a context whose draft isn't empty. */
    async getFieldsWithText(
        contextLevel: string,
        contextInstanceId: number,
        extraParams?: ExtraParams,
        siteId?: string,
    ): Promise<string[]> {
        const { elementid: _, ...place } = this.fixDraftPrimaryData(contextLevel, contextInstanceId, '', extraParams);
        const db = await CoreSites.getSiteDb(siteId);
        const drafts = await db.getRecords<EditorDraftRow>(DRAFT_TABLE, place);

        // The rich text editor prefixes its element id with "id_".
        return drafts.filter(({ drafttext }) => drafttext).map(({ elementid }) => elementid.replace(/^id_/, ''));
    }

    /**
     * Records that a form has a new name, for example because its offline record has reached the site. The drafts keep
     * the earlier name, so a form that is still open can go on saving them. `nameDraft` finds them through this record.
     */
    async renameForm(earlier: string, name: string, siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await db.executeBatch([this.getReplacement([RENAMED, 0, earlier, undefined], name)]);
    }

    /** Returns the earlier names that `renameForm` has recorded for a form. */
    async getEarlierNames(name: string, siteId: string): Promise<string[]> {
        const db = await CoreSites.getSiteDb(siteId);
        const notes = await db.getRecords<EditorDraftRow>(DRAFT_TABLE, { contextlevel: RENAMED, drafttext: name });

        return notes.map(({ elementid }) => elementid);
    }

    /**
     * Makes the given editor the owner of the field's draft. Resolves with the draft, or with undefined if there was
     * none.
     */
    async resumeDraft(
        contextLevel: string,
        contextInstanceId: number,
        elementId: string,
        extraParams: ExtraParams | undefined,
        pageInstance: string,
        originalContent?: string,
        siteId?: string,
    ): Promise<EditorDraftRow | undefined> {
        const field = [contextLevel, contextInstanceId, elementId, extraParams] as const;
        let draft = await ignoreErrors(this.getDraft(...field, siteId));

        if (!draft) {
            // Doesn't overwrite a draft that this editor or the previous one has saved in the meantime.
            if (await this.writeDraft(field, pageInstance, '', originalContent, siteId, 'NOTHING')) {
                return undefined;
            }

            draft = await this.getDraft(...field, siteId);
            if (draft.pageinstance === pageInstance) {
                return undefined;
            }
        }

        const changes = { pageinstance: pageInstance, timemodified: Date.now() };
        const db = await CoreSites.getSiteDb(siteId);
        await ignoreErrors(db.updateRecords(DRAFT_TABLE, changes, this.fixDraftPrimaryData(...field)));

        return { ...draft, ...changes };
    }

    /** Rejects when another editor has opened the field since. */
    async saveDraft(
        contextLevel: string,
        contextInstanceId: number,
        elementId: string,
        extraParams: ExtraParams | undefined,
        pageInstance: string,
        draftText?: string | null,
        originalContent?: string,
        siteId?: string,
    ): Promise<void> {
        const field = [contextLevel, contextInstanceId, elementId, extraParams] as const;
        const isWritten = await this.writeDraft(
            field,
            pageInstance,
            draftText ?? '',
            originalContent,
            siteId,
            `UPDATE SET drafttext = excluded.drafttext, timemodified = excluded.timemodified,
                originalcontent = COALESCE(excluded.originalcontent, originalcontent)
            WHERE pageinstance = excluded.pageinstance`,
        );

        if (!isWritten) {
            this.logger.warn(
                `Discarding draft because of pageinstance. Context '${contextLevel}' '${contextInstanceId}', element '${elementId}'`,
            );

            throw new CoreError('Draft was discarded because it was modified in another page.');
        }
    }

    /** Returns the statement that deletes a field's draft. */
    getDeletion(...field: DraftField): SqlStatement {
        const key = this.fixDraftPrimaryData(...field);
        const conditions = Object.keys(key).map(column => `${column} = ?`);

        return [`DELETE FROM ${DRAFT_TABLE} WHERE ${conditions.join(' AND ')}`, Object.values(key)];
    }

    /** Returns the statement that overwrites a field's draft with a text. */
    getReplacement(field: DraftField, text: string): SqlStatement {
        const key = this.fixDraftPrimaryData(...field);
        const now = Date.now();
        const row = { ...key, drafttext: text, pageinstance: '', timecreated: now, timemodified: now };
        const columns = Object.keys(row);

        return [
            `INSERT OR REPLACE INTO ${DRAFT_TABLE} (${columns.join()}) VALUES (${columns.map(() => '?').join()})`,
            Object.values(row),
        ];
    }

    /** Never rejects. */
    async deleteDraft(
        contextLevel: string,
        contextInstanceId: number,
        elementId: string,
        extraParams?: ExtraParams,
        siteId?: string,
    ): Promise<void> {
        const key = this.fixDraftPrimaryData(contextLevel, contextInstanceId, elementId, extraParams);

        await ignoreErrors(CoreSites.getSiteDb(siteId).then(db => db.deleteRecords(DRAFT_TABLE, key)));
    }

    /**
     * Writes a draft, and resolves with whether a row has changed. It uses a single statement, so that no other editor
     * can take over the draft between the ownership check and the write.
     *
     * @param onConflict The SQL action to take if the field already has a draft.
     */
    private async writeDraft(
        field: readonly [string, number, string, ExtraParams | undefined],
        pageInstance: string,
        draftText: string,
        originalContent: string | undefined,
        siteId: string | undefined,
        onConflict: string,
    ): Promise<boolean> {
        const db = await CoreSites.getSiteDb(siteId);
        const key = this.fixDraftPrimaryData(...field);
        const now = Date.now();
        const { rowsAffected } = await db.execute(
            `INSERT INTO ${DRAFT_TABLE} (contextlevel, contextinstanceid, elementid, extraparams,
                drafttext, pageinstance, timecreated, timemodified, originalcontent)
            VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
            ON CONFLICT DO ${onConflict}`,
            [
                key.contextlevel,
                key.contextinstanceid,
                key.elementid,
                key.extraparams,
                draftText.trim(),
                pageInstance,
                now,
                now,
                originalContent || null,
            ],
        );

        return !!rowsAffected;
    }

    protected fixDraftPrimaryData(
        contextLevel: string,
        contextInstanceId: number,
        elementId: string,
        extraParams: ExtraParams = {},
    ): EditorDraftKey {
        return {
            contextlevel: contextLevel,
            contextinstanceid: contextInstanceId,
            elementid: elementId,
            extraparams: sortAndStringify(extraParams),
        };
    }
}

export const CoreEditorOffline = makeSingleton(CoreEditorOfflineProvider);

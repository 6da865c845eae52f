/*
 * Lets people write a new database entry or change an existing one, and saves it for the site or
 * on the device. A read gathers everything first and then puts it on the page in a fixed order:
 * the form, a description of it as unchanged, and the kept draft on top. Comparing the form with
 * that description decides whether leaving asks a question and how a change made elsewhere is
 * followed. The entry's id may change under the open form, from a temporary one below 0 to the
 * site's.
 */
import { Component, DestroyRef, ElementRef, inject, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { makeWayBack } from '@core/components/split-view/way-back';
import { FieldsDraft } from '@core/features/editor/classes/fields-draft';
import { sendForm } from '@core/features/editor/classes/send-form';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { followFiles } from '@core/features/fileuploader/services/fileuploader/offline-files';
import { type CanLeave, endWithPage } from '@core/guards/can-leave';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreEvents } from '@core/singletons/events';
import { CoreForms } from '@core/singletons/forms';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import type { DatabaseForm } from '../../classes/field-form';
import { AddonModDataFieldComponent } from '../../components/field/field';
import { getTagsNotice } from '../../components/search/search';
import { AddonModDataTemplateComponent } from '../../components/template/template';
import { describeEntry, getForm } from '../../services/contents';
import { AddonModData, AddonModDataProvider, FieldsError } from '../../services/data';
import { AddonModDataOffline, getFilesFolder } from '../../services/data-offline';
import { AddonModDataSync, getFormName } from '../../services/data-sync';
import type { DatabaseOfflineRow } from '../../services/database/data';
import { AddonModDataHelper } from '../../services/entries';
import { DATA_ENTRY_CHANGED, type DatabaseEntryChange } from '../../services/events';
import { type FilledTemplate, TemplateFiller } from '../../services/templates';
import type { DatabaseActivity, DatabaseEntry, DatabaseField } from '../../services/types';

/**
 * Written by describeDraft as JSON and read back by addDraft. A draft without text is read as an
 * empty object, so readForm falls back on the stored row or the site's entry for what is missing.
 */
interface Draft {
    groupId?: number;

    /** The site's entry that it was made of, and its time. */
    entry?: string;
    time?: number;
    isFiltered?: boolean;

    /** Without files, by the ids of the fields. */
    values?: [string, object][];
}

/** Where people write an entry, or change one. */
@Component({
    selector: 'page-addon-mod-data-edit',
    imports: [
        AddonModDataTemplateComponent,
        CoreGroupSelectorComponent,
        CoreLoadedComponent,
        CoreUnsentWorkComponent,
        PAGE_PARTS,
    ],
    templateUrl: './edit.html',
    styles: 'core-group-selector { padding: 0; }',
})
export class AddonModDataEditPage implements CanLeave, OnInit {
    @ViewChild('form') protected formElement?: ElementRef<HTMLFormElement>;

    readonly keepsDraft = true;

    courseId!: number;
    cmId!: number;

    /** Nothing for a new entry, below 0 for one that waits. */
    entryId?: number;
    groupId = 0;
    database?: DatabaseActivity;
    fields: DatabaseField[] = [];
    groupInfo?: ActivityGroupInfo;
    template?: FilledTemplate;

    /** The entry as it waits. */
    stored?: DatabaseOfflineRow;

    protected readonly sync = AddonModDataSync.instance;
    protected readonly loader = new CoreLoader({
        read: () => this.readForm(),
        logView: () => this.logView(),
    });

    /**
     * Keyed by the ids of the fields. The components in the template hold these same objects, so
     * once it is filled, followEntry changes a field's files in place.
     */
    private form: DatabaseForm = {};

    /** What the form began with, to see whether it has changed. */
    private originalData = '';

    /** The site's entry as the user knew it before the first change, where that is still known, and its time. */
    private known: { entry?: string; time: number } = { time: 0 };
    private contents?: DatabaseEntry['contents'];

    /** Whether the form has texts in the user's language only: the site couldn't be asked for the others. */
    private isFiltered = false;
    private draft?: FieldsDraft;
    /**
     * Set while an entry is being saved. followEntry then returns at once, so a change announced
     * meanwhile neither reloads the form nor swaps the id under it.
     */
    private isSaving = false;
    private forceLeave = false;
    /**
     * Keyed by the names of the fields. The field components are given this very object, so
     * showErrors empties and refills it instead of putting another in its place.
     */
    private readonly errors: Record<string, string> = {};
    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack({ isForm: true });
    private readonly destroyRef = inject(DestroyRef);
    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly component = AddonModDataProvider.COMPONENT;

    /**
     * A temporary id still counts as new: undefined, 0 and -1700000000 give true, 57 gives false.
     */
    protected get isNew(): boolean {
        return !this.entryId || this.entryId < 0;
    }

    ngOnInit(): void {
        const { route } = this;

        try {
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route });
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
            this.entryId = CoreNavigator.getRouteNumberParam('entryId', { route }) || undefined;
            this.groupId = CoreNavigator.getRouteNumberParam('group', { route }) ?? 0;
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();
        }

        // followEntry may fail when it asks the site. That is dropped here, since nobody waits for
        // its result.
        const observer = CoreEvents.on(
            DATA_ENTRY_CHANGED,
            change => void ignoreErrors(this.followEntry(change)),
            this.siteId,
        );
        this.destroyRef.onDestroy(() => observer.off());
    }

    /**
     * Nothing is asked once the entry has been saved, or if the form was never read. The answer to
     * the question isn't looked at, so a refusal can keep the user here only as a rejection, which
     * skips the lines below.
     */
    async canLeave(): Promise<boolean> {
        if (!this.forceLeave && this.database) {
            if (this.hasChanged()) {
                await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
            }
            CoreForms.triggerFormCancelledEvent(this.formElement, this.siteId);
            this.draft?.replace(this.describeDraft());
        }
        endWithPage(this.destroyRef, () =>
            CoreFileUploader.clearTmpFiles(Object.values(this.form).flatMap(({ files }) => files)),
        );

        return true;
    }

    /** What was typed outlives the app. */
    protected keepDraft(): void {
        this.draft?.change(this.describeDraft());
    }

    protected async save(): Promise<void> {
        const { database, fields, form, groupId } = this;
        if (!database) {
            return;
        }

        // What is saved after a refusal takes the place of what was refused.
        const entryId = (this.entryId ??= -CoreTimeUtils.now());

        const modal = await CoreDomUtils.showModalLoading('core.sending', true);
        this.isSaving = true;
        try {
            const entry = {
                database,
                entryId,
                fields,
                form,
                groupId,
                knownTime: this.known.time,
                knownEntry: this.known.entry,
                isFiltered: this.isFiltered,
            };
            const { isSent } = await sendForm(this.formElement, this.draft, this.siteId, () =>
                AddonModDataHelper.saveEntry(entry, this.siteId),
            );
            // This has to come before goBack: the form still differs from its original
            // description, and canLeave would ask about changes that are already saved.
            this.forceLeave = true;
            CoreForms.triggerFormSubmittedEvent(this.formElement, isSent, this.siteId);
            this.draft?.drop();
            void CoreDomUtils.showSaved(isSent);
            if (isSent) {
                CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'data' });
            }
            await this.goBack();
        } catch (error) {
            // A failed save may still have put the entry on the device. If the row was of time 100
            // before and is of 160 now, this attempt wrote it. With the same time it is the older
            // row, and the form goes on counting as changed.
            const stored = await this.findStored(database.id, entryId);
            if (stored && stored.timemodified !== this.stored?.timemodified) {
                // What was refused is on the device: nothing gets lost when the user leaves now.
                this.originalData = this.describeForm();
                this.draft?.replace('');
            }
            this.stored = stored;
            // The user may have agreed to replace a newer version of the entry.
            this.known.time = stored?.knowntime ?? this.known.time;
            if (!(error instanceof FieldsError && this.showErrors(error))) {
                void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_data.errorsaving', true);
            }
        } finally {
            this.isSaving = false;
            await modal.dismiss();
        }
    }

    private async findStored(dataId: number, entryId: number): Promise<DatabaseOfflineRow | undefined> {
        const rows = await ignoreErrors(AddonModDataOffline.getEntryActions(dataId, entryId, this.siteId), []);

        return rows.find(({ action }) => action === 'add' || action === 'edit');
    }

    /** What waits isn't sent while it is changed here. Resolves with the site's id if that has just happened. */
    private async holdBack(dataId: number, entryId: number): Promise<number | undefined> {
        const blockId = AddonModDataSync.getEntryBlockId(dataId, entryId);
        const isBusy = (): boolean => this.loader.isWaiting || this.hasChanged();
        CoreSync.blockWhileOpen(this.destroyRef, this.component, blockId, this.siteId, isBusy);
        // A sync may be under way already, so it is waited for before the stored row is read. If
        // it sends entry -1700000000 as 57, followEntry puts 57 into entryId, and that is what
        // gets returned.
        await AddonModDataSync.waitForSync(dataId, this.siteId);

        return this.entryId;
    }

    /** The entry was sent, or saved in another tab of the menu. Once the site has it, what is saved here changes that one. */
    private async followEntry({ deleted, entryId, offlineEntryId }: DatabaseEntryChange): Promise<void> {
        const { contents = {}, database, fields, form, siteId } = this;
        // For an entry that was just sent, the event has the temporary id too, and that one is
        // compared: -1700000000 matches the open form, and 57 then takes its place.
        if (deleted || this.isSaving || this.forceLeave || (offlineEntryId ?? entryId) !== this.entryId) {
            return;
        }

        // This has to be asked before the id changes. The description holds the group for a new
        // entry only, so going from -1700000000 to 57 would make an untouched form look changed.
        const hasChanged = this.hasChanged();
        this.entryId = entryId;
        if (!database) {
            return;
        }
        if (!hasChanged) {
            // Nobody can write into the old form meanwhile: it would get lost.
            this.template = undefined;
            // The new id may have altered the description, from group 3 to false at its end, so it
            // is taken again for the form to stay unchanged.
            this.originalData = this.describeForm();
            await this.loader.restart();
        } else if (offlineEntryId) {
            // What the user typed stays in the form. The row that waited has become the site's
            // entry, so the contents read earlier are now the known version.
            this.stored = undefined;
            this.known = { entry: describeEntry(fields, contents), time: 0 };

            const { entry } = await AddonModData.getEntry(database.id, entryId, { siteId }, true);
            const onSite = getForm(fields, entry.contents);
            // Files of the waiting entry belong to a folder under its temporary id, and the form
            // may still refer to them. followFiles gets that folder and the site's files to bring
            // each field's list up to date.
            const folder = getFilesFolder({ dataid: database.id, entryid: offlineEntryId });
            for (const { id } of fields) {
                form[id].files = followFiles(form[id].files, folder, onSite[id].files);
            }
        }
    }

    private hasChanged(): boolean {
        return !!this.database && this.describeForm() !== this.originalData;
    }

    private describeDraft(): string {
        const { form, groupId, isFiltered, known } = this;
        const values = Object.entries(form).map(([id, field]) => [id, { ...field, files: [] }]);

        return JSON.stringify({ ...known, groupId, isFiltered, values });
    }

    /** Returns whether that says all. The teacher's form may have no place for a field, or the site another name. */
    private showErrors({ notifications, others }: FieldsError): boolean {
        const placed = this.template?.slots.map(({ inputs }) => (inputs['field'] as DatabaseField).name) ?? [];

        for (const name of Object.keys(this.errors)) {
            delete this.errors[name];
        }
        for (const { fieldname, notification } of notifications) {
            this.errors[fieldname] = notification;
        }

        // True needs at least one message, a place for each of them and nothing else to say. With
        // messages for 'Title' and 'Photo' but a place for 'Title' alone, it is false, and save
        // shows the error in a modal too.
        return !others.length && !!notifications.length && notifications.every(one => placed.includes(one.fieldname));
    }

    /**
     * Collects its results in local variables and fills the form only in the function it returns,
     * so a read that fails half way doesn't leave a mixture of old and new.
     */
    private async readForm(): Promise<ShowContent> {
        const { cmId, courseId, siteId } = this;
        const database = await AddonModData.getDatabase(courseId, cmId, { siteId });
        const [fields, groupInfo] = await Promise.all([
            AddonModData.getFields(database.id, { cmId, siteId }),
            ignoreErrors(CoreGroups.getActivityGroupInfo(cmId)),
        ]);
        // This comes before the stored row and the entry are read, because a sync may still send
        // the row and give the entry another id. The draft's name depends on that id as well.
        const entryId = this.entryId && (await this.holdBack(database.id, this.entryId));
        let entry: DatabaseEntry | undefined;
        let isFiltered: boolean | undefined;
        let stored: DatabaseOfflineRow | undefined;

        if (entryId) {
            stored = await this.findStored(database.id, entryId);
            ({ entry, isFiltered } = await AddonModDataHelper.fetchEntry(database, fields, entryId, {
                siteId,
                groupId: this.groupId,
                asWritten: true,
            }));
        }

        const draft = await FieldsDraft.open(
            this.destroyRef,
            ['module', cmId, getFormName(entryId), undefined],
            siteId,
            this.component,
        );
        // What waits was written for a group, whatever list the user comes from. They may have left that one since.
        const validate = (groupId: number): number =>
            groupInfo ? CoreGroups.validateGroupId(groupId, groupInfo) : groupId;
        const groupId = stored?.action === 'add' ? stored.groupid : this.groupId;

        return () => {
            // The order matters. The id, the group and the form must be set before the form is
            // described, and the draft is added afterwards. Typed text that comes back thus counts
            // as a change, and leaving asks about it.
            this.database = database;
            this.draft = draft;
            this.entryId = entryId;
            this.fields = fields;
            this.groupInfo = groupInfo;
            this.stored = stored;
            this.groupId = validate(groupId);
            this.form = getForm(fields, entry?.contents);
            this.contents = entry?.contents;
            this.originalData = this.describeForm();
            const typed = this.addDraft(draft.text);
            this.groupId = validate(typed.groupId ?? this.groupId);
            // The draft's time goes first, then that of the stored row, then that of the entry
            // just read. With a draft of time 100 and a site entry of 120, 100 stays, isNewest is
            // false, and the version kept in the draft remains the known one.
            const time = typed.time ?? stored?.knowntime ?? entry?.timemodified ?? 0;
            // Of an entry that waits it is what the site gets, should it be sent before the form is.
            const isNewest = !!entry && (entry.id < 0 || (!stored && time === entry.timemodified));
            this.known = {
                time,
                entry: isNewest
                    ? describeEntry(fields, entry!.contents)
                    : (typed.entry ?? stored?.knownentry ?? undefined),
            };
            this.isFiltered = typed.isFiltered ?? (stored ? stored.isfiltered !== 0 : !!isFiltered);
            this.template = this.fillTemplate(database, draft.name);
        };
    }

    /** Brings back what was typed before the app ended. */
    private addDraft(text: string): Draft {
        const draft = CoreTextUtils.parseJSON<Draft>(text || '{}', {});

        for (const [id, form] of draft.values ?? []) {
            const own = this.form[Number(id)];

            // A field may be gone since the draft was written, and its values are then passed
            // over. The files stay those of the form, because the draft has only empty lists for
            // them.
            if (own) {
                Object.assign(own, { ...form, files: own.files });
            }
        }

        return draft;
    }

    /**
     * Each component gets its own part of the form by reference, so what is written into it is
     * what describeForm and save read.
     */
    private fillTemplate(database: DatabaseActivity, draftId: string): FilledTemplate {
        const { errors, fields, form } = this;
        const filler = new TemplateFiller(database, fields);
        const html = filler.fill('ADD', {
            getField: field => ({
                component: AddonModDataFieldComponent,
                inputs: { mode: 'edit', field, database, form: form[field.id], errors, draftId },
            }),
            getToken: name => (name === 'tags' ? getTagsNotice('edittagsnotsupported') : undefined),
        });

        return { html, slots: filler.slots };
    }

    /**
     * A file counts by its name alone, whichever of the two members holds it. The group counts
     * only while the entry is new: for group 3 the list ends with 3, for an entry of the site with
     * false.
     */
    private describeForm(): string {
        const forms = Object.values(this.form).map(form => ({
            ...form,
            files: form.files.map(file => ('name' in file ? file.name : file.filename)),
        }));

        return JSON.stringify([forms, this.isNew && this.groupId]);
    }

    /**
     * An entry with a temporary id is logged as an addition, with the module's id in the address,
     * as its own number means nothing to the site. Otherwise the address has the ids of the
     * database and the entry.
     */
    private logView(): void {
        const { cmId, database, entryId, isNew } = this;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: isNew ? 'mod_data_add_entry' : 'mod_data_update_entry',
            name: database?.name ?? '',
            data: { databaseid: database?.id, category: 'data' },
            url: `/mod/data/edit.php?${isNew ? `id=${cmId}` : `d=${database?.id}&rid=${entryId}`}`,
        });
    }
}

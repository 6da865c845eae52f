import { Component, DestroyRef, ElementRef, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreGroupSelectorComponent } from '@core/components/group-selector/group-selector';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { confirmReplacing } from '@core/components/newer-version/newer-version';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { TextDraft } from '@core/features/editor/classes/text-draft';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { type ActivityGroupInfo, CoreGroups } from '@core/services/groups';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents } from '@core/singletons/events';
import { CoreForms } from '@core/singletons/forms';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { type DatabaseForm, getEmptyFieldForm } from '../../classes/field-form';
import { AddonModDataFieldComponent } from '../../components/field/field';
import { getTagsNotice } from '../../components/search/search';
import { AddonModDataTemplateComponent } from '../../components/template/template';
import { getContents, getEmptyContent, getFormValues, getWords } from '../../services/contents';
import { AddonModData, AddonModDataProvider, FieldsError } from '../../services/data';
import { AddonModDataOffline } from '../../services/data-offline';
import { AddonModDataSync } from '../../services/data-sync';
import type { DatabaseOfflineRow } from '../../services/database/data';
import { AddonModDataHelper } from '../../services/entries';
import { FIELD_TYPES } from '../../services/field-types';
import { type FilledTemplate, TemplateFiller } from '../../services/templates';
import type { DatabaseActivity, DatabaseEntry, DatabaseField } from '../../services/types';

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
})
export class AddonModDataEditPage implements CanLeave, OnDestroy, OnInit {
    @ViewChild('form') protected formElement?: ElementRef<HTMLFormElement>;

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

    private form: DatabaseForm = {};

    /** What the form began with, to see whether it has changed. */
    private original = '';
    private knownWords = '';
    private draft?: TextDraft;
    private isSaved = false;
    private readonly errors: Record<string, string> = {};
    private readonly route = inject(ActivatedRoute);
    private readonly destroyRef = inject(DestroyRef);
    private readonly siteId = CoreSites.getCurrentSiteId();
    private readonly component = AddonModDataProvider.COMPONENT;

    protected get isNew(): boolean {
        return !this.entryId || this.entryId < 0;
    }

    private get draftId(): string {
        return `data_entry_${this.entryId ?? 'new'}`;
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
    }

    ngOnDestroy(): void {
        this.draft?.save();
        this.clearFiles();
    }

    async canLeave(): Promise<boolean> {
        if (!this.isSaved && this.database) {
            if (this.describeForm() !== this.original) {
                await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
            }
            CoreForms.triggerFormCancelledEvent(this.formElement, this.siteId);
            this.draft?.replace('');
        }

        return true;
    }

    /** What was typed outlives the app. */
    protected keepDraft(): void {
        this.draft?.change(JSON.stringify(Object.entries(this.form).map(([id, form]) => [id, { ...form, files: [] }])));
    }

    protected async save(): Promise<void> {
        const { database, entryId, fields, form, groupId } = this;
        if (!database) {
            return;
        }

        const modal = await CoreDomUtils.showModalLoading('core.sending', true);
        try {
            if (!this.isNew) {
                await this.confirmReplacing(database, entryId!);
            }

            const { isSent } = await AddonModDataHelper.saveEntry(
                { database, entryId, fields, form, groupId },
                this.siteId,
            );
            this.isSaved = true;
            CoreForms.triggerFormSubmittedEvent(this.formElement, isSent, this.siteId);
            this.draft?.replace('');
            void CoreDomUtils.showSaved(isSent);
            if (isSent) {
                CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'data' });
            }
            await CoreNavigator.back();
        } catch (error) {
            await this.keepRefusedEntry(database.id);
            if (error instanceof FieldsError) {
                this.showErrors(error);
            } else {
                void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_data.errorsaving', true);
            }
        } finally {
            await modal.dismiss();
        }
    }

    private async confirmReplacing(database: DatabaseActivity, entryId: number): Promise<void> {
        const { fields } = this;
        const values = await getFormValues(this.form, fields, async () => 0);

        await confirmReplacing({
            known: this.knownWords,
            own: getWords(fields, getContents(fields, values)),
            readOnSite: async () => {
                const { entry } = await AddonModData.getEntry(database.id, entryId, { siteId: this.siteId }, true);

                return getWords(fields, entry.contents);
            },
        });
    }

    /** The entry that the site refuses is on the device. What is saved next takes its place. */
    private async keepRefusedEntry(dataId: number): Promise<void> {
        if (this.entryId) {
            return;
        }

        const rows = await ignoreErrors(AddonModDataOffline.getDatabaseEntries(dataId, this.siteId), []);
        this.stored = rows.filter(({ action }) => action === 'add').at(-1);
        this.entryId = this.stored?.entryid;
    }

    private showErrors({ notifications }: FieldsError): void {
        for (const name of Object.keys(this.errors)) {
            delete this.errors[name];
        }
        for (const { fieldname, notification } of notifications) {
            this.errors[fieldname] = notification;
        }
        setTimeout(() =>
            this.formElement?.nativeElement.querySelector('.addon-data-error')?.scrollIntoView({ block: 'center' }),
        );
    }

    private async readForm(): Promise<ShowContent> {
        const { cmId, courseId, entryId, siteId } = this;
        const database = await AddonModData.getDatabase(courseId, cmId, { siteId });
        const [fields, groupInfo] = await Promise.all([
            AddonModData.getFields(database.id, { cmId, siteId }),
            ignoreErrors(CoreGroups.getActivityGroupInfo(cmId)),
        ]);
        let entry: DatabaseEntry | undefined;
        let stored: DatabaseOfflineRow | undefined;

        if (entryId) {
            // What waits is changed here: it isn't sent meanwhile.
            CoreSync.blockWhileOpen(this.destroyRef, this.component, database.id, undefined, siteId);
            await AddonModDataSync.waitForSync(database.id, siteId);
            const rows = await AddonModDataOffline.getEntryActions(database.id, entryId, siteId);
            stored = rows.find(({ action }) => action === 'add' || action === 'edit');
            ({ entry } = await AddonModDataHelper.fetchEntry(database, fields, entryId, { siteId, asWritten: true }));
        }

        const draft = new TextDraft(['module', cmId, `${this.draftId}_form`, undefined], siteId);
        await draft.load();

        return () => {
            Object.assign(this, { database, draft, fields, groupInfo, stored });
            this.groupId = groupInfo ? CoreGroups.validateGroupId(this.groupId, groupInfo) : this.groupId;
            this.form = Object.fromEntries(
                fields.map(field => [
                    field.id,
                    {
                        ...getEmptyFieldForm(),
                        ...FIELD_TYPES[field.type]?.toForm(
                            entry?.contents[field.id] ?? getEmptyContent(field.id),
                            field,
                        ),
                    },
                ]),
            );
            this.knownWords = entry ? getWords(fields, entry.contents) : '';
            this.original = this.describeForm();
            this.addDraft(draft.text);
            this.template = this.fillTemplate(database);
        };
    }

    private addDraft(text: string): void {
        for (const [id, form] of CoreTextUtils.parseJSON<[string, object][]>(text || '[]', [])) {
            const own = this.form[Number(id)];

            if (own) {
                Object.assign(own, { ...form, files: own.files });
            }
        }
    }

    private fillTemplate(database: DatabaseActivity): FilledTemplate {
        const { draftId, errors, fields, form } = this;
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

    private describeForm(): string {
        const forms = Object.values(this.form).map(form => ({
            ...form,
            files: form.files.map(file => ('name' in file ? file.name : file.filename)),
        }));

        return JSON.stringify([forms, this.isNew && this.groupId]);
    }

    private clearFiles(): void {
        CoreFileUploader.clearTmpFiles(Object.values(this.form).flatMap(({ files }) => files));
    }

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

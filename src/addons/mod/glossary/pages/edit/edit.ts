/*
 * Runs the form that adds a glossary entry, changes one on the site or changes one that still
 * waits on the device. fetchData() chooses between these by the slug, merges a kept draft into
 * what it has read and hands back a function that sets the fields in one go. save() goes to
 * update() when entry is set and to add() otherwise. What is typed lives in data, and originalData
 * is what it is compared and merged with. A sync can send a waiting entry while its form is open;
 * followEntry() then moves the page to the site's entry, so that saving doesn't add it twice.
 */
import { Component, DestroyRef, ElementRef, inject, type OnInit, ViewChild } from '@angular/core';
import { FormControl, FormsModule } from '@angular/forms';
import { ActivatedRoute } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import { CoreNetworkError } from '@core/classes/errors/networkerror';
import { type DescribedFields, mergeForm } from '@core/classes/outbox/form-changes';
import { SentChanges } from '@core/classes/outbox/sent-changes';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { mergeWithSite } from '@core/components/newer-version/merge-with-site';
import { describeFiles } from '@core/components/newer-version/newer-version';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { FieldsDraft } from '@core/features/editor/classes/fields-draft';
import { sendForm } from '@core/features/editor/classes/send-form';
import { CoreAttachmentsComponent } from '@core/features/fileuploader/components/attachments/attachments';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { followFiles } from '@core/features/fileuploader/services/fileuploader/offline-files';
import { type CanLeave, endWithPage } from '@core/guards/can-leave';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import type { FileItem } from '@core/services/file-helper';
import { CoreNavigator } from '@core/services/navigator';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreEvents } from '@core/singletons/events';
import { CoreForms } from '@core/singletons/forms';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { OFFLINE_ENTRY_PREFIX } from '../../component';
import type { GlossaryOfflineRow } from '../../services/database/glossary';
import { GLOSSARY_ENTRY_ADDED, GLOSSARY_ENTRY_UPDATED, type GlossaryEntryChange } from '../../services/events';
import { AddonModGlossary, AddonModGlossaryProvider, getConcept } from '../../services/glossary';
import { AddonModGlossaryOffline, getFilesFolder, type GlossaryEntryOptions } from '../../services/glossary-offline';
import { AddonModGlossarySync, getFormName } from '../../services/glossary-sync';
import type { GlossaryCategory, GlossaryEntry, GlossaryRecord } from '../../services/types';

interface EntryForm {
    concept: string;

    /** Markup. */
    definition: string;
    attachments: FileItem[];
    /**
     * Ids, which are numbers here and a text with commas in the options that are sent or stored.
     */
    categories: number[];

    /** One in each line. */
    aliases: string;
    /**
     * Without this the next two count as false, both when an entry of the site is read and when
     * the options are sent.
     */
    usedynalink: boolean;
    casesensitive: boolean;
    fullmatch: boolean;
}

/** All but the text and the files, which look after themselves. */
type Fields = Omit<EntryForm, 'attachments' | 'definition'>;

/** What is kept of the fields, and what the form began with. Earlier versions of the app haven't kept that. */
type Draft = Partial<Fields> & { began?: Partial<Fields> };

/** Where people write an entry, or change one. */
@Component({
    selector: 'page-addon-mod-glossary-edit',
    imports: [
        CoreAttachmentsComponent,
        CoreEditorRichTextEditorComponent,
        CoreLoadedComponent,
        CoreUnsentWorkComponent,
        FORM_PARTS,
        FormsModule,
        PAGE_PARTS,
    ],
    templateUrl: './edit.html',
})
export class AddonModGlossaryEditPage implements CanLeave, OnInit {
    @ViewChild('form') protected formElement?: ElementRef<HTMLFormElement>;

    readonly keepsDraft = true;

    courseId!: number;
    cmId!: number;
    glossary?: GlossaryRecord;

    /** The entry on the site that is changed. */
    entry?: GlossaryEntry;

    /** The entry that waits and is changed. */
    stored?: GlossaryOfflineRow;
    /**
     * The choices that the glossary offers, while data.categories holds the chosen ids. It stays
     * empty when an entry of the site is changed.
     */
    categories: GlossaryCategory[] = [];
    data = getEmptyForm();

    protected draft?: FieldsDraft;
    protected readonly component = AddonModGlossaryProvider.COMPONENT;
    protected readonly definitionControl = new FormControl<string | null>('');
    protected readonly sync = AddonModGlossarySync.instance;
    protected readonly loader = new CoreLoader({
        read: () => this.fetchData(),
        errorText: 'addon.mod_glossary.errorloadingglossary',
        logView: () => this.logView(),
    });

    /**
     * Empty for a new entry, 'new-9' for the one stored with the time 9, '50' for entry 50 of the
     * site. It changes from the second kind to the third when the entry is sent while the form is
     * open.
     */
    private slug = '';

    /** The site's id of what waited, once it was sent from elsewhere. */
    private sentId?: number;
    /**
     * What data is compared with to find changes. It moves on when a refused entry was kept on the
     * device and, for the files, when a waiting entry was sent.
     */
    private originalData = getEmptyForm();
    private isSaving = false;
    /**
     * Set once the form is saved. canLeave() then asks nothing and leaves the draft alone, and
     * followEntry() ignores further changes.
     */
    private forceLeave = false;
    private readonly route = inject(ActivatedRoute);
    private readonly goBack = makeWayBack({ isForm: true });
    private readonly destroyRef = inject(DestroyRef);
    /**
     * Taken once, so that the steps which are given this id keep to the site on which the form was
     * opened, even if the account changes meanwhile.
     */
    private readonly siteId = CoreSites.getCurrentSiteId();

    /**
     * The glossary is unset before the first load and while followEntry() loads the form again;
     * the id is built with 0 then.
     */
    protected get syncId(): string {
        return AddonModGlossarySync.getGlossarySyncId(this.glossary?.id ?? 0);
    }

    ngOnInit(): void {
        const { route } = this;

        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route });
            this.cmId = CoreNavigator.getRequiredRouteNumberParam('cmId', { route });
            this.slug = CoreNavigator.getRouteParam('entrySlug', { route }) ?? '';
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void this.goBack();
        }

        // Errors are swallowed because nobody waits for this. When the sent entry couldn't be
        // read, save() tries that again.
        const follow = (change: GlossaryEntryChange): void => void ignoreErrors(this.followEntry(change));
        const observers = [GLOSSARY_ENTRY_ADDED, GLOSSARY_ENTRY_UPDATED].map(event =>
            CoreEvents.on(event, follow, this.siteId),
        );
        // Without this the page would go on reacting to entries after it is gone.
        this.destroyRef.onDestroy(() => observers.forEach(observer => observer.off()));
    }

    /**
     * Rejects when people choose to stay, which skips the rest and keeps the route. The files of
     * the form are not touched in that case.
     */
    async canLeave(): Promise<boolean> {
        if (!this.forceLeave) {
            if (this.hasDataChanged()) {
                await CoreDomUtils.showConfirm(Translate.instant('core.confirmcanceledit'));
            }
            CoreForms.triggerFormCancelledEvent(this.formElement, this.siteId);
            this.draft?.replace(this.describeDraft());
        }
        // The files go when the page is destroyed and not right now: somebody who followed a link
        // can come back to the same form and still needs them.
        endWithPage(this.destroyRef, () => CoreFileUploader.clearTmpFiles(this.data.attachments));

        return true;
    }

    protected onDefinitionChange(text: string | null): void {
        this.data.definition = text ?? '';
    }

    /** What was typed outlives the app. The text and the files look after themselves. */
    protected keepDraft(): void {
        this.draft?.change(this.describeDraft());
    }

    protected async save(): Promise<void> {
        const { data, glossary } = this;
        // Spaces alone aren't a word, so such a form is refused before anything is sent.
        if (!data.concept.trim() || !data.definition) {
            await CoreDomUtils.showErrorModal('addon.mod_glossary.fillfields', true);

            return;
        }
        // There is nothing to save to before the first load is done, or while the form is being
        // loaded again.
        if (!glossary) {
            return;
        }

        // With both set, the entry was sent but couldn't be read at that time. This has to succeed
        // before the choice below, or the entry would be added a second time.
        if (this.sentId && this.stored) {
            await this.goOnWithSent(this.sentId, this.stored);
        }

        // Keeps followEntry() from reloading the form because of the very entry that is being
        // saved here.
        this.isSaving = true;
        await CoreDomUtils.tryWhileLoading(
            async () => {
                // Changing an entry yields true or throws. Adding can also yield false, when the
                // entry stays on the device to be sent later.
                const isOnSite = await (this.entry
                    ? this.update(glossary, this.entry)
                    : sendForm(this.formElement, this.draft, this.siteId, () => this.add(glossary)));

                // Has to be set before goBack(), since leaving the route asks canLeave(). If
                // sending throws, none of these lines run, so the form and its draft remain.
                this.forceLeave = true;
                CoreForms.triggerFormSubmittedEvent(this.formElement, isOnSite, this.siteId);
                this.draft?.drop();
                void CoreDomUtils.showSaved(isOnSite);
                if (isOnSite) {
                    CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'glossary' });
                }
                void this.goBack();
            },
            'addon.mod_glossary.cannoteditentry',
            'core.sending',
        );
        this.isSaving = false;
    }

    private async add(glossary: GlossaryRecord): Promise<boolean> {
        const { siteId, stored } = this;
        const { concept, definition, attachments } = this.data;
        // Glossary and time together identify a waiting entry. Keeping the time lets this save
        // take the place of the stored entry, whereas a new time makes another one.
        const timecreated = stored?.timecreated ?? CoreTimeUtils.now();
        const getStored = (): Promise<GlossaryOfflineRow> =>
            AddonModGlossaryOffline.getOfflineEntry(glossary.id, timecreated, siteId);

        // The site says it itself.
        if (
            !CoreNetwork.isOnline() &&
            !glossary.allowduplicatedentries &&
            (await AddonModGlossary.isConceptUsed(glossary.id, concept, { cmId: this.cmId, timeCreated: timecreated }))
        ) {
            throw new CoreError(Translate.instant('addon.mod_glossary.errconceptalreadyexists'));
        }

        // The notice about a refused entry can send or delete it, too.
        const isStored = !!stored && (await promiseWorks(getStored()));

        try {
            const newId = await AddonModGlossary.addEntry(
                {
                    glossaryid: glossary.id,
                    courseid: this.courseId,
                    concept,
                    definition: CoreTextUtils.formatHtmlLines(definition),
                    options: this.getSaveOptions(glossary, this.data),
                    files: attachments,
                },
                { timecreated, isStored },
                siteId,
            );

            // No id means that the site hasn't got the entry yet, which save() passes on to the
            // message and the events.
            return newId !== undefined;
        } catch (error) {
            // What the site has refused is on the device: nothing gets lost, and what is saved next takes its place.
            const refused = await ignoreErrors(getStored());
            if (refused) {
                // From now on the form edits the kept row, so the next attempt uses the same time.
                // Its content counts as saved and becomes the new originalData. The list of files
                // is copied, or files chosen later would change both lists and go unnoticed.
                this.stored = refused;
                this.data.attachments = await AddonModGlossaryOffline.followFiles(attachments, refused, siteId);
                this.originalData = { ...this.data, attachments: [...this.data.attachments] };
            }

            throw error;
        }
    }

    private async update(glossary: GlossaryRecord, entry: GlossaryEntry): Promise<boolean> {
        const { data, originalData, siteId } = this;
        // A change to an entry of the site isn't stored for later. Without a network it fails
        // here, before any upload, and the form stays as it is.
        if (!CoreNetwork.isOnline()) {
            throw new CoreNetworkError();
        }

        let newest = entry;
        // Besides the values for the form, this leaves the latest entry in newest, whose inline
        // files are needed for the links further down.
        const readOnSite = async (): Promise<EntryForm> => {
            newest = (await AddonModGlossary.getEntryToEdit(entry.id, siteId)).entry;

            return readEntry(newest);
        };
        const changes = new SentChanges<EntryForm>(`glossary entry ${entry.id}`, siteId);
        const began = await changes.updateBeginning(originalData, readOnSite);
        // Files that weren't touched here are taken from the site as they are now, so that a
        // colleague's change survives. If the form began with a.txt and still has it while the
        // site has b.txt, then b.txt is what gets uploaded.
        const hasOtherFiles = CoreFileUploader.areFileListDifferent(data.attachments, began.attachments);
        const attachments = hasOtherFiles ? data.attachments : (await readOnSite()).attachments;
        // An empty area takes away the last file.
        const attachId =
            hasOtherFiles || attachments.length
                ? await CoreFileUploader.uploadOrReuploadFiles(attachments, this.component, glossary.id, siteId)
                : undefined;
        // The beginning tells what was changed here and what was changed on the site. Reading
        // afresh matters, as the form may have been open for long.
        const merged = await mergeWithSite({ began, own: data, readOnSite, describe }, siteId);
        // The merged text can come from the version that was opened or from the latest one, so the
        // links are turned back with the inline files of both.
        const definition = CoreTextUtils.restorePluginfileUrls(CoreTextUtils.formatHtmlLines(merged.definition), [
            ...(entry.definitioninlinefiles ?? []),
            ...(newest.definitioninlinefiles ?? []),
        ]);
        const options = this.getSaveOptions(glossary, merged);
        await changes.send(merged, () =>
            AddonModGlossary.updateEntry(glossary.id, entry.id, merged.concept, definition, options, attachId, siteId),
        );

        return true;
    }

    /** Only what the form offers: the site keeps the rest. */
    private getSaveOptions({ usedynalink }: GlossaryRecord, form: EntryForm): GlossaryEntryOptions {
        // Aliases and categories go along just for an entry that isn't on the site, as the form
        // holds none for the others and would empty them. Line breaks and the spaces around them
        // become commas: 'Fen', an empty line and ' Marsh' give 'Fen,Marsh'. The two finer link
        // options are sent as false when linking is off, whatever the form holds.
        const { aliases, categories, ...data } = form;

        return {
            ...(this.entry
                ? {}
                : {
                      aliases: aliases
                          .trim()
                          .split(/\s*\n\s*/)
                          .join(),
                  }),
            ...(this.categories.length && !this.entry ? { categories: categories.join() } : {}),
            ...(usedynalink
                ? {
                      usedynalink: data.usedynalink,
                      casesensitive: data.usedynalink && data.casesensitive,
                      fullmatch: data.usedynalink && data.fullmatch,
                  }
                : {}),
        };
    }

    private hasDataChanged(): boolean {
        // The text and the files are compared separately because getFields() leaves them out.
        // Order counts in the JSON: categories 3 and 5 differ from 5 and 3.
        const { data, originalData } = this;

        return (
            JSON.stringify(getFields(data)) !== JSON.stringify(getFields(originalData)) ||
            data.definition !== originalData.definition ||
            CoreFileUploader.areFileListDifferent(data.attachments, originalData.attachments)
        );
    }

    private describeDraft(): string {
        // The beginning is kept along with the values. Without it, the next opening couldn't tell
        // a typed value from one that was merely shown.
        const draft: Draft = { ...getFields(this.data), began: getFields(this.originalData) };

        return JSON.stringify(draft);
    }

    /** The entry was sent, or saved in another tab of the menu: what is saved here changes the one that the site has. */
    private async followEntry({ entryId, timecreated }: GlossaryEntryChange): Promise<void> {
        const { siteId, slug, stored } = this;
        if (!stored && entryId && slug === `${OFFLINE_ENTRY_PREFIX}${timecreated}`) {
            // The form is still waiting for that.
            this.sentId = entryId;

            return;
        }
        // Other entries, the form's own saving and what comes after it are of no concern here. A
        // sent entry is also left alone where the site lets nobody change entries, as the form
        // couldn't save it then.
        const isOther = !stored || stored.timecreated !== timecreated || this.isSaving || this.forceLeave;
        if (isOther || (entryId && !(await AddonModGlossary.canUpdateEntries(siteId)))) {
            return;
        }
        // Nothing was typed, so the page can simply load again: with '50' instead of 'new-9' after
        // sending, or with the same slug when the entry was saved elsewhere and still waits.
        if (!this.isBusy()) {
            this.slug = entryId ? String(entryId) : this.slug;
            // Nobody can write into the old form meanwhile: it would get lost.
            this.glossary = undefined;
            await this.loader.restart();
        } else if (entryId) {
            // Typed work stays in the form, and just the entry behind it changes. The id is noted
            // before the reading, so that save() can repeat the step if it fails. Without an id
            // nothing happens here, and the typed work stays as it is.
            this.sentId = entryId;
            await this.goOnWithSent(entryId, stored);
        }
    }

    /**
     * Turns the open form from the waiting entry to the sent one. The entry is read before any
     * field changes: if that fails, stored is still set and the step can be repeated. Afterwards
     * entry is set, which makes save() change the entry instead of adding one.
     */
    private async goOnWithSent(entryId: number, stored: GlossaryOfflineRow): Promise<void> {
        const { data, siteId } = this;
        const { entry } = await AddonModGlossary.getEntryToEdit(entryId, siteId);
        const { attachments = [] } = entry;

        this.entry = entry;
        this.stored = undefined;
        // The other values of originalData stay as they were stored, so update() still sees that
        // 'Bog' became 'Moor'. The files move over in both lists, from those in the folder of the
        // waiting entry to those of the site, so that update() compares like with like.
        this.originalData.attachments = [...attachments];
        data.attachments = followFiles(data.attachments, getFilesFolder(stored), attachments);
    }

    /** Whether something was typed or chosen that isn't saved. */
    private isBusy(): boolean {
        // The sync asks this too before it sends the waiting entry, so whatever counts here also
        // delays the sending.
        return this.loader.isWaiting || !!this.draft?.text || this.hasDataChanged();
    }

    /**
     * Reads everything before it returns the function that fills the form. A failed read therefore
     * can't leave a mixture of old and new fields.
     */
    private async fetchData(): Promise<ShowContent> {
        const { courseId, cmId, siteId, slug } = this;
        const glossary = await AddonModGlossary.getGlossary(courseId, cmId);
        const isNew = !slug || slug.startsWith(OFFLINE_ENTRY_PREFIX);
        // Categories can be chosen just for an entry that isn't on the site yet. If they can't be
        // read, the form opens without them.
        const categories = isNew
            ? await ignoreErrors(AddonModGlossary.getAllCategories(glossary.id, { cmId }), [])
            : [];
        let data = getEmptyForm();
        let entry: GlossaryEntry | undefined;
        let stored: GlossaryOfflineRow | undefined;

        if (!isNew) {
            entry = (await AddonModGlossary.getEntryToEdit(Number(slug), siteId)).entry;
            data = readEntry(entry);
        } else if (slug) {
            // The block below is set up before the wait, so that a sync starting later finds it.
            // Its condition is a function, since the answer changes with what is typed.
            const timecreated = Number(slug.slice(OFFLINE_ENTRY_PREFIX.length));
            const blockId = AddonModGlossarySync.getEntryBlockId({ glossaryid: glossary.id, timecreated });
            const canUpdate = await AddonModGlossary.canUpdateEntries(siteId);
            // It isn't sent while somebody changes it, or could do so no more afterwards.
            CoreSync.blockWhileOpen(
                this.destroyRef,
                this.component,
                blockId,
                siteId,
                () => !canUpdate || this.isBusy(),
            );
            // A sync that is under way may be sending this very entry. By its end, followEntry()
            // can have noted the id that the site gave it.
            await AddonModGlossarySync.waitForSync(AddonModGlossarySync.getGlossarySyncId(glossary.id), siteId);
            if (this.sentId && canUpdate) {
                // Starts over as the form of the sent entry. This happens once at most, because a
                // slug that is a number takes the branch for entries of the site.
                this.slug = String(this.sentId);
                this.sentId = undefined;

                return this.fetchData();
            }
            stored = await AddonModGlossaryOffline.getOfflineEntry(glossary.id, timecreated, siteId);
            data = readStoredEntry(stored, await AddonModGlossaryOffline.getFiles(stored, siteId));
        }

        const draft = await FieldsDraft.open(
            this.destroyRef,
            ['module', cmId, getFormName(slug), undefined],
            siteId,
            this.component,
        );
        // A draft without a beginning gives an empty one here, so merging works with old drafts
        // and with no draft at all.
        const { began: known = {}, ...typed } = draft.getValues<Draft>();
        if (entry) {
            // The form has no place for them any more.
            delete typed.aliases;
            delete typed.categories;
        }
        // Suppose that the form began with 'Bog' and the site has 'Bogs' now. A draft that still
        // says 'Bog' gives way to 'Bogs', whereas a typed 'Moor' stays.
        const { merged, began } = mergeForm<Partial<EntryForm>>({ began: known, own: typed, onSite: data }, describe);

        return () => {
            this.glossary = glossary;
            this.categories = categories;
            this.entry = entry;
            this.stored = stored;
            this.draft = draft;
            // The merged beginning goes over what was just read, so a restored change still counts
            // as one and saving can notice that the site has moved on. The list of files is copied
            // to keep it apart from the one in the form.
            this.originalData = { ...data, ...began, attachments: [...data.attachments] };
            this.data = { ...data, ...merged };
            this.definitionControl.setValue(data.definition);
        };
    }

    /**
     * The address names the entry if it is on the site. A new or waiting one has no id to put
     * there.
     */
    private logView(): void {
        const { cmId, entry, glossary } = this;

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_glossary_get_glossaries_by_courses',
            name: glossary?.name ?? '',
            data: { id: glossary?.id, category: 'glossary' },
            url: `/mod/glossary/edit.php${entry ? `?cmid=${cmId}&id=${entry.id}` : ''}`,
        });
    }
}

/**
 * Takes out two fields by name, so a field added to EntryForm joins the draft and the comparison
 * by itself.
 */
function getFields({ attachments: _, definition: __, ...fields }: EntryForm): Fields {
    return fields;
}

/** Values that can be compared, with texts as HTML. */
function describe({ attachments, categories, concept, definition, ...others }: Partial<EntryForm>): DescribedFields {
    // The word is escaped, so that one with angle brackets is compared as text and not as markup.
    // Categories become a text such as '3,5', since two arrays with the same ids wouldn't be
    // equal.
    return {
        concept: `<p>${CoreTextUtils.escapeHTML(concept)}</p>`,
        definition,
        attachments: describeFiles(attachments),
        categories: String(categories),
        ...others,
    };
}

/**
 * Makes new arrays at each call: data and originalData mustn't share theirs, or a change to one
 * would show in both.
 */
function getEmptyForm(): EntryForm {
    return {
        concept: '',
        definition: '',
        attachments: [],
        categories: [],
        aliases: '',
        usedynalink: false,
        casesensitive: false,
        fullmatch: false,
    };
}

/**
 * Aliases and categories stay empty, as they aren't changed for an entry of the site. The links in
 * the text are replaced for display, which update() undoes before sending.
 */
function readEntry(entry: GlossaryEntry): EntryForm {
    const { definition, definitioninlinefiles, attachments = [], usedynalink } = entry;

    return {
        ...getEmptyForm(),
        concept: getConcept(entry),
        definition: CoreTextUtils.replacePluginfileUrls(definition, definitioninlinefiles),
        attachments: [...attachments],
        usedynalink,
        casesensitive: usedynalink && entry.casesensitive,
        fullmatch: usedynalink && entry.fullmatch,
    };
}

/**
 * Reverses what getSaveOptions() has put together. Values missing from the options, because the
 * form didn't offer them, become empty or false.
 */
function readStoredEntry({ concept, definition, options }: GlossaryOfflineRow, attachments: FileItem[]): EntryForm {
    // The lists are stored with commas: 'Fen,Marsh' becomes two lines, and '3,5' the numbers 3 and
    // 5. An empty text has to be filtered out below, as splitting it gives one empty part, which
    // Number would turn into the id 0.
    const { aliases = '', categories = '', ...others } = CoreTextUtils.parseJSON<GlossaryEntryOptions>(options, {});

    return {
        ...getEmptyForm(),
        concept,
        definition,
        attachments,
        aliases: String(aliases).split(',').join('\n'),
        categories: String(categories).split(',').filter(Boolean).map(Number),
        usedynalink: !!others['usedynalink'],
        casesensitive: !!others['casesensitive'],
        fullmatch: !!others['fullmatch'],
    };
}

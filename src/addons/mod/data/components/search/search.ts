/*
 * Lets the user put together a search of a database and hands it back to whoever opened the
 * dialog. The last search is read into plain objects, one for each field and one for each part of
 * the author's name, and the teacher's search template is filled with components that write into
 * these same objects. On start they are checked, turned into named JSON values and returned in a
 * copy of the given state; closing returns nothing. Because the objects are shared by reference,
 * they have to exist before the template is filled and must not be replaced afterwards.
 */
import { Component, ElementRef, inject, Input, type OnInit } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import { CoreTag } from '@core/features/tag/services/tag';
import { focusRefusedField } from '@core/services/utils/dom/page-focus';
import { CoreTextUtils } from '@core/services/utils/text';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { DATA_SORTS } from '@core/site-protocol/data';
import { ModalController } from '@core/singletons/ionic';
import { Translate } from '@core/singletons/translate';
import { formatFloat } from '@core/utils/numbers';
import { type DatabaseForm, type FieldForm, getEmptyFieldForm } from '../../classes/field-form';
import { findFieldErrors } from '../../services/field-errors';
import { FIELD_TYPES } from '../../services/field-types';
import type { DatabaseSearchState } from '../../services/search-state';
import { type FilledTemplate, TemplateFiller } from '../../services/templates';
import type { DatabaseActivity, DatabaseAdvancedSearchItem, DatabaseField } from '../../services/types';
import { AddonModDataFieldComponent } from '../field/field';
import { AddonModDataTemplateComponent } from '../template/template';
import { AddonModDataTextInputComponent } from './text-input';

/** Asks what to look for: words, or something in each field. */
@Component({
    selector: 'addon-mod-data-search',
    imports: [
        AddonModDataTemplateComponent,
        CoreAutoFocusDirective,
        CoreComboboxComponent,
        FORM_PARTS,
        FormsModule,
        PAGE_PARTS,
    ],
    templateUrl: './search.html',
    styleUrl: './search.scss',
})
export class AddonModDataSearchComponent implements OnInit {
    @Input({ required: true }) search!: DatabaseSearchState;
    @Input({ required: true }) fields!: DatabaseField[];
    @Input({ required: true }) database!: DatabaseActivity;

    protected state!: DatabaseSearchState;
    protected template!: FilledTemplate;
    /**
     * The components of the fields hold this very object, so findErrors empties and refills it in
     * place. A new object would not reach them.
     */
    protected readonly errors: Record<string, string> = {};
    /**
     * Belongs to the instance because ngOnInit adds a further way to sort when the database has
     * approval.
     */
    protected readonly sorts: { value: number; label: string }[] = [
        { value: DATA_SORTS.TIME_ADDED, label: 'addon.mod_data.timeadded' },
        { value: DATA_SORTS.TIME_MODIFIED, label: 'addon.mod_data.timemodified' },
        { value: DATA_SORTS.FIRST_NAME, label: 'addon.mod_data.authorfirstname' },
        { value: DATA_SORTS.LAST_NAME, label: 'addon.mod_data.authorlastname' },
    ];

    /** Lists that fold out show no markup. */
    protected fieldSorts?: { value: number; label: string }[];

    private form: DatabaseForm = {};
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly author: Record<string, { text: string }> = {};

    async ngOnInit(): Promise<void> {
        const known = new Map(this.search.advanced.map(({ name, value }) => [name, value]));

        // Works on a copy, so that closing the dialog leaves the caller's search as it was. The
        // copy is shallow, which is enough here: start replaces the advanced list as a whole and
        // doesn't change it in place.
        this.state = { ...this.search };
        this.form = Object.fromEntries(this.fields.map(field => [field.id, readForm(field, known)]));
        for (const name of ['firstname', 'lastname']) {
            // Stored values are JSON, so a name has to come out of its quotes before it can be
            // edited.
            this.author[name] = { text: CoreTextUtils.parseJSON(known.get(name) ?? '""', '') };
        }
        if (this.database.approval) {
            this.sorts.push({ value: DATA_SORTS.APPROVED, label: 'addon.mod_data.approved' });
        }
        // Comes before the wait for the names, so that the form can show while the labels for
        // sorting are still being worked out.
        this.template = this.fillTemplate();
        this.fieldSorts = await Promise.all(
            this.fields.map(async ({ id, name }) => ({ value: id, label: await getPlainName(name) })),
        );
    }

    protected async start(): Promise<void> {
        const { state } = this;

        if (state.searchingAdvanced) {
            // If a field is refused, the dialog stays open with its reasons and nothing is handed
            // back.
            if (this.findErrors()) {
                await focusRefusedField(this.element);

                return;
            }
            state.advanced = this.getSearchDataFromForm();
        }
        // A search without words, or an advanced one with nothing filled in, counts as no search.
        // The chosen sorting still goes back with the state.
        state.searching = state.searchingAdvanced ? state.advanced.length > 0 : !!state.text;
        await ModalController.dismiss(state);
    }

    protected async closeModal(): Promise<void> {
        await ModalController.dismiss();
    }

    /** Whether a field has something that can't be searched for, such as a latitude alone. Its reason is shown there. */
    private findErrors(): boolean {
        const errors = findFieldErrors(
            // An empty field is left out of the search.
            this.fields.map(field => ({ ...field, required: false })),
            this.form,
        );
        Object.keys(this.errors).forEach(name => delete this.errors[name]);
        errors.forEach(({ fieldname, notification }) => (this.errors[fieldname] = notification));

        return errors.length > 0;
    }

    private fillTemplate(): FilledTemplate {
        const { author, database, errors, fields, form } = this;
        const filler = new TemplateFiller(database, fields);
        const html = filler.fill('SEARCH', {
            getField: field => ({
                component: AddonModDataFieldComponent,
                inputs: { mode: 'search', field, database, form: form[field.id], errors },
            }),
            // Covers the author's names and the tags. For other tokens it gives undefined, which
            // leaves them to the filler.
            getToken(name) {
                if (name in author) {
                    const label = Translate.instant(`addon.mod_data.author${name}`);

                    return { component: AddonModDataTextInputComponent, inputs: { label, data: author[name] } };
                }

                return name === 'tags' ? getTagsNotice('searchbytagsnotsupported') : undefined;
            },
        });

        return { html, slots: filler.slots };
    }

    /**
     * If field 5 has a type without toSearch and the text Otter, the result is f_5 with Otter as a
     * JSON string. A type with toSearch can give several parts, each with its own suffix after the
     * id, or none, which leaves the field out.
     */
    private getSearchDataFromForm(): DatabaseAdvancedSearchItem[] {
        const items = this.fields.flatMap(({ id, type }) => {
            const form = this.form[id];
            const found = FIELD_TYPES[type]?.toSearch
                ? FIELD_TYPES[type].toSearch(form)
                : form.text
                  ? { '': form.text }
                  : {};

            return Object.entries(found ?? {}).map(([suffix, value]) => ({ name: `f_${id}${suffix}`, value }));
        });
        // A name that wasn't filled in adds no condition to the search.
        const names = Object.entries(this.author).flatMap(([name, { text }]) => (text ? [{ name, value: text }] : []));

        return [...items, ...names].map(({ name, value }) => ({ name, value: JSON.stringify(value) }));
    }
}

/** What the app can't do with a part of a template. */
export function getTagsNotice(key: string): string {
    return CoreTag.areTagsAvailableInSite()
        ? `<p class="dimmed">${Translate.instant(`addon.mod_data.${key}`)}</p>`
        : '';
}

/** What was searched last, to change it. */
function readForm({ id, type }: DatabaseField, known: Map<string, string>): FieldForm {
    const form = getEmptyFieldForm();

    for (const [name, json] of known) {
        // Ids can begin alike. For field 1, the name f_12 leaves the suffix 2, which starts with a
        // digit and so belongs to another field, while f_1 leaves an empty suffix and is read.
        const suffix = name.startsWith(`f_${id}`) ? name.slice(`f_${id}`.length) : undefined;
        if (suffix === undefined || /^\d/.test(suffix)) {
            continue;
        }

        const value = CoreTextUtils.parseJSON<unknown>(json, '');
        // The value true is no text but the flag of a field; other values under the same field
        // fill the rest of the form.
        if (value === true) {
            form.isAllRequired = true;
        } else if (Array.isArray(value)) {
            // A list is noted in two ways, since the type of the field isn't looked at here:
            // chosen gets the whole of it, text and extra its first two items. From 48.1 and 11.6,
            // text becomes 48.1 and extra 11.6. Without a second item, extra is empty.
            Object.assign(form, { chosen: value, text: String(value[0]), extra: String(value[1] ?? '') });
        } else {
            form.text = type === 'number' ? formatFloat(value) : String(value);
        }
    }

    return form;
}

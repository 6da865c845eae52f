import type { Type } from '@angular/core';
import { CoreSites } from '@core/services/sites';
import { decodeHTMLEntities, escapeHTML } from '@core/services/utils/text/html';
import { CoreTimeUtils } from '@core/services/utils/time';
import { DATA_TEMPLATES } from '@core/site-protocol/data';
import { Translate } from '@core/singletons/translate';
import type { DatabaseActivity, DatabaseEntry, DatabaseField } from './types';

/** A piece of the app that stands in a template. */
export interface TemplateSlot {
    component: Type<unknown>;
    inputs: Record<string, unknown>;
}

/** Markup that shows whatever the site sends as it is, and the pieces that take their places in it. */
export interface FilledTemplate {
    html: string;
    slots: TemplateSlot[];
}

export type TemplateKind = keyof typeof DATA_TEMPLATES;

/** What a template's placeholders become. */
export interface TemplateParts {
    /** The field's answer, as a piece or as markup, or its place in a form. */
    getField(field: DatabaseField): TemplateSlot | string;

    /** What a name between double signs stands for, in small letters. Without it, the placeholder stays. */
    getToken(name: string): TemplateSlot | string | undefined;
}

export const getSlotClass = (index: number): string => `data-slot-${index}`;

/**
 * Matches a comment, a tag (whose placeholders become text), a field's placeholder or an action's placeholder. Comments come first
 * because an apostrophe in a comment doesn't start a quoted value.
 */
const PLACES = /<!--[^]*?-->|<[a-z/!](?:"[^"]*"|'[^']*'|[^"'<>])*>|\[\[(.+?)\]\]|##(\w+)##/gi;
const PLACES_IN_TAGS = /\[\[(.+?)\]\]|##(\w+)##/g;

/** Fills the templates that teachers write. What they hold is only shown: never run, and never taken for a piece of the app. */
export class TemplateFiller {
    readonly slots: TemplateSlot[] = [];

    constructor(
        private readonly database: DatabaseActivity,
        private readonly fields: DatabaseField[],
    ) {}

    getTemplate(kind: TemplateKind): string {
        const own = this.database[DATA_TEMPLATES[kind]];

        return typeof own === 'string' && own ? own : getDefaultTemplate(kind, this.fields);
    }

    fill(kind: TemplateKind, parts: TemplateParts, entry?: DatabaseEntry): string {
        const template = this.getTemplate(kind);
        const placed = new Set([...template.matchAll(PLACES)].map(([, name]) => name && toKey(name)));
        const place = (field: DatabaseField): string => this.place(parts.getField(field));
        const getOthers = (): string =>
            this.fields
                .filter(({ name }) => !placed.has(toKey(name)))
                .map(field => ({ name: field.name, html: place(field) }))
                // An entry leaves out what has no answer.
                .map(({ name, html }) => html && `<p><strong>${name}</strong></p><p>${html}</p>`)
                .join('');

        return template.replace(PLACES, (match: string, name?: string, token?: string) => {
            if (match.startsWith('<')) {
                return this.fillTag(match, entry);
            }
            if (name) {
                return this.readPlaceholder(name, place) ?? match;
            }
            if (token!.toLowerCase() === 'otherfields') {
                return getOthers();
            }

            const part = parts.getToken(token!.toLowerCase());

            return part === undefined ? match : this.place(part);
        });
    }

    private readPlaceholder(placeholder: string, getValue: (field: DatabaseField) => string): string | undefined {
        const key = toKey(placeholder);

        for (const field of this.fields) {
            const name = toKey(field.name);

            if (key === name) {
                return getValue(field);
            }
            if (key === `${name}#name`) {
                return field.name;
            }
            if (key === `${name}#description`) {
                return field.description;
            }
            if (key === `${name}#id`) {
                return `field_${field.id}`;
            }
        }

        return undefined;
    }

    /** An attribute takes words. */
    private fillTag(tag: string, entry?: DatabaseEntry): string {
        return tag.replace(PLACES_IN_TAGS, (_match, name?: string, token?: string) =>
            escapeHTML(
                name
                    ? this.readPlaceholder(name, ({ id }) => entry?.contents[id]?.content ?? '')
                    : entry && describeToken(token!.toLowerCase(), entry),
                true,
            ),
        );
    }

    private place(part: TemplateSlot | string): string {
        return typeof part === 'string' ? part : `<span class="${getSlotClass(this.slots.push(part) - 1)}"></span>`;
    }
}

function describeToken(token: string, { approved, dataid, fullname, id, ...times }: DatabaseEntry): string {
    switch (token) {
        case 'approvalstatus':
            return approved ? 'approved' : 'notapproved';
        case 'moreurl':
            // The app opens it by itself.
            return `${CoreSites.getCurrentSite()?.siteUrl ?? ''}/mod/data/view.php?d=${dataid}&rid=${id}`;
        case 'timeadded':
            return CoreTimeUtils.userDate(times.timecreated * 1000);
        case 'timemodified':
            return CoreTimeUtils.userDate(times.timemodified * 1000);
        case 'user':
            return fullname;
        default:
            return '';
    }
}

/** Names match whatever their case, and as the site writes them in markup. */
const toKey = (name: string): string => decodeHTMLEntities(name).trim().toLowerCase();

function getDefaultTemplate(kind: TemplateKind, fields: DatabaseField[]): string {
    if (kind === 'LIST_HEADER' || kind === 'LIST_FOOTER') {
        return '';
    }

    const rows = fields.map(({ name }) => getRow(name, `[[${name}]]`));
    if (kind === 'SEARCH') {
        const author = ['firstname', 'lastname'];
        rows.push(...author.map(name => getRow(Translate.instant(`addon.mod_data.author${name}`), `##${name}##`)));
    }

    const actions = `##actionsmenu## ##edit##${kind === 'LIST' ? ' ##more##' : ''} ##delete## ##approve## ##disapprove##`;
    const [top, bottom] =
        kind === 'LIST' || kind === 'SINGLE'
            ? ['<p class="##approvalstatus##">##approvalstatus##</p>', `<div class="controls">${actions}</div>`]
            : ['', ''];

    return `<div class="defaulttemplate">${top}<table class="mod-data-default-template"><tbody>${rows.join('')}</tbody></table>${bottom}</div>`;
}

const getRow = (label: string, content: string): string =>
    `<tr><td class="template-field">${label}</td><td class="template-token">${content}</td></tr>`;

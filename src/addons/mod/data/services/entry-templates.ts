/*
 * Fills a database's templates with entries, either many in one list or a single one. For each
 * entry `getParts` gives the filler what to put in place of fields and actions: HTML, or a
 * component with its inputs. The finished HTML goes back together with the filler's slots, and the
 * two have to be used as a pair.
 */
import { AddonModDataActionComponent } from '../components/action/action';
import { AddonModDataContentComponent } from '../components/content/content';
import { getActions } from './actions';
import { getContentHtml } from './content-html';
import { FIELD_TYPES } from './field-types';
import { type FilledTemplate, TemplateFiller, type TemplateParts } from './templates';
import type { DatabaseAccessInfo, DatabaseActivity, DatabaseEntry, DatabaseField } from './types';

interface Setting {
    database: DatabaseActivity;
    fields: DatabaseField[];
    access: DatabaseAccessInfo;
}

/** One list of all entries: a template's header can begin a table that its footer ends. */
export function fillList(
    { access, database, fields }: Setting,
    entries: { entry: DatabaseEntry; place: Record<string, number | string> }[],
): FilledTemplate {
    // One filler serves the whole list, so the slots of all its entries are gathered in one place
    // and belong to the joined HTML.
    const filler = new TemplateFiller(database, fields);
    const html = [
        filler.getTemplate('LIST_HEADER'),
        ...entries.map(({ entry, place }) =>
            filler.fill('LIST', getParts({ access, database, fields }, entry, true, place), entry),
        ),
        filler.getTemplate('LIST_FOOTER'),
    ].join('');

    return { html, slots: filler.slots };
}

/** @param group In whose list the user has found it. */
export function fillEntry(setting: Setting, entry: DatabaseEntry, group: number): FilledTemplate {
    const filler = new TemplateFiller(setting.database, setting.fields);

    return { html: filler.fill('SINGLE', getParts(setting, entry, false, { group }), entry), slots: filler.slots };
}

function getParts(
    { access, database }: Setting,
    entry: DatabaseEntry,
    isInList: boolean,
    place: Record<string, number | string>,
): TemplateParts {
    const actions = getActions(database, access, entry, isInList);

    return {
        getField(field) {
            const content = entry.contents[field.id];
            // A field without content, or of a type that `FIELD_TYPES` doesn't have, leaves its
            // place empty.
            if (!content || !FIELD_TYPES[field.type]) {
                return '';
            }
            if (field.type === 'file' || field.type === 'textarea') {
                // Without text and files there is nothing to show, so no component is made.
                return content.content || content.files.length
                    ? { component: AddonModDataContentComponent, inputs: { field, database, content } }
                    : '';
            }

            const html = getContentHtml(field, content);

            return entry.deleted && html ? `<s>${html}</s>` : html;
        },
        getToken(action) {
            // `undefined` says that the token isn't among the actions at all. The empty text below
            // stands for one that is, but isn't available for this entry.
            if (!(action in actions)) {
                return undefined;
            }

            return actions[action]
                ? {
                      component: AddonModDataActionComponent,
                      inputs: { action, database, entry, access, isInList, place },
                  }
                : '';
        },
    };
}

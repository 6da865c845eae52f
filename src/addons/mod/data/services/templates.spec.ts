import { TemplateFiller, type TemplateParts } from './templates';
import type { DatabaseActivity, DatabaseEntry, DatabaseField } from './types';

class Slot {}

const FIELDS = ['Price (EUR)', 'a.b', 'R & D'].map((name, index): DatabaseField => ({
    id: index + 1,
    type: 'text',
    name,
    description: `$& {{${name}}}`,
}));
const PARTS: TemplateParts = {
    getField: ({ id }) => ({ component: Slot, inputs: { id } }),
    getToken: name => ({ user: { component: Slot, inputs: { name } }, edit: '' })[name],
};
const ENTRY = {
    approved: false,
    contents: { 1: { content: '"><img src=x onerror=alert(1)>' } },
} as unknown as DatabaseEntry;

describe('TemplateFiller', () => {
    it.each([
        ['finds fields whatever the case and signs of their names', '[[price (eur)]] [[r &amp; d]]', '<1> <3>'],
        [
            'fills a field between comments with apostrophes',
            "<!-- Don't change --> [[a.b]] <!-- Pupil's story -->",
            "<!-- Don't change --> <2> <!-- Pupil's story -->",
        ],
        ['takes signs of names literally', '[[axb]]', '[[axb]]'],
        [
            'inserts names and descriptions as they are',
            '[[A.B#name]]|[[a.b#description]]|[[a.b#id]]',
            'a.b|$& {{a.b}}|field_2',
        ],
        [
            'puts fields without a place where the template wants them',
            '[[a.b]]##otherfields##',
            '<2><p><strong>Price (EUR)</strong></p><p><1></p><p><strong>R & D</strong></p><p><3></p>',
        ],
        [
            'leaves out what the user may not do, and leaves what it does not know',
            '##user####edit##|##export2##',
            '<user>|##export2##',
        ],
        [
            'puts words into attributes, never elements',
            '<a title="[[Price (EUR)]]" class="##approvalstatus##">',
            '<a title="&quot;&gt;&lt;img src=x onerror=alert(1)&gt;" class="notapproved">',
        ],
    ])('%s', (_what, template, expected) => {
        const filler = new TemplateFiller({ listtemplate: template } as unknown as DatabaseActivity, FIELDS);
        const html = filler.fill('LIST', PARTS, ENTRY);
        const shown = html.replace(/<span class="data-slot-(\d+)"><\/span>/g, (_match, index: string) => {
            const { id, name } = filler.slots[Number(index)].inputs;

            return `<${String(id ?? name)}>`;
        });

        expect(shown).toBe(expected);
    });
});

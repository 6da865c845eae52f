import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { CoreDomUtils } from '@core/services/utils/dom';
import { useApp } from '../../../testing/unit/app';
import { mergeWithSite } from './merge-with-site';

interface Entry {
    title: string;
    text: string;
}

useApp();

describe('A form that can’t wait on the device', () => {
    const began: Entry = { title: 'Bog', text: '<p>Reeds</p>' };
    const shown: unknown[] = [];
    let onSite: Entry | undefined;
    const merge = (own: Partial<Entry>): Promise<Entry> =>
        mergeWithSite(
            { began, own: { ...began, ...own }, readOnSite: async () => onSite, describe: fields => ({ ...fields }) },
            'site',
        );
    /** What the function does happens while the question is open. */
    const decide = (decision: () => boolean): void => {
        vi.spyOn(CoreDomUtils.instance, 'openModal').mockImplementation(async ({ componentProps }) => {
            shown.push([componentProps?.['onSite'], componentProps?.['own']]);

            return decision() as never;
        });
    };

    beforeEach(() => shown.splice(0));

    it.each([
        { title: 'has what the form began with', site: { title: 'Bog', text: 'Reeds' }, sent: 'Bog: Rushes' },
        { title: 'has the same already', site: { title: 'Bog', text: '<p>Rushes</p>' }, sent: 'Bog: Rushes' },
        { title: 'has deleted it', site: undefined, sent: 'Bog: Rushes' },
        { title: 'has another title now', site: { title: 'Moor', text: 'Reeds' }, sent: 'Moor: Rushes' },
    ])('asks nothing if the site $title', async ({ site, sent }) => {
        decide(() => false);
        onSite = site;

        const { title, text } = await merge({ text: 'Rushes' });
        expect(`${title}: ${text}`).toBe(sent);
        expect(shown).toEqual([]);
    });

    it('replaces only what the user has seen', async () => {
        onSite = { title: 'Moor', text: 'Herons' };
        decide(() => {
            const isFirst = onSite?.text === 'Herons';
            onSite = { title: 'Moor', text: 'Herons and cranes' };

            return isFirst;
        });

        await expect(merge({ text: 'Rushes' })).rejects.toBeInstanceOf(CoreCanceledError);
        expect(shown).toEqual([
            ['MoorHerons', 'MoorRushes'],
            ['MoorHerons and cranes', 'MoorRushes'],
        ]);
    });
});

/*
 * Checks `mergeForm` with a table of cases that share one starting version. A field counts as
 * changed by the user if `own` differs from `began`, and by others if `site` does.
 */
import { useApp } from '../../../testing/unit/app';
import { mergeForm } from './form-changes';

useApp();

type Fields = Record<string, string | number>;

describe('What a form sends', () => {
    const began: Fields = { grade: 11, state: 'inreview' };

    // `seen` is the `began` expected in the result. In the first case `state` moves on to the
    // site's 'released', but `grade` stays at 11, because the user has changed it to 14.
    it.each<{ title: string; own: Fields; site: Fields; merged: Fields; seen?: Fields; conflicts?: string[] }>([
        {
            title: 'is what the site has in the fields that its user has not changed',
            own: { grade: 14, state: 'inreview' },
            site: { grade: 11, state: 'released' },
            merged: { grade: 14, state: 'released' },
            seen: { grade: 11, state: 'released' },
        },
        {
            title: 'is the user’s own version of a field that others have changed as well',
            own: { grade: 14, state: 'inreview' },
            site: { grade: 18, state: 'inreview' },
            merged: { grade: 14, state: 'inreview' },
            // Whoever compares again still finds the conflict.
            seen: began,
            conflicts: ['grade'],
        },
        {
            title: 'is no conflict if others have chosen the same',
            own: { grade: 14, state: 'inreview' },
            site: { grade: 14, state: 'inreview' },
            merged: { grade: 14, state: 'inreview' },
            seen: began,
        },
        {
            title: 'is the form’s version where the site tells nothing',
            own: { grade: 14, state: 'readyforreview' },
            site: {},
            merged: { grade: 14, state: 'readyforreview' },
            seen: began,
        },
    ])('$title', ({ own, site, merged, seen, conflicts = [] }) => {
        // A case without `conflicts` gets an empty list, and so asserts that none is reported.
        expect(mergeForm<Fields>({ began, own, onSite: site })).toEqual({ merged, began: seen, conflicts });
    });
});

/*
 * Checks which parts of a package are open to somebody, first through prerequisites alone and then
 * through whole tables of contents. The second group builds flat lists of parts, linked by
 * `parent`, and adds what the user has done; `createToc` puts them in order, works out the status
 * of headings from the parts below, and evaluates the prerequisites with it. The lists are only
 * read, so cases can share them.
 */
import { useApp } from '../../../../../testing/unit/app';
import type { ScormAttemptUserData, ScormSco } from '../types';
import { evalPrerequisites } from './prerequisites';
import { createToc, getFirstSco, getNeighbour } from './toc';

// Both passed and completed count as done, so `2*{A, B, C}` is met by A and C, while three would
// need B. `GONE` has no status and counts as met, so that a missing part can't block others.
// Quotes around a status make no difference.
test.each([
    ['', true],
    ['A', true],
    ['B', false],
    ['A & B', false],
    ['A | B', true],
    ['A & ~B', true],
    ['~(A | B)', false],
    ['B = "incomplete"', true],
    ['B <> incomplete', false],
    ['2*{A, B, C}', true],
    ['3*{A, B, C}', false],
    ['GONE', true],
])('with A and C done, "%s" is %s', (prerequisites, isMet) => {
    const statuses: Record<string, string> = { A: 'passed', B: 'incomplete', C: 'completed' };

    expect(evalPrerequisites(prerequisites, identifier => statuses[identifier])).toBe(isMet);
});

describe('The parts of a package', () => {
    useApp();

    // An empty `launch` makes a heading, which can't be opened. The root gets no organization, so
    // it isn't listed itself and its children start at level 0.
    const create = (id: number, identifier: string, parent: string, launch = `${id}.html`): ScormSco => ({
        id,
        identifier,
        parent,
        launch,
        organization: parent === '/' ? '' : 'ORG',
        scormtype: launch ? 'sco' : '',
        title: identifier,
        sortorder: id,
    });
    const scos = [
        create(1, 'ORG', '/', ''),
        create(2, 'CHAPTER', 'ORG', ''),
        create(3, 'READ', 'CHAPTER'),
        create(4, 'TEST', 'CHAPTER'),
        create(5, 'HIDDEN', 'ORG'),
    ];
    // The status goes to READ alone. TEST has none and waits for READ, and HIDDEN is kept out of
    // the table.
    const createData = (status: string): ScormAttemptUserData => ({
        3: { scoid: 3, defaultdata: {}, userdata: { status, 'cmi.core.exit': 'suspend' } },
        4: { scoid: 4, defaultdata: {}, userdata: { prerequisites: 'READ' } },
        5: { scoid: 5, defaultdata: {}, userdata: { isvisible: 'false' } },
    });

    test('open one after the other', () => {
        const before = createToc(scos, createData('incomplete'), 'ORG');
        expect(before.map(({ identifier, level, isOpen }) => [identifier, level, isOpen])).toEqual([
            ['CHAPTER', 0, false],
            ['READ', 1, true],
            ['TEST', 1, false],
        ]);
        expect(before[1].icon).toEqual({ icon: 'fas-circle-pause', description: 'Begun - you can go on there' });
        // TEST is the only entry after READ and still closed, so there is nowhere to go.
        expect(getNeighbour(before, 3, 1)).toBeUndefined();

        const after = createToc(scos, createData('completed'), 'ORG');
        // Another part is still to be done.
        expect(after[1].icon).toEqual({ icon: 'fas-circle-pause', description: 'Done - you can go on there' });
        expect(getNeighbour(after, 3, 1)?.id).toBe(4);
        expect(getNeighbour(after, 4, -1)?.id).toBe(3);
        // Having looked through READ opens TEST only in a preview, where browsed is taken for
        // completed.
        expect(createToc(scos, createData('browsed'), 'ORG')[2].isOpen).toBe(false);
        expect(createToc(scos, createData('browsed'), 'ORG', true)[2].isOpen).toBe(true);
        // Looking for something to do skips the completed READ and finds TEST; otherwise the first
        // open part is taken, which is READ, as headings are never open.
        expect([getFirstSco(after, true)?.id, getFirstSco(after, false)?.id]).toEqual([4, 3]);
    });

    // Equal statuses pass to the heading as they are, so two passed parts make it passed. Mixed
    // ones make it incomplete if one isn't finished, else failed if one has failed, else
    // completed. EMPTY has no parts and thus no status, which counts as met.
    test.each([
        ['CHAPTER', 'completed', 'passed', true],
        ['CHAPTER', 'completed', '', false],
        ['CHAPTER', 'completed', 'failed', false],
        ['CHAPTER = "passed"', 'passed', 'passed', true],
        ['CHAPTER = "incomplete"', 'completed', '', true],
        ['EMPTY', '', '', true],
    ])('with the prerequisite %s, whose parts are "%s" and "%s", are open: %s', (prerequisites, read, test, isOpen) => {
        // TEST lies two levels below CHAPTER, so the search has to go through SECTION. HIDDEN has
        // no status; if it counted, CHAPTER would be incomplete and the first case would fail.
        const nested = [
            ...scos.slice(0, 3),
            create(4, 'SECTION', 'CHAPTER', ''),
            create(5, 'TEST', 'SECTION'),
            create(6, 'HIDDEN', 'CHAPTER'),
            create(7, 'EMPTY', 'ORG', ''),
            create(8, 'LAST', 'ORG'),
        ];
        const userData = {
            3: { scoid: 3, defaultdata: {}, userdata: { status: read } },
            5: { scoid: 5, defaultdata: {}, userdata: { status: test } },
            6: { scoid: 6, defaultdata: {}, userdata: { isvisible: 'false' } },
            8: { scoid: 8, defaultdata: {}, userdata: { prerequisites } },
        };

        // Entries keep the order of the list, so the last one is LAST, the part that carries the
        // prerequisite.
        expect(createToc(nested, userData, 'ORG').at(-1)?.isOpen).toBe(isOpen);
    });
});

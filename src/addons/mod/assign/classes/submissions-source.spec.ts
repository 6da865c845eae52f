/*
 * Checks how `showGrade` updates the listed submissions when a grade is given, without reading
 * anything from the site. It changes the items in place, so the test reads the result from its own
 * array.
 */
import type { AssignGivenGrade } from '../services/types';
import { AddonModAssignSubmissionsSource, type AssignListedSubmission } from './submissions-source';

describe('AddonModAssignSubmissionsSource', () => {
    // Each triple has the grading status, whether grading is needed, and whether a grade waits on
    // the device.
    const GRADED = ['graded', false, false];
    const WAITING = ['notgraded', true, true];
    const UNTOUCHED = ['notgraded', true, false];

    test.each([
        ['a grade', { grade: 7 }, [GRADED, UNTOUCHED, UNTOUCHED]],
        ['a grade for the team', { grade: 7, applytoall: 1 }, [GRADED, GRADED, UNTOUCHED]],
        ['a grade that waits', { grade: 7, isOnSite: false }, [WAITING, UNTOUCHED, UNTOUCHED]],
        ['only a comment', { grade: -1 }, [UNTOUCHED, UNTOUCHED, UNTOUCHED]],
        ['a step', { grade: 7, workflowstate: 'inreview' }, [['inreview', true, false], UNTOUCHED, UNTOUCHED]],
    ])('tells at once of %s', (_, given, expected) => {
        const source = new AddonModAssignSubmissionsSource(7, 90);
        // The first two share group 5, so a team grade for user 1 reaches both and leaves the
        // third, in group 6, alone.
        const items = [5, 5, 6].map((groupid, index) => ({
            submitid: index + 1,
            groupid,
            status: 'submitted',
            gradingstatus: 'notgraded',
            needsGrading: true,
            hasOfflineGrade: false,
        }));
        source.setItems(items as AssignListedSubmission[]);

        source.showGrade({ userid: 1, applytoall: 0, workflowstate: '', isOnSite: true, ...given } as AssignGivenGrade);
        expect(items.map(item => [item.gradingstatus, item.needsGrading, item.hasOfflineGrade])).toEqual(expected);
    });
});

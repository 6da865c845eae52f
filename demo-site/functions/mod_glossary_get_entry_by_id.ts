/*
 * Describes one glossary entry for the caller, with its ratings and what the caller may do to it.
 * getEntryFor finds the entry together with its glossary, and both then feed the permission check,
 * the description and the ratings.
 */
import { defineFunction } from '../kit/function';
import {
    canChangeEntry,
    describeEntry,
    getEntryFor,
    getGlossaryContext,
    GLOSSARY_RATINGS,
    glossaryEntry,
} from '../kit/glossary';
import { describeRatings, ratingInfo } from '../kit/ratings';
import { bool, int, record, warnings } from '../kit/types';

export default defineFunction({
    parameters: { id: int() },
    answer: {
        entry: record(glossaryEntry),
        ratinginfo: ratingInfo,
        permissions: record({ candelete: bool(), canupdate: bool() }).optional(),
        warnings: warnings(),
    },
    run({ id }, call) {
        const { entry, glossary } = getEntryFor(call, id);
        const canChange = canChangeEntry(call, glossary, entry);

        // Only a rated glossary gets ratings. describeRatings takes a list of ids, hence the list
        // of one.
        return {
            entry: describeEntry(call, glossary, entry),
            ratinginfo: glossary.rated
                ? describeRatings(call, GLOSSARY_RATINGS, [id], getGlossaryContext(glossary))
                : undefined,
            permissions: { candelete: canChange, canupdate: canChange },
            warnings: [],
        };
    },
});

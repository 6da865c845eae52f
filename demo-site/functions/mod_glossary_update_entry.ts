/*
 * Changes an existing glossary entry. The call looks the entry up, reads the options, checks the
 * right and the concept, and only then writes the fields and the files.
 */
import { now } from '../kit/clock';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { canChangeEntry, getEntryFor, readEntryOptions, requireNewConcept, saveEntryFiles } from '../kit/glossary';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        entryid: int(),
        concept: text(),
        definition: text(),
        definitionformat: int(),
        options: list({ name: text(), value: text() }).default([]),
    },
    answer: { result: bool(), warnings: warnings() },
    run({ entryid, concept, definition, options }, call) {
        const { entry, glossary } = getEntryFor(call, entryid);
        const { attachmentsid, changes } = readEntryOptions(options);

        if (!canChangeEntry(call, glossary, entry)) {
            throw noPermission('Edit entries');
        }
        // This has to precede the assignment, so that a concept it refuses leaves the entry as it
        // was.
        requireNewConcept(call, glossary, concept, entryid);
        // The option changes come last and win over a field of the same name.
        Object.assign(entry, { concept, definition, modified: now(), ...changes });
        saveEntryFiles(call, glossary, entryid, attachmentsid);

        return { result: true, warnings: [] };
    },
});

/*
 * Adds an entry to a glossary for the calling user. Blank texts and concepts that are not new are
 * turned down before anything is stored; the files follow last, as they need the id of the new
 * entry.
 */
import { glossaryEntries } from '../content/activities/glossary';
import { isTeacher } from '../kit/access';
import { now } from '../kit/clock';
import { invalidParameter } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { getGlossaryFor, readEntryOptions, requireNewConcept, saveEntryFiles } from '../kit/glossary';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        glossaryid: int(),
        concept: text(),
        definition: text(),
        definitionformat: int(),
        options: list({ name: text(), value: text() }).default([]),
    },
    answer: { entryid: int(), warnings: warnings() },
    run({ glossaryid, concept, definition, options }, call) {
        const { site, user } = call;
        const glossary = getGlossaryFor(call, glossaryid);
        const { attachmentsid, changes } = readEntryOptions(options);

        // Trimming is only for this check: text made of spaces is refused, but accepted text is
        // stored with its spaces.
        if (!concept.trim() || !definition.trim()) {
            throw invalidParameter('An entry needs a concept and a definition.');
        }
        requireNewConcept(call, glossary, concept);

        // The order of the fields matters: changes from the options can replace those before them,
        // but not the times or the approval. An entry waits for approval only if the glossary asks
        // for it and the author is not a teacher.
        const { id } = site.rows(glossaryEntries).add({
            glossary: glossaryid,
            user: user.id,
            ...{ concept, definition, ...changes },
            created: now(),
            modified: now(),
            approved: !glossary.needsApproval || isTeacher(site, user, glossary.course),
        });
        saveEntryFiles(call, glossary, id, attachmentsid);

        return { entryid: id, warnings: [] };
    },
});

/*
 * Decides who may read or change glossary entries, turns stored entries into the records that
 * web-service functions answer with, and hooks the entries up to comments, ratings and tags.
 * Reading one entry follows a fixed chain: the entry is fetched, its glossary is checked for the
 * caller, and then its approval is judged; ratings and tags go through that chain too. Lists built
 * with defineEntriesFunction are filtered first, ordered second and cut to a page last. The define
 * calls at the end run on import, so importing this module has side effects.
 */
import { RATING_AGGREGATES } from '../../src/core/site-protocol/rating';
import { glossaries, type Glossary, glossaryEntries, type GlossaryEntry } from '../content/activities/glossary';
import { fullName } from '../content/people';
import { getModuleFor, isTeacher } from './access';
import { getModuleId } from './activities';
import { describeFile } from './assign';
import type { Call } from './call';
import { defineCommentArea } from './comments';
import { contextId } from './contexts';
import { saveDraftFiles } from './drafts';
import { refusal } from './errors';
import { readOptions } from './forum';
import { defineFunction, type SiteFunction } from './function';
import { getPictureUrl } from './people';
import { defineRatingArea } from './ratings';
import { defineTagArea, describeTags, tagRecord } from './tags';
import { bool, type Fields, file, int, list, text, type Value, warnings } from './types';

export const GLOSSARY_RATINGS = 'mod_glossary/entry';

/**
 * Files of an entry are stored and looked up under this context, so describeEntry and
 * saveEntryFiles both have to take it from here.
 */
export const getGlossaryContext = ({ id }: Pick<Glossary, 'id'>): number =>
    contextId('module', getModuleId('glossary', id));

/** A glossary that the caller may open. */
export function getGlossaryFor({ site, user }: Call, id: number): Glossary {
    // Called for its check alone. The result is dropped, so a caller who may not open the module
    // has to be stopped by a throw before the row is returned.
    getModuleFor(site, user, getModuleId('glossary', id));

    return site.rows(glossaries).get(id);
}

export function canSeeEntry({ site, user }: Call, glossary: Glossary, entry: GlossaryEntry): boolean {
    // Only an explicit false means "waiting for approval"; an entry without the field counts as
    // approved. A waiting entry is visible to its author and to teachers of the course.
    return entry.approved !== false || entry.user === user.id || isTeacher(site, user, glossary.course);
}

/** An entry that the caller may read, with its glossary. */
export function getEntryFor(call: Call, id: number): { entry: GlossaryEntry; glossary: Glossary } {
    const entry = call.site.rows(glossaryEntries).get(id);
    // The glossary comes from the entry, not from the caller, so an entry id alone is enough to
    // have access to its module checked.
    const glossary = getGlossaryFor(call, entry.glossary);

    if (!canSeeEntry(call, glossary, entry)) {
        throw refusal('invalidentry', 'This entry has not been approved yet.');
    }

    return { entry, glossary };
}

/**
 * Approval plays no part here, and neither does access to the glossary, which getEntryFor checks.
 */
export const canChangeEntry = ({ site, user }: Call, glossary: Glossary, entry: GlossaryEntry): boolean =>
    entry.user === user.id || isTeacher(site, user, glossary.course);

/**
 * The shape of what describeEntry returns. It doesn't fill categoryid and categoryname itself;
 * defineEntriesFunction adds them for entries listed under a category, which is why they are
 * optional.
 */
export const glossaryEntry = {
    id: int(),
    glossaryid: int(),
    userid: int(),
    userfullname: text(),
    userpictureurl: text(),
    concept: text(),
    definition: text(),
    definitionformat: int(),
    definitiontrust: bool(),
    definitioninlinefiles: list(file).optional(),
    attachment: bool(),
    attachments: list(file).optional(),
    timecreated: int(),
    timemodified: int(),
    teacherentry: bool(),
    sourceglossaryid: int(),
    usedynalink: bool(),
    casesensitive: bool(),
    fullmatch: bool(),
    approved: bool(),
    tags: list(tagRecord).optional(),
    categoryid: int().optional(),
    categoryname: text().optional(),
};

/**
 * Does no access check of its own, so pass only entries that canSeeEntry or getEntryFor has let
 * through.
 */
export function describeEntry(call: Call, glossary: Glossary, entry: GlossaryEntry) {
    const { site } = call;
    const author = site.users.get(entry.user);
    const context = getGlossaryContext(glossary);
    // Both file areas use the module's context and the entry's id as keys: "attachment" holds the
    // attached files, "entry" those shown within the definition.
    const getFiles = (filearea: string) =>
        site.files
            .where({ contextid: context, component: 'mod_glossary', filearea, itemid: entry.id })
            .map(stored => describeFile(call, stored));
    const attachments = getFiles('attachment');

    // Link settings that a stored entry lacks come out as false, while a lacking approved comes
    // out as true. The field teacherentry is about the author, not about the caller.
    return {
        id: entry.id,
        glossaryid: glossary.id,
        userid: author.id,
        userfullname: fullName(author),
        userpictureurl: getPictureUrl(site, author),
        concept: call.name(entry.concept),
        definition: call.html(entry.definition, `${context}/mod_glossary/entry/${entry.id}`),
        definitionformat: 1,
        definitiontrust: false,
        definitioninlinefiles: getFiles('entry'),
        attachment: attachments.length > 0,
        attachments,
        timecreated: entry.created,
        timemodified: entry.modified,
        teacherentry: isTeacher(site, author, glossary.course),
        sourceglossaryid: 0,
        usedynalink: !!entry.usedynalink,
        casesensitive: !!entry.casesensitive,
        fullmatch: !!entry.fullmatch,
        approved: entry.approved !== false,
        tags: describeTags(site, entry.tags ?? [], entry.id, context),
    };
}

/** An entry of a list, and the category under which it stands there. */
type Listed = GlossaryEntry & { category?: number };

/** Declares one of the functions that list a glossary's entries in some order. */
export function defineEntriesFunction<F extends Fields>(
    parameters: F,
    order: (entries: GlossaryEntry[], values: Value<F>, call: Call) => Listed[],
): SiteFunction {
    // The given parameters are spread last, so one named id, from or limit would replace the
    // common one.
    return defineFunction({
        parameters: { id: int(), from: int().default(0), limit: int().default(20), ...parameters },
        answer: { count: int(), entries: list(glossaryEntry), warnings: warnings() },
        run(values, call) {
            // With F still open, the compiler can't see the three common parameters in values,
            // hence this cast and the one in the call of order.
            const { id, from, limit } = values as { id: number; from: number; limit: number };
            const glossary = getGlossaryFor(call, id);
            // Entries that the caller may not see drop out before ordering and counting, so
            // neither the count nor the page boundaries give them away.
            const seen = call.site
                .rows(glossaryEntries)
                .where({ glossary: id })
                .filter(entry => canSeeEntry(call, glossary, entry));
            // The callback may leave entries out or return one several times, for instance once
            // under each of its categories. The count and the page are taken from its result.
            const ordered = order(seen, values as never, call);

            // The count covers the whole ordered list, not the page: of 45 entries, from 20 with
            // limit 20 answers those at index 20 to 39 and a count of 45. Category numbers start
            // at 1, so category 2 takes its name from categories[1]; a number without a name gets
            // an empty one.
            return {
                count: ordered.length,
                entries: ordered.slice(from, from + limit).map(entry => ({
                    ...describeEntry(call, glossary, entry),
                    ...(entry.category && {
                        categoryid: entry.category,
                        categoryname: glossary.categories?.[entry.category - 1] ?? '',
                    }),
                })),
                warnings: [],
            };
        },
    });
}

/**
 * Compares concepts without their markup, so that "<b>Alder</b>" sorts under A and not under "<".
 */
export const byConcept = (first: GlossaryEntry, second: GlossaryEntry): number =>
    getWord(first).localeCompare(getWord(second));

/** What is left of a word without its tags. */
const getWord = ({ concept }: GlossaryEntry): string => concept.replace(/<[^>]*>/g, '');

/**
 * The capturing group makes split keep the separators: "A <b>fen</b>" becomes "A ", "<b>", "fen",
 * "</b>" and "". The link alternative has to stand first, so that a whole link with its text is
 * one separator and nothing inside it is linked again. The s flag lets links run over line breaks.
 */
const TAG_OR_LINK = /(<a\b.*?<\/a>|<[^>]+>)/s;

/** A text of a course in which the words of its glossaries lead to their entries, each once. */
export function linkEntries({ site }: Call, course: number, html: string): string {
    // Linking has to be switched on twice, for the glossary and for the entry, and entries waiting
    // for approval are left out.
    const words = site
        .rows(glossaries)
        .where({ course })
        .filter(({ usedynalink }) => usedynalink)
        .flatMap(({ id }) => site.rows(glossaryEntries).where({ glossary: id }))
        .filter(({ usedynalink, approved }) => usedynalink && approved !== false);

    // Each word works on the text that the previous one left, split afresh, so links just inserted
    // are protected too. The order of the rows therefore matters: once "fen" is linked in "fen
    // meadow", the longer concept is no longer found there.
    return words.reduce((text, { id, concept }) => {
        const parts = text.split(TAG_OR_LINK);
        // Tags and links stand at the odd places.
        const place = parts.findIndex((part, index) => index % 2 === 0 && part.includes(concept));

        if (place >= 0) {
            const url = `${site.url}/mod/glossary/showentry.php?eid=${id}&amp;displayformat=popup`;
            // With a string as its pattern, replace changes the first occurrence only, and only
            // one part is touched; together this keeps it to one link per entry.
            parts[place] = parts[place].replace(concept, `<a class="glossary autolink" href="${url}">${concept}</a>`);
        }

        return parts.join('');
    }, html);
}

/** Reads what an app sends of a new or changed entry. */
export function readEntryOptions(options: { name: string; value: string }[]) {
    const values = readOptions(options, [
        ...['inlineattachmentsid', 'attachmentsid', 'categories', 'aliases'],
        ...['usedynalink', 'casesensitive', 'fullmatch'],
    ]);

    // A field that wasn't sent is missing from changes rather than undefined, so spreading changes
    // over a stored entry keeps its old value. The three link settings go together: casesensitive
    // and fullmatch are read only if usedynalink was sent, and then count as false unless they are
    // "1". Empty pieces of a list are dropped, so "2,5," gives 2 and 5.
    return {
        attachmentsid: values.attachmentsid,
        changes: {
            ...(values.categories !== undefined && {
                categories: values.categories.split(',').filter(Boolean).map(Number),
            }),
            ...(values.aliases !== undefined && { aliases: values.aliases.split(',').filter(Boolean) }),
            ...(values.usedynalink !== undefined && {
                usedynalink: values.usedynalink === '1',
                casesensitive: values.casesensitive === '1',
                fullmatch: values.fullmatch === '1',
            }),
        },
    };
}

/**
 * Without a draft id nothing is saved and the stored attachments stay as they are. The entry needs
 * its id beforehand, because the files are filed under it.
 */
export function saveEntryFiles({ site, user }: Call, glossary: Glossary, id: number, draftId?: string): void {
    if (draftId) {
        saveDraftFiles(site, user, Number(draftId), {
            contextid: getGlossaryContext(glossary),
            component: 'mod_glossary',
            filearea: 'attachment',
            itemid: id,
        });
    }
}

/**
 * Meant to run before an entry is stored. For a changed entry pass ownId, or it would collide with
 * itself; for a new one leave it out, and any entry of the glossary with this concept counts.
 */
export function requireNewConcept({ site }: Call, glossary: Glossary, concept: string, ownId?: number): void {
    const same = site.rows(glossaryEntries).where({ glossary: glossary.id, concept });

    if (!glossary.allowduplicates && same.some(({ id }) => id !== ownId)) {
        throw refusal(
            'errconceptalreadyexists',
            'This concept already exists. No duplicates allowed in this glossary.',
        );
    }
}

defineCommentArea('mod_glossary/glossary_entry', {
    getCourse: ({ itemid }, site, user) => {
        const { glossary } = site.rows(glossaryEntries).get(itemid);
        const { course } = site.rows(glossaries).get(glossary);
        // Has to come before the return: this throws for users who may not open the glossary.
        getModuleFor(site, user, getModuleId('glossary', glossary));

        return course;
    },
});

// The item of a rating is the entry's id. Looking it up through getEntryFor means that whoever
// can't read an entry gets a refusal instead of its rating data. A glossary without a rated
// setting gets scale 0.
defineRatingArea(GLOSSARY_RATINGS, {
    getThing(item, call) {
        const { entry, glossary } = getEntryFor(call, item);

        return {
            author: entry.user,
            module: getModuleId('glossary', glossary.id),
            scale: glossary.rated ?? 0,
            method: RATING_AGGREGATES.AVERAGE,
        };
    },
    canRate: ({ author }, { user }) => author !== user.id,
    canSeeRaters: () => true,
});

defineTagArea('mod_glossary/glossary_entries', call =>
    call.site
        .rows(glossaryEntries)
        .all.filter(({ tags }) => tags?.length)
        .flatMap(entry => {
            // getEntryFor throws for entries that the caller may not read. Caught one by one, such
            // an entry just drops out instead of failing the whole list.
            try {
                const { glossary } = getEntryFor(call, entry.id);

                return [
                    {
                        tags: entry.tags ?? [],
                        name: call.html(entry.concept),
                        url: `${call.site.url}/mod/glossary/showentry.php?eid=${entry.id}`,
                        details: call.html(glossary.name),
                    },
                ];
            } catch {
                // The glossary isn't for everybody.
                return [];
            }
        }),
);

/*
 * Describes, for a set of things people do in the app, how to do each one through the page and how
 * to see it afterwards in the site's own data. A deed's `prepare` or `revise` drives the page
 * through `Hands` up to the last press and hands back that button, unpressed, with the result to
 * expect. After the press, `find` reads the site's tables, and its strings are in the same form as
 * that result, so the two can be compared. Where a deed has `allow`, it has to run before
 * `prepare`, because it enrols the person or shapes the activity the page will show. Nearly all of
 * the page work goes through `fillIn`, `choose` and `remove` at the end, which the table `ALL`
 * feeds with labels.
 */
import type { Locator, Page } from '@playwright/test';
import { assignGrades, submissions } from '../../demo-site/content/activities/assign';
import { choiceAnswers } from '../../demo-site/content/activities/choice';
import { databaseEntries } from '../../demo-site/content/activities/data';
import { feedbackResponses, feedbacks } from '../../demo-site/content/activities/feedback';
import { posts } from '../../demo-site/content/activities/forum';
import { glossaryEntries } from '../../demo-site/content/activities/glossary';
import { lessonAttempts, lessons } from '../../demo-site/content/activities/lesson';
import { surveyAnswers, surveys } from '../../demo-site/content/activities/survey';
import { wikiPages } from '../../demo-site/content/activities/wiki';
import { workshopAssessments, workshopSubmissions } from '../../demo-site/content/activities/workshop';
import { calendarEvents } from '../../demo-site/content/calendar';
import { CONVERSATIONS, messages } from '../../demo-site/content/conversations';
import { COURSES, enrolments } from '../../demo-site/content/courses';
import { groups } from '../../demo-site/content/groups';
import { notes } from '../../demo-site/content/notes';
import { AUDIENCE_IDS } from '../../demo-site/content/people';
import { getModule, getModuleId } from '../../demo-site/kit/activities';
import { now } from '../../demo-site/kit/clock';
import { comments } from '../../demo-site/kit/comments';
import { getCompletionState } from '../../demo-site/kit/completion';
import { attempts } from '../../demo-site/kit/quizzes/attempts';
import type { RunningSite } from '../../demo-site/server';

/** Something that people do in the app, and that the site has to get. */
export interface Deed {
    /** The functions by which the site gets it. */
    calls: string[];
    path: string | ((user: number) => string);

    /** Does all but the last press. Resolves with nothing when it can't be done any more, or not yet. */
    prepare(hands: Hands): Promise<Preparation | undefined>;

    /** What the site has of it, by that person or by all. */
    find(site: RunningSite, user: number): string[];

    /** Whether it came with its file. */
    isWhole?(site: RunningSite, text: string): boolean;

    /** Makes it possible for somebody. */
    allow?(site: RunningSite, user: number): void;

    /** Whoever does it again replaces the last one. Without it, all of them count. */
    isState?: true;

    /** The same on another device. Possible once the site has something. */
    replace?(site: RunningSite, user: number, text: string): void;

    /**
     * Changes what they have just written to their new text, or deletes it: all but the last press. Resolves with nothing when
     * it isn't there, or can't be changed.
     */
    revise?(hands: Hands, old: string): Promise<Preparation | undefined>;

    /** What is refused at once is back in its field, where the next one is written over it. */
    hasDraft?: true;
}

/**
 * What is left to do once the page is ready: one press, and what the site should have after it.
 */
export interface Preparation {
    /** Nothing when they delete it. */
    result: string;
    /**
     * A Playwright locator, looked up again when it is used, so it finds the button as the page
     * stands at the press and not as it was during the preparation.
     */
    button: Locator;
}

/** Whoever does it. */
export interface Hands {
    /**
     * Open to the deeds directly, since they build their own locators from it.
     */
    readonly page: Page;
    /** What they write this time, as nobody has before. */
    readonly text: string;
    /**
     * Presses on the way to the last button go through here. The last one is handed back in a
     * `Preparation` instead.
     */
    tap(target: Locator): Promise<void>;
    /** Waits until one of them is there. Resolves with whether it is the first. */
    find(target: Locator, other?: Locator): Promise<boolean>;
    /**
     * Has to leave exactly `text` in the field: `fillIn` reports `text` as the result without
     * reading the field back.
     */
    write(field: Locator): Promise<void>;
    /**
     * The choice serves both as the label to tap and as the expected result, so it has to be a
     * member of the list, unchanged.
     */
    pick<T>(list: readonly T[]): T;
}

/**
 * What `fillIn` needs to know of a form. The optional steps are taken in the order `written`,
 * `opener`, `fields`, file, and those left out are skipped.
 */
interface Form {
    /** What they have written before, which leads to it. */
    written?: Locator;
    /** The button that opens it. */
    opener?: RegExp;
    /**
     * Accessible names of the text boxes, filled in this order and all with the same text. A
     * string has to match the whole name, a regular expression may match a part.
     */
    fields: (string | RegExp)[];
    /**
     * The last press, which `fillIn` looks up but leaves alone.
     */
    button: string | RegExp;
    /** Whether they add a file. */
    addsFile?: true;
    /** What stands there when there is nothing to write now. */
    end?: RegExp;
}

/**
 * Listed among the calls of the deeds that add a file, since the file travels by a call of its
 * own.
 */
const UPLOAD = 'webservice/upload.php';

/**
 * The order counts: `find` of the choice turns the last two digits of an option's number into a
 * place in this list.
 */
const DAYS = ['Friday', 'Saturday', 'Sunday, by boat'];
/**
 * The quiz stores an answer as a place in this list, counted from 0. `choose` looks for a label
 * without `exact`, so no label may be contained in another one of its list.
 */
const SKY = ['Nothing', 'Less than half', 'More than half', 'All of it'];

/**
 * Serves both as the end of the review's path and as the `submission` in the rows of assessments,
 * so the page and the check speak of the same work.
 */
const MUD = 6;
const SIGHTING = 3;
const HERONS = 1;

const { german, lectures, sailing, weather, wetlands } = COURSES;
/**
 * Already a module id, unlike the numbers below it, because the tick is looked up by module.
 */
const READING = getModuleId('page', 2);
/**
 * This and the numbers down to `SENTENCE` are ids within their kind of activity. Paths need them
 * turned into module ids by `getModuleId`, while the site's rows, where they are looked up by
 * them, hold them as they are.
 */
const POSTCARD = 21;
const THOUGHT = 41;
const WALK = 15;
const FIELD_BOOK = 2;
const POEMS = 6;
const OPINION = 2;
const TALK = 1;
const SENTENCE = 1;
/**
 * The person whose notes the page shows, given in the path. The one who writes the note is
 * somebody else, the user passed to `allow`.
 */
const COLLEAGUE = 4;

const ALL = {
    choice: {
        calls: ['mod_choice_submit_choice_response'],
        path: `/main/home/mod_choice/${wetlands}/${getModuleId('choice', 1)}`,
        isState: true,
        // The result is the label of the day, so `find` has to come back to a label too.
        prepare: hands => choose(hands, DAYS, 'Save my choice'),
        // An option whose number ends in 02 gives 2 - 1 = 1, which is 'Saturday'. Without an
        // answer there is no row and the list is empty.
        find: (site, user) =>
            site
                .rows(choiceAnswers)
                .where({ user })
                .map(({ option }) => DAYS[(option % 100) - 1]),
    },
    tick: {
        calls: ['core_completion_update_activity_completion_status_manually'],
        path: `/main/home/course/${wetlands}/contents?sectionNumber=1`,
        isState: true,
        // A tick has no text of its own, so the result is the opposite of what the button says
        // now: when `aria-pressed` is 'false', 'true' is expected after the press.
        async prepare(hands) {
            const { page } = hands;
            const button = page.getByRole('button', { name: /Three tests.* done/ });

            // What the device has stands there first, and then what the site says.
            await hands.find(button);
            // Reading the state before the site has answered could take the device's older state
            // for the current one, and the expected result would then be the wrong way round.
            await page.waitForLoadState('networkidle');
            const pressed = (await button.getAttribute('aria-pressed')) === 'true';

            // The locator also demands the state just read. If the button changes before the
            // press, it no longer matches, and the press can't undo a tick by mistake.
            return {
                result: String(!pressed),
                button: page.getByRole('button', { name: /Three tests.* done/, pressed }),
            };
        },
        // Gives one string for everybody, 'false' included, where the deeds that read rows give an
        // empty list as long as there is nothing.
        find: (site, user) => [String(!!getCompletionState(site, site.users.get(user), getModule(site, READING)))],
    },
    quiz: {
        calls: ['mod_quiz_process_attempt'],
        path: `/main/home/mod_quiz/${weather}/${getModuleId('quiz', WALK)}`,
        isState: true,
        // The opener has one name for a first attempt and another for one under way, so the same
        // deed can be done again. Leaving the question with 'Back' is the last press.
        async prepare(hands) {
            await hands.tap(hands.page.getByRole('button', { name: /^(Start the quiz|Continue your attempt)$/ }));

            return choose(hands, SKY, 'Back');
        },
        // Takes the last step of slot 1, as later steps stand after earlier ones. An answer of '2'
        // gives 'More than half'. Without an answer the index is -1, which finds no label and
        // becomes an empty string.
        find: (site, user) =>
            site
                .rows(attempts)
                .where({ quiz: WALK, user })
                .map(({ slots }) => SKY[Number(slots[1].steps.at(-1)?.response['answer'] ?? -1)] ?? ''),
    },
    homework: {
        calls: ['mod_assign_save_submission'],
        path: `/main/home/mod_assign/${german}/${getModuleId('assign', POSTCARD)}`,
        isState: true,
        allow: enrolInGerman,
        // The button is named differently once there is a submission. Accepting both names lets a
        // second text replace the first.
        prepare: hands =>
            fillIn(hands, { opener: /^(Begin|Edit) your submission$/, fields: [/text/i], button: 'Save' }),
        find: (site, user) =>
            site
                .rows(submissions)
                .where({ assignment: POSTCARD, user })
                .map(({ text }) => text),
        // Needs a submission that is there already: `Object.assign` throws when its target is
        // undefined. The new time goes with the text, so that the row tells of a later change.
        replace: (site, user, text) =>
            Object.assign(site.rows(submissions).first({ assignment: POSTCARD, user })!, { text, timemodified: now() }),
    },
    grade: {
        calls: ['mod_assign_submit_grading_form'],
        // A function, because the submission to open depends on who grades. Teachers working side
        // by side thus don't write over each other's grade.
        path: teacher =>
            `/main/home/mod_assign/${lectures}/${getModuleId('assign', THOUGHT)}/submission/${getOwnStudent(teacher)}`,
        isState: true,
        // Grading takes the role of a teacher in the course, not that of a student.
        allow: (site, user) => enrol(site, user, lectures, 'editingteacher'),
        // The comment field belongs to the 'Grade' tab, so that has to be opened before `fillIn`
        // looks for it.
        async prepare(hands) {
            await hands.tap(hands.page.getByRole('tab', { name: 'Grade' }));

            return fillIn(hands, { fields: ['Comments'], button: 'Save' });
        },
        // A grade is filed under the student who gets it, so the teacher's id is translated in the
        // same way as in the path.
        find: (site, teacher) =>
            site
                .rows(assignGrades)
                .where({ assignment: THOUGHT, user: getOwnStudent(teacher) })
                .map(({ comment }) => comment),
        // Works on the row of the teacher's own student, and needs a grade to be there.
        replace: (site, teacher, comment) =>
            Object.assign(site.rows(assignGrades).first({ assignment: THOUGHT, user: getOwnStudent(teacher) })!, {
                comment,
                timemodified: now(),
            }),
    },
    workshop: {
        calls: ['mod_workshop_add_submission', 'mod_workshop_update_submission'],
        path: `/main/home/mod_workshop/${wetlands}/${getModuleId('workshop', FIELD_BOOK)}`,
        isState: true,
        // Title and text receive the same words, and `find` checks the text alone.
        prepare: hands =>
            fillIn(hands, { opener: /^(Hand in|Edit) your work$/, fields: ['Title', 'Your text'], button: 'Save' }),
        find: (site, user) =>
            site
                .rows(workshopSubmissions)
                .where({ workshop: FIELD_BOOK, user })
                .map(({ content }) => content),
        // The time is called `modified` in this table, where submissions and grades of an
        // assignment have `timemodified`.
        replace: (site, user, content) =>
            Object.assign(site.rows(workshopSubmissions).first({ workshop: FIELD_BOOK, user })!, {
                content,
                modified: now(),
            }),
    },
    review: {
        calls: ['mod_workshop_update_assessment'],
        path: `/main/home/mod_workshop/${wetlands}/${getModuleId('workshop', POEMS)}/${MUD}`,
        isState: true,
        // Hands the reviewer an empty assessment, since the page is there to fill in one that has
        // been given out. With no answers in it, `find` gives an empty string until a comment
        // arrives.
        allow: (site, reviewer) => {
            site.rows(workshopAssessments).put(
                { submission: MUD, reviewer },
                { submission: MUD, reviewer, weight: 1, modified: 0, answers: [] },
            );
        },
        prepare: hands => fillIn(hands, { fields: ['Comment'], button: 'Save the assessment' }),
        find: (site, reviewer) =>
            site
                .rows(workshopAssessments)
                .where({ submission: MUD, reviewer })
                .map(({ answers }) => answers[0]?.comment ?? ''),
        // Puts a single answer in place of the whole list, at index 0, where `find` looks for the
        // comment.
        replace: (site, reviewer, comment) =>
            Object.assign(site.rows(workshopAssessments).first({ submission: MUD, reviewer })!, {
                answers: [{ comment }],
                modified: now(),
            }),
    },
    feedback: {
        calls: ['mod_feedback_process_page'],
        path: `/main/home/mod_feedback/${wetlands}/${getModuleId('feedback', OPINION)}/form`,
        isState: true,
        // The switch belongs to the feedback itself and not to a person, so it takes no user and
        // holds for everyone.
        allow: site => {
            site.rows(feedbacks).get(OPINION).multiple = true;
        },
        prepare: hands => fillIn(hands, { fields: [/stop doing/], button: 'Submit your answers' }),
        // Unfinished responses are left out, so a page saved on the way doesn't count as handed
        // in. The first value is taken, whatever its key.
        find: (site, user) =>
            site
                .rows(feedbackResponses)
                .where({ feedback: OPINION, user, isFinished: true })
                .map(({ values }) => Object.values(values)[0]),
    },
    survey: {
        calls: ['mod_survey_submit_answers'],
        path: `/main/home/mod_survey/${german}/${getModuleId('survey', TALK)}`,
        isState: true,
        // Keeps just the last question, so that one field is enough to answer the survey. The
        // survey is shared, yet this can run for several people: cutting a list of one down to its
        // last leaves it as it is.
        allow: (site, user) => {
            const survey = site.rows(surveys).get(TALK);
            survey.questions = survey.questions.slice(-1);
            enrolInGerman(site, user);
        },
        // With `end`, a survey that has been answered, on the site or on this device, gives
        // nothing instead of a wait for a field that won't come.
        prepare: hands =>
            fillIn(hands, {
                fields: [/talk about next/],
                button: 'Send my answers',
                end: /You have answered this survey|Your answers are on this device/,
            }),
        // With one question left by `allow`, the first answer is the only one to look at.
        find: (site, user) =>
            site
                .rows(surveyAnswers)
                .where({ survey: TALK, user })
                .map(({ answers }) => Object.values(answers)[0]),
    },
    reply: {
        calls: ['mod_forum_add_discussion_post', 'mod_forum_update_discussion_post', UPLOAD],
        path: `/main/home/mod_forum/${wetlands}/9002/${SIGHTING}`,
        // Adds the person to the group's own list of members, which is shared by all who are
        // allowed.
        allow: (site, user) => void site.rows(groups).get(HERONS).members.push(user),
        // Several posts can carry a reply button, and `fillIn` takes the last of them on the page.
        prepare: hands =>
            fillIn(hands, { opener: /^Reply: /, fields: ['Write something'], addsFile: true, button: 'Send' }),
        // Finds the post by its old text and opens its menu, which is where 'Edit' appears.
        // `written` therefore is the menu's button and not the text itself.
        revise: (hands, old) =>
            fillIn(hands, {
                written: hands.page
                    .locator('addon-mod-forum-post', { hasText: old })
                    .getByRole('button', { name: /^Display options/ }),
                opener: /^Edit$/,
                fields: ['Write something'],
                addsFile: true,
                button: 'Save',
            }),
        // Looks through all posts, whoever wrote them and wherever they stand. A text is
        // recognised because nobody has written it before.
        find: site => site.rows(posts).all.map(({ message }) => message),
        isWhole: hasFile,
    },
    discussion: {
        calls: ['mod_forum_add_discussion', UPLOAD],
        path: `/main/home/mod_forum/${wetlands}/9002`,
        prepare: hands =>
            fillIn(hands, {
                opener: /^Start a discussion$/,
                fields: ['Subject', 'Write something'],
                addsFile: true,
                button: 'Send',
            }),
        // A discussion begins with a post, so it is looked for in the same table as a reply, by
        // its message and not by its subject.
        find: site => site.rows(posts).all.map(({ message }) => message),
        isWhole: hasFile,
    },
    comment: {
        calls: ['core_comment_add_comments', 'core_comment_delete_comments'],
        path: `/main/home/comments/course/${wetlands}/block_comments/0?area=page_comments&courseId=${wetlands}`,
        hasDraft: true,
        prepare: hands => fillIn(hands, { fields: ['Add a comment'], button: 'Send' }),
        // A comment can't be rewritten here, just deleted, so the new text in `hands` goes unused
        // and the result is empty.
        revise: ({ page }, old) => remove(page, 'Delete comments', page.locator('.core-comments li', { hasText: old })),
        find: site => site.rows(comments).all.map(({ content }) => content),
    },
    entry: {
        calls: ['mod_data_add_entry'],
        path: `/main/home/mod_data/${wetlands}/6001`,
        prepare: hands => fillIn(hands, { opener: /^Add an entry$/, fields: ['Name'], button: 'Save' }),
        // Reads the first value under key 1, or an empty string for an entry that has none.
        find: site => site.rows(databaseEntries).all.map(({ values }) => values[1]?.[0] ?? ''),
    },
    word: {
        calls: ['mod_glossary_add_entry', 'mod_glossary_update_entry', UPLOAD],
        path: `/main/home/mod_glossary/${wetlands}/10001`,
        // The word and its meaning get the same text. That lets `revise` find the entry by the
        // word, while `find` reads the meaning.
        prepare: hands =>
            fillIn(hands, {
                opener: /^Add an entry$/,
                fields: ['Word', 'What it means'],
                addsFile: true,
                button: 'Save',
            }),
        // The old text has to match in full, so an entry that merely contains it isn't opened.
        // Both fields are rewritten, which keeps the word and the meaning alike for the next
        // change.
        revise: (hands, old) =>
            fillIn(hands, {
                written: hands.page.getByText(old, { exact: true }),
                opener: /^Edit the entry$/,
                fields: ['Word', 'What it means'],
                addsFile: true,
                button: 'Save',
            }),
        find: site => site.rows(glossaryEntries).all.map(({ definition }) => definition),
        isWhole: hasFile,
    },
    page: {
        calls: ['mod_wiki_new_page', 'mod_wiki_edit_page'],
        path: `/main/home/mod_wiki/${wetlands}/22001`,
        prepare: hands =>
            fillIn(hands, {
                opener: /^New page$/,
                fields: ['Title of the new page', 'Write the page'],
                button: 'Save',
            }),
        // The title isn't among the fields and stays as it was first written. `find` reads the
        // content, where the new text goes.
        revise: (hands, old) =>
            fillIn(hands, {
                written: hands.page.getByRole('article').getByText(old),
                opener: /^Edit the page$/,
                fields: ['Write the page'],
                button: 'Save',
            }),
        find: site => site.rows(wikiPages).all.map(({ content }) => content),
    },
    essay: {
        calls: ['mod_lesson_process_page'],
        path: `/main/home/mod_lesson/${german}/${getModuleId('lesson', SENTENCE)}`,
        hasDraft: true,
        // As with the survey, the last page alone is kept, which makes one answer the whole
        // lesson. Running it again for another person changes nothing more in the lesson.
        allow: (site, user) => {
            const lesson = site.rows(lessons).get(SENTENCE);
            lesson.pages = lesson.pages.slice(-1);
            enrolInGerman(site, user);
        },
        prepare: hands =>
            fillIn(hands, {
                opener: /^(Start|Go on with) the lesson$/,
                fields: ['Your answer'],
                button: 'Submit',
                // It waits for a connection with the last answer, and there is no next one so far.
                end: /Your attempt is on this device|You have reached the end of the lesson/,
            }),
        // Answers are kept as strings, and the ones wanted here are JSON: '{"answer":"Ja"}' gives
        // 'Ja'. The filter comes first because `JSON.parse` would throw on other text.
        find: site =>
            site
                .rows(lessonAttempts)
                .where({ lesson: SENTENCE })
                .filter(({ useranswer }) => useranswer.startsWith('{'))
                .map(({ useranswer }) => (JSON.parse(useranswer) as { answer: string }).answer),
    },
    message: {
        calls: ['core_message_send_messages_to_conversation'],
        path: `/main/messages/discussion/${CONVERSATIONS.reedBed}`,
        hasDraft: true,
        prepare: hands => fillIn(hands, { fields: ['New message'], button: 'Send' }),
        find: site => site.rows(messages).all.map(({ text }) => text),
    },
    event: {
        calls: ['core_calendar_submit_create_update_form'],
        path: '/main/home/calendar/edit/0',
        // A regular expression, so the label may go on after 'Name'.
        prepare: hands => fillIn(hands, { fields: [/^Name/], button: 'Save' }),
        find: site => site.rows(calendarEvents).all.map(({ name }) => name),
    },
    note: {
        calls: ['core_notes_create_notes', 'core_notes_delete_notes'],
        path: `/main/home/notes/${sailing}?userId=${COLLEAGUE}`,
        hasDraft: true,
        // Notes are written here by somebody with the role of a teacher in that course.
        allow: (site, user) => enrol(site, user, sailing, 'editingteacher'),
        // The opener and the last button share one name. Once the form is open, `last()` in
        // `fillIn` picks the one further down the page.
        prepare: hands => fillIn(hands, { opener: /^Add a note$/, fields: ['Note'], button: 'Add a note' }),
        revise: ({ page }, old) => remove(page, 'Delete notes', page.locator('article', { hasText: old })),
        find: site => site.rows(notes).all.map(({ content }) => content),
    },
} satisfies Record<string, Deed>;

/**
 * `satisfies` checks the table against `Deed` but keeps its keys, so the names can be taken from
 * it and a new deed adds its own.
 */
export type Kind = keyof typeof ALL;

/**
 * The same table with plain `Deed` as its values. Optional parts such as `revise` can be asked for
 * on any kind here, while in `ALL` a deed without one doesn't have the property at all.
 */
export const DEEDS: Record<Kind, Deed> = ALL;

/** What waits can be deleted at once, the rest once the list says so. */
async function remove(page: Page, offer: string, item: Locator): Promise<Preparation | undefined> {
    const offering = page.getByRole('button', { name: offer });
    const button = item.getByRole('button', { name: /^Delete: / });

    // `isVisible()` answers at once, so it is asked after `shows` has waited for the item. The
    // offer is left alone when the item already has its delete button.
    if ((await shows(item)) && !(await button.isVisible()) && (await offering.isVisible())) {
        await offering.click();
    }

    // The empty result stands for a deletion. An item that never came, or one without a delete
    // button, gives nothing.
    return (await shows(button)) ? { result: '', button } : undefined;
}

/** Whether it comes in a moment. */
async function shows(target: Locator): Promise<boolean> {
    // Waits up to two seconds and turns a failure into `false`. That includes the error Playwright
    // raises when a locator matches several elements, so the target should be narrowed to one.
    return target.waitFor({ timeout: 2_000 }).then(
        () => true,
        () => false,
    );
}

/**
 * Walks through a form: opens what was written before, opens the form, fills the fields, adds the
 * file, and returns the last button unpressed. It gives up with nothing as soon as the old text is
 * missing or the `end` text is found in place of the next step.
 */
async function fillIn(
    hands: Hands,
    { written, opener, fields, addsFile, button, end }: Form,
): Promise<Preparation | undefined> {
    const { page, text } = hands;
    // Stays undefined for a form without `end`, and `hands.find` then has one target to wait for.
    const done = end && page.getByText(end);

    if (written) {
        // Old text may match more than once, or in a hidden element, and `shows` needs a single
        // visible one.
        const first = written.filter({ visible: true }).first();
        if (!(await shows(first))) {
            return undefined;
        }
        await hands.tap(first);
    }
    if (opener) {
        const open = page.getByRole('button', { name: opener }).last();
        // `false` means that the `end` text came first, so there is nothing to open.
        if (!(await hands.find(open, done))) {
            return undefined;
        }
        await hands.tap(open);
    }
    for (const name of fields) {
        const field = page
            .getByRole('textbox', { name, exact: true })
            // Editors come a moment later.
            .and(page.locator(':not([contenteditable="false"])'));
        // Asked again for each field, since a form without an opener, or one that leads straight
        // to its end, shows the `end` text only here.
        if (!(await hands.find(field, done))) {
            return undefined;
        }
        await hands.write(field);
    }
    if (addsFile) {
        // The wait begins before the taps and is awaited after them. Started later, it could miss
        // the event that the second tap sets off.
        const chooser = page.waitForEvent('filechooser', { timeout: 60_000 });
        await hands.tap(page.getByRole('button', { name: 'Add a file' }).last());
        await hands.tap(page.getByText('Choose a file'));
        // The text is both the name and the content of the file, and `hasFile` looks for that name
        // on the site.
        await (await chooser).setFiles({ name: `${text}.txt`, mimeType: 'text/plain', buffer: Buffer.from(text) });
        // The last press would otherwise come before the form has taken the file.
        await hands.find(page.getByText(`${text}.txt`));
    }

    return { result: text, button: page.getByRole('button', { name: button, exact: true }).last() };
}

/**
 * Picks an option at random or by whatever rule `hands` has, and ticks its radio button. Unlike
 * `fillIn` it has no way to give up, so the options have to be there.
 */
async function choose(hands: Hands, options: string[], button: string): Promise<Preparation> {
    const result = hands.pick(options);
    await hands.tap(hands.page.getByRole('radio', { name: result }));

    return { result, button: hands.page.getByRole('button', { name: button, exact: true }) };
}

/**
 * Checks that an attachment of that name exists, not what is in it. Since the name is made from
 * the text, it can't be taken for the file of another deed.
 */
function hasFile(site: RunningSite, text: string): boolean {
    return !!site.files.first({ filearea: 'attachment', filename: `${text}.txt` });
}

/** Each teacher has another one. */
function getOwnStudent(teacher: number): number {
    // The id is used as an index: teacher 3 gets the fourth of the audience. It has to be smaller
    // than the length of the list.
    return AUDIENCE_IDS[teacher];
}

function enrolInGerman(site: RunningSite, user: number): void {
    enrol(site, user, COURSES.german, 'student');
}

/**
 * Copies the enrolment of a teacher of the course and changes the user and the role, so the other
 * properties are filled as the site expects. The course therefore needs a teacher already. The
 * copied `id` is dropped, as it belongs to the teacher's row.
 */
function enrol(site: RunningSite, user: number, course: number, role: 'student' | 'editingteacher'): void {
    const { id: _, ...other } = site.rows(enrolments).first({ course, role: 'editingteacher' })!;

    site.rows(enrolments).put({ course, user }, { ...other, user, role });
}

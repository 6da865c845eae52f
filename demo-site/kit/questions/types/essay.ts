/*
 * Takes a written text, attached files or both, and leaves the mark open, as `grade` gives null.
 * Both the fields and the page depend on `responseformat` and `attachments`. Completeness is
 * judged from the response alone, by counting the words of the text without its tags and the lines
 * that name files.
 */
import { escapeHtml } from '../../html';
import type { QuestionBase, QuestionType, QuestionView, Response } from '../question';

export interface Essay extends QuestionBase {
    type: 'essay';
    responseformat?: 'editor' | 'editorfilepicker' | 'plain' | 'monospaced' | 'noinline';
    /** False: files alone will do. */
    responserequired?: boolean;
    /** How many files may go with it; -1 for as many as one likes. */
    attachments?: number;
    /**
     * The fewest files that make the answer complete; 0 unless given.
     */
    attachmentsrequired?: number;
    minwordlimit?: number;
    maxwordlimit?: number;
}

export const essay: QuestionType<Essay> = {
    behaviour: 'manualgraded',
    fileAreas: ['answer', 'attachments'],
    // -1 attachments is truthy and so gets a field, while 0 or nothing gets none. `render` makes
    // the same test.
    fields: ({ responseformat, attachments }) => ({
        ...(responseformat !== 'noinline' && { answer: /.*/s, answerformat: /[0-4]/ }),
        ...(attachments && { attachments: /\d+/ }),
    }),
    render(question, view) {
        const text = question.responseformat === 'noinline' ? '' : renderText(question, view);
        const files = question.attachments ? renderAttachments(view) : '';

        return `<div class="qtext">${view.html(question.text)}</div><div class="ablock">${text}${files}</div>`;
    },
    isComplete({ responserequired = true, responseformat, attachmentsrequired = 0, ...limits }, response) {
        const words = countWords(response.answer ?? '');
        // Without a text field no text can be asked for, whatever `responserequired` says.
        const needsText = responserequired && responseformat !== 'noinline';
        const { minwordlimit = 0, maxwordlimit = Infinity } = limits;

        // The limits bind only a text that exists: with a minimum of 50 words, 30 words are
        // incomplete, but none at all pass if the text isn't required. A maximum of 0 means no
        // limit.
        return (
            (!needsText || words > 0) &&
            (!words || (words >= minwordlimit && words <= (maxwordlimit || Infinity))) &&
            countFiles(response) >= attachmentsrequired
        );
    },
    // Looser than `isComplete`: a text outside the word limits or too few files can still be
    // graded.
    isGradable: (_question, response) => !!response.answer || countFiles(response) > 0,
    grade: () => null,
    // Repeats the defaults that `render` and `isComplete` assume, so a change to one of them has
    // to be made here too.
    settings: question => ({
        responseformat: question.responseformat ?? 'editor',
        responserequired: Number(question.responserequired ?? true),
        responsefieldlines: 10,
        attachments: question.attachments ?? 0,
        attachmentsrequired: question.attachmentsrequired ?? 0,
        maxbytes: 0,
        filetypeslist: null,
        responsetemplate: '',
        responsetemplateformat: 1,
        minwordlimit: question.minwordlimit ?? null,
        maxwordlimit: question.maxwordlimit ?? null,
    }),
};

function renderText({ responseformat = 'editor' }: Essay, view: QuestionView): string {
    const isPlain = responseformat === 'plain' || responseformat === 'monospaced';
    // "noinline" doesn't get here, since `render` leaves the text out for it.
    const name = isPlain ? responseformat : responseformat === 'editor' ? 'editor' : 'editorfilepicker';
    const answer = view.response.answer ?? '';
    const id = `${view.prefix}answer`;

    if (view.isReadOnly) {
        // Escaping has to come first, or the inserted line breaks would be escaped as well.
        const text = isPlain ? escapeHtml(answer).replaceAll('\n', '<br>') : answer;

        return `<div class="answer"><div class="qtype_essay_${name} qtype_essay_response readonly">${text}</div></div>`;
    }

    const format = isPlain ? '' : `<input type="hidden" name="${id}format" value="1">`;

    return `<div class="answer"><label class="accesshide" for="${id}_id">Answer text</label>
<textarea id="${id}_id" name="${id}" rows="10" cols="60" class="qtype_essay_${name} qtype_essay_response form-control">${escapeHtml(answer)}</textarea>${format}</div>`;
}

/** The area is a draft with copies of the files. Saving the page puts the draft in their place. */
function renderAttachments(view: QuestionView): string {
    // A page that can't be edited lists the files; otherwise the field sends the number of the
    // draft and not the names.
    const content = view.isReadOnly
        ? view.listFiles('attachments')
        : `<div id="filemanager-${view.prefix}attachments" class="filemanager fm-loading"></div>
<input type="hidden" name="${view.prefix}attachments" value="${view.getDraftId('attachments')}">`;

    return `<div class="attachments">${content}</div>`;
}

/** An answer holds its files' names, one a line. */
const countFiles = ({ attachments = '' }: Response): number => attachments.split('\n').filter(Boolean).length;

/**
 * Ends of blocks and line breaks turn into spaces before the other tags go, so
 * "<p>one</p><p>two</p>" counts as 2 words and not as "onetwo". Long dashes separate words,
 * hyphens don't.
 */
export function countWords(html: string): number {
    return html
        .replace(/<\/(p|div|li|h\d)>|<br\s*\/?>/gi, ' ')
        .replace(/<[^>]*>/g, '')
        .replace(/&nbsp;|&#160;/g, ' ')
        .split(/[\s–—]+/)
        .filter(Boolean).length;
}

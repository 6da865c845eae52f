import { getFileSize, getMimeType, type StoredFile } from '../../content/files';
import { type Call, FILE_PLACEHOLDER } from '../call';
import { contextId } from '../contexts';
import { createDraft, getDraftFiles, saveDraftFiles } from '../drafts';
import { escapeHtml } from '../html';
import type { Response } from './question';

/** Where the files of one answer are. */
type Area = Pick<StoredFile, 'contextid' | 'component' | 'filearea' | 'itemid'>;

/** The files that belong to the answer of one question in one attempt. */
export class AnswerFiles {
    constructor(
        protected call: Call,
        protected moduleId: number,
        usage: number,
        slot: number,
    ) {
        this.itemId = usage * 1000 + slot;
    }

    protected itemId: number;

    protected getArea(name: string): Area {
        return {
            contextid: contextId('module', this.moduleId),
            component: 'question',
            filearea: `response_${name}`,
            itemid: this.itemId,
        };
    }

    /** A new draft with copies of the files, for a form that changes them. */
    createDraft(area: string): number {
        return createDraft(this.call.site, this.call.user, this.getArea(area));
    }

    describe(area: string) {
        return this.call.site.files.where(this.getArea(area)).map(file => ({
            filename: file.filename,
            filepath: file.filepath,
            filesize: getFileSize(file),
            fileurl: this.call.fileUrl(file),
            timemodified: file.timemodified,
            mimetype: getMimeType(file.filename),
            isexternalfile: false,
            icon: '',
        }));
    }

    /** The files as links. */
    list(area: string): string {
        return this.describe(area)
            .map(({ fileurl, filename }) => `<p><a href="${escapeHtml(fileurl)}">${escapeHtml(filename)}</a></p>`)
            .join('');
    }

    /** A text with files in it, for an editor: their addresses lead into a draft of their own. */
    prepareText(text: string): string {
        if (!text.includes(FILE_PLACEHOLDER)) {
            return text;
        }

        const draft = getDraftFiles(this.call.site, this.call.user, this.createDraft('answer'))[0];

        return text.replaceAll(FILE_PLACEHOLDER, draft ? getDraftBase(this.call) + draft.itemid : '');
    }

    /** A text with files in it, to read. */
    showText(text: string): string {
        const { contextid, component, filearea, itemid } = this.getArea('answer');

        return this.call.html(text, [contextid, component, filearea, itemid].join('/'));
    }

    /** Puts what was sent in a draft in the place of the answer's files. The answer itself holds their names. */
    take({ attachments, answer, answerformat: _, ...response }: Response): Response {
        const { site, user } = this.call;
        const drafts = getDraftBase(this.call);
        const draftId = parseInt(answer?.split(drafts)[1] ?? '');

        if (draftId) {
            saveDraftFiles(site, user, draftId, this.getArea('answer'));
        }

        return {
            ...response,
            ...(answer !== undefined && {
                answer: draftId ? answer.replaceAll(drafts + draftId, FILE_PLACEHOLDER) : answer,
            }),
            ...(attachments && {
                attachments: saveDraftFiles(site, user, Number(attachments), this.getArea('attachments'))
                    .map(file => `${file.filepath}${file.filename} ${getFileSize(file)}`)
                    .sort()
                    .join('\n'),
            }),
        };
    }
}

function getDraftBase({ site, user }: Call): string {
    return `${site.url}/draftfile.php/${contextId('user', user.id)}/user/draft/`;
}

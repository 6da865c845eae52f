/*
 * Reads an essay question out of the site's HTML and prepares what the template shows. `init` does
 * this once the base class has delivered the element: a textarea means that the text can be
 * edited, otherwise the answer is kept as HTML to read. Hidden inputs are collected next to it. If
 * the question allows attachments, their list is loaded last and asynchronously, because it
 * depends on whether they can be changed, which in turn depends on whether sending is prevented.
 */
import { Component } from '@angular/core';
import { FormControl } from '@angular/forms';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { CoreAttachmentsComponent } from '@core/features/fileuploader/components/attachments/attachments';
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';
import { CoreQuestion } from '@core/features/question/services/question';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { QuestionHiddenInput, ShownQuestion } from '@core/features/question/services/types';
import type { FileItem } from '@core/services/file-helper';
import { CoreFileSession } from '@core/services/file-session';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { getUniqueId } from '@core/utils/values';
import { QUESTION_PARTS } from '../../common/parts';
import { AddonQtypeEssayHandler, isPlainText, readSummary } from '../services/handlers/essay';

/** A question that is answered with a text, with files, or both. */
@Component({
    selector: 'addon-qtype-essay',
    imports: [QUESTION_PARTS, CoreAttachmentsComponent, CoreEditorRichTextEditorComponent, CoreFileComponent],
    templateUrl: 'essay.html',
    styleUrl: 'essay.scss',
})
export class AddonQtypeEssayComponent extends CoreQuestionBaseComponent {
    /** The field for the text, while it can be changed. */
    protected field?: QuestionHiddenInput;
    protected isPlain = false;
    protected isMonospaced = false;
    /**
     * Starts with the same text as `field`, once there is a textarea.
     */
    protected readonly control = new FormControl('');

    /** The text, when it can only be read. */
    protected answerHtml?: string;

    /** What the site wants back with the answer, such as the number of the draft area. */
    protected hiddenInputs: QuestionHiddenInput[] = [];

    /** Nothing until it is known which files the answer has. */
    protected files?: FileItem[];
    /**
     * Needs an attachments input in the site's HTML and no reason against sending. It also decides
     * whether files waiting on the device are looked for.
     */
    protected canChangeFiles = false;

    /** A language key that says why the answer can't be sent. */
    protected preventSubmitMessage?: string;
    /**
     * Set when the files are loaded. It is the key both for the files of the session and for the
     * question's folder on the device.
     */
    protected sessionId = '';
    protected readonly labelId = `addon-qtype-essay-${getUniqueId('addon-qtype-essay')}`;

    constructor() {
        super('AddonQtypeEssayComponent');
    }

    protected override init(): void {
        const element = this.initComponent();
        const { question } = this;
        // Everything keeps its initial value then, and the file list stays undefined.
        if (!element || !question) {
            return;
        }

        const textarea = element.querySelector<HTMLTextAreaElement>('textarea[name*="_answer"]');
        if (textarea) {
            this.initText(question, textarea);
        } else {
            // The more specific element goes first; `.answer` is only the fallback.
            const answer = element.querySelector('.qtype_essay_response') ?? element.querySelector('.answer');
            this.answerHtml = answer?.innerHTML;
        }

        // Names and values are copied as they are now, so later changes to the inputs don't show
        // up here.
        this.hiddenInputs = [
            ...element.querySelectorAll<HTMLInputElement>(':is(.answer, .attachments) input[type="hidden"]'),
        ].map(({ name, value }) => ({ name, value }));
        // In a review nothing is sent, so there is nothing to warn about. This has to be set
        // before `canChangeFiles`, which reads it.
        this.preventSubmitMessage = this.review ? undefined : AddonQtypeEssayHandler.getPreventSubmitMessage(question);

        if (AddonQtypeEssayHandler.getAllowedOptions(question).attachments) {
            const filesHtml = element.querySelector('.attachments')?.innerHTML ?? '';
            // The file areas that came with the question are preferred. Without them the files are
            // gathered from the HTML of the attachments.
            question.attachments = question.responsefileareas
                ? CoreQuestionHelper.getResponseFileAreaFiles(question, 'attachments')
                : CoreQuestionHelper.getQuestionAttachmentsFromHtml(filesHtml);
            this.canChangeFiles =
                !this.preventSubmitMessage && !!element.querySelector('.attachments input[name*="_attachments"]');
            // Not awaited: the text can be shown while `files` is still undefined.
            void this.loadFiles(question);
        }

        this.handleEssayPlagiarism(element);
    }

    /** A number of the question's settings. */
    protected getLimit(name: string, otherwise: number): number {
        // Only a missing setting gives `otherwise`. A setting of "0" stays 0, so callers have to
        // tell a zero from a missing limit themselves.
        return Number(this.question?.parsedSettings?.[name] ?? otherwise);
    }

    protected getAcceptedTypes(): string | undefined {
        return this.question?.parsedSettings?.['filetypeslist']?.toString();
    }

    private initText(question: ShownQuestion, textarea: HTMLTextAreaElement): void {
        const siteUrl = CoreSites.getCurrentSite()?.getURL() ?? '';
        const files = CoreQuestionHelper.getResponseFileAreaFiles(question, 'answer');
        // Files of a draft area can't be read by the app.
        const value = CoreTextUtils.replaceDraftfileUrls(siteUrl, textarea.value, files).text;

        // Both get the text with the replaced addresses. With the textarea's own value in one of
        // them, they would differ before anybody has typed.
        this.field = { name: textarea.name, value };
        this.isPlain = isPlainText(question);
        this.isMonospaced = textarea.classList.contains('qtype_essay_monospaced');
        this.control.setValue(value);
    }

    /** The form begins with what waits on the device, or else with what the site has. */
    private async loadFiles(question: ShownQuestion): Promise<void> {
        const { component = '', componentId = 0 } = this;
        // Answers on the device matter only where files can be changed; elsewhere the site's list
        // is shown.
        const summary = this.canChangeFiles ? readSummary(question.localAnswers) : null;

        this.sessionId = CoreQuestion.getQuestionComponentId(question, componentId);
        // Drops what an earlier visit left in the session under the same key, so that it doesn't
        // mix with the list loaded below.
        if (this.canChangeFiles) {
            CoreFileSession.clearFiles(component, this.sessionId);
        }

        // A summary wins even if the site has files too, as the two lists aren't merged. The
        // site's list is copied, so adding to or removing from `files` leaves
        // `question.attachments` as it was.
        this.files = summary
            ? await CoreFileUploader.getStoredFilesFromOfflineFilesObject(
                  summary,
                  CoreQuestion.getQuestionFolder(question.type, component, this.sessionId),
              )
            : [...(question.attachments ?? [])];
    }
}

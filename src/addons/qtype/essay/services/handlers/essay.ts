/*
 * Tells the question engine what an essay asks for, whether an answer is complete, gradable or
 * changed, and gets its text and files ready to leave the form. Online, `prepareAnswers` gives the
 * text the addresses of the form's draft area and sends the files there. Offline, the files are
 * copied to a folder of the device and a JSON summary of them joins the answers. `prepareSyncData`
 * later applies that summary to the draft area of a new form. While a form is open its files are
 * in `CoreFileSession`, and having no list there means untouched, not empty.
 */
import { Injectable, type Type } from '@angular/core';
import { CoreFileUploader, type OfflineFilesSummary } from '@core/features/fileuploader/services/fileuploader';
import { OFFLINE_ATTACHMENTS } from '@core/features/question/constants';
import { CoreQuestion } from '@core/features/question/services/question';
import type { QuestionTypeHandler } from '@core/features/question/services/question-delegate';
import { CoreQuestionHelper } from '@core/features/question/services/question-helper';
import type { AttemptQuestion, QuestionAnswersMap } from '@core/features/question/services/types';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreFileSession } from '@core/services/file-session';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { QUESTION_BEHAVIOURS } from '@core/site-protocol/question';
import { sameAtKeyMissingIsBlank } from '@core/utils/compare';
import { EssayFiles } from '../essay-files';

/** What a question asks for. */
export interface EssayAllowedOptions {
    text: boolean;
    attachments: boolean;
}

/**
 * The selectors match a part of each name, because the fields of a form carry a prefix, as in
 * `q1:2_answer`.
 */
const TEXT_FIELD = 'textarea[name*=_answer]';
const ATTACHMENTS_AREA = 'div[id*=filemanager]';
/**
 * Its value is the id of the draft area that the site made for this form.
 */
const ATTACHMENTS_FIELD = '.attachments input[name*=_attachments]';
const PLAIN_TEXT = '.qtype_essay_monospaced, .qtype_essay_plain';

/** A text, files, or both. Teachers grade them. */
@Injectable({ providedIn: 'root' })
export class AddonQtypeEssayHandlerService implements QuestionTypeHandler {
    readonly name = 'AddonQtypeEssay';
    readonly type = 'qtype_essay';

    /**
     * Kept as long as the service, because it remembers which files each draft area has received.
     * A new one for each save would upload them again.
     */
    private readonly files = new EssayFiles();

    async isEnabled(): Promise<boolean> {
        return true;
    }

    /**
     * Imported on demand, so the component's code is loaded only when an essay is shown.
     */
    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../component/essay')).AddonQtypeEssayComponent;
    }

    getBehaviour(): string {
        return QUESTION_BEHAVIOURS.MANUAL_GRADED;
    }

    /**
     * The settings decide where there are some, and the HTML of the form is searched only without
     * them. The number of attachments is compared as a string, so 0 and '0' both mean none, while
     * -1 allows files.
     */
    getAllowedOptions({ parsedSettings, html }: AttemptQuestion): EssayAllowedOptions {
        if (parsedSettings) {
            return {
                text: parsedSettings['responseformat'] !== 'noinline',
                attachments: String(parsedSettings['attachments']) !== '0',
            };
        }

        const element = CoreTextUtils.convertToElement(html);

        return { text: !!element.querySelector(TEXT_FIELD), attachments: !!element.querySelector(ATTACHMENTS_AREA) };
    }

    getPreventSubmitMessage(question: AttemptQuestion): string | undefined {
        if (takesFiles(question)) {
            return undefined;
        }
        // The form has a place for files, or a text with files in it, that the app couldn't send
        // back to this site.
        if (CoreTextUtils.convertToElement(question.html).querySelector(ATTACHMENTS_AREA)) {
            return 'core.question.errorattachmentsnotsupportedinsite';
        }

        return CoreQuestionHelper.hasDraftFileUrls(question.html)
            ? 'core.question.errorembeddedfilesnotsupportedinsite'
            : undefined;
    }

    getValidationError(
        question: AttemptQuestion,
        { answer }: QuestionAnswersMap,
        onlineError?: string,
    ): string | undefined {
        // Without a text in the answers there is nothing to measure, so the site's own error
        // stands. An empty text gives no error, as it counts as unanswered rather than too short.
        if (answer === undefined) {
            return onlineError;
        }

        return answer ? this.checkInputWordCount(question, String(answer), onlineError) : undefined;
    }

    /** Tells that a text is too long or too short. `onlineError` is given back where the app doesn't know the limits. */
    checkInputWordCount({ parsedSettings }: AttemptQuestion, text: string, onlineError?: string): string | undefined {
        const { minwordlimit, maxwordlimit } = parsedSettings ?? {};
        // Null is a known "no limit" and goes on. Only undefined means that the app wasn't told.
        if (minwordlimit === undefined || maxwordlimit === undefined) {
            return onlineError;
        }

        // Limits may come as strings or null. Null becomes 0, which stands for no limit, and
        // without either limit the words aren't counted.
        const min = Number(minwordlimit) || 0;
        const max = Number(maxwordlimit) || 0;
        const count = min || max ? CoreTextUtils.countWords(text) : 0;
        // Three words with a maximum of 2 give the message with limit 2 and count 3. Without the
        // test of `max` itself, a limit of 0 would turn down every text.
        if (max && count > max) {
            return Translate.instant('addon.qtype_essay.maxwordlimitboundary', { $a: { limit: max, count } });
        }

        return count < min
            ? Translate.instant('addon.qtype_essay.minwordlimitboundary', { $a: { limit: min, count } })
            : undefined;
    }

    /**
     * Gives 1 for complete, 0 for incomplete and -1 when the app can't tell. A text outside the
     * word limits is incomplete whatever the files are.
     */
    isCompleteResponse(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        component: string,
        componentId: string | number,
    ): number {
        const hasText = !!answers['answer'];
        const allowed = this.getAllowedOptions(question);
        const settings = question.parsedSettings;

        if (hasText && this.checkInputWordCount(question, String(answers['answer']))) {
            return 0;
        }
        if (!allowed.attachments) {
            return Number(hasText);
        }
        if (!takesFiles(question) || !settings) {
            return -1;
        }

        // The text is done when none is asked for, when there is one, or when it is optional. With
        // `noinline`, two files and '2' required, the result is 1.
        const isTextDone = !allowed.text || hasText || String(settings['responserequired']) === '0';
        const fileCount = countFiles(question, answers, component, componentId);

        return Number(isTextDone && fileCount >= Number(settings['attachmentsrequired']));
    }

    /**
     * Any text or a single file is enough, and word limits don't matter. The result is -1 where
     * the site takes no files, even if there is a text.
     */
    isGradableResponse(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        component: string,
        componentId: string | number,
    ): number {
        if (!takesFiles(question)) {
            return -1;
        }

        return Number(!!answers['answer'] || countFiles(question, answers, component, componentId) > 0);
    }

    isSameResponse(
        question: AttemptQuestion,
        previousAnswers: QuestionAnswersMap,
        newAnswers: QuestionAnswersMap,
        component: string,
        componentId: string | number,
    ): boolean {
        const allowed = this.getAllowedOptions(question);
        const isSameText = !allowed.text || sameAtKeyMissingIsBlank(previousAnswers, newAnswers, 'answer');
        const id = CoreQuestion.getQuestionComponentId(question, componentId);
        // Files are compared only if the text is the same and the form has a list of them.
        // Otherwise the text alone settles it.
        if (!isSameText || !allowed.attachments || !takesFiles(question) || !CoreFileSession.hasFiles(component, id)) {
            return isSameText;
        }

        // Compares with what the site holds, not with the previous answers, since the files aren't
        // in those.
        return !CoreFileUploader.areFileListDifferent(CoreFileSession.getFiles(component, id), getSiteFiles(question));
    }

    /**
     * Changes `answers` in place. The names of the fields are read from the form's HTML. The text
     * is prepared only if the answers have one, but the files are looked at whenever the form has
     * their field, because they are kept outside the answers.
     */
    async prepareAnswers(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        offline: boolean,
        component: string,
        componentId: string | number,
        siteId?: string,
    ): Promise<void> {
        const element = CoreTextUtils.convertToElement(question.html);
        const textarea = element.querySelector<HTMLTextAreaElement>(TEXT_FIELD);
        const attachmentsInput = element.querySelector<HTMLInputElement>(ATTACHMENTS_FIELD);

        if (textarea && answers[textarea.name] !== undefined) {
            await this.prepareTextAnswer(question, answers, textarea, offline, siteId);
        }
        if (attachmentsInput) {
            await this.prepareAttachments(question, answers, offline, component, componentId, attachmentsInput, siteId);
        }
    }

    /**
     * Puts the draft addresses in first and then turns lines into markup, unless the format is
     * plain: `a`, a line break and `b` become `<p>a<br>b</p>`.
     */
    async prepareTextAnswer(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        textarea: HTMLTextAreaElement,
        offline = false,
        siteId?: string,
    ): Promise<void> {
        const text = String(answers[textarea.name] ?? '');
        // The draft area will be gone when an answer is sent that has waited. It gets the addresses of a new one then.
        const restored = offline ? text : await restoreFilesOfText(question, text, siteId);

        // An empty text is no answer, and markup would make it one.
        answers[textarea.name] =
            restored && !isPlainText(question) ? CoreTextUtils.formatHtmlLines(restored) : restored;
    }

    async prepareAttachments(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        offline: boolean,
        component: string,
        componentId: string | number,
        attachmentsInput: HTMLInputElement,
        siteId?: string,
    ): Promise<void> {
        const id = CoreQuestion.getQuestionComponentId(question, componentId);
        // Serves as the place of the waiting copies and, online, as the key under which the draft
        // area is remembered. It has to be the same for each save of one question.
        const folder = CoreQuestion.getQuestionFolder(question.type, component, id, siteId);
        // Only the end of the name changes, so the prefix stays: `q1:2_attachments` becomes
        // `q1:2_attachments_offline`.
        const offlineName = attachmentsInput.name.replace(/attachments$/, OFFLINE_ATTACHMENTS);

        // Without a list the form has not shown its files yet, or has let go of them: nothing has changed.
        if (!CoreFileSession.hasFiles(component, id, siteId)) {
            // Saving offline again would lose track of the copies that wait, so their earlier
            // summary is carried over.
            const stored = question.localAnswers?.[OFFLINE_ATTACHMENTS];
            if (offline && stored !== undefined) {
                answers[offlineName] = stored;
            }

            return;
        }

        const files = CoreFileSession.getFiles(component, id, siteId);
        if (offline) {
            answers[offlineName] = JSON.stringify(await this.files.store(folder, files));
        } else {
            await this.files.send(folder, Number(attachmentsInput.value), getSiteFiles(question), files, siteId);
        }
    }

    /**
     * Works on stored answers, whose names have no prefix, with a form that was just loaded. The
     * draft id and the picture addresses kept with the answer belong to an older form, so both are
     * replaced before any file is moved.
     */
    async prepareSyncData(
        question: AttemptQuestion,
        answers: QuestionAnswersMap,
        component: string,
        componentId: string | number,
        siteId?: string,
    ): Promise<void> {
        const attachmentsInput = CoreTextUtils.convertToElement(question.html).querySelector<HTMLInputElement>(
            ATTACHMENTS_FIELD,
        );
        if (attachmentsInput) {
            answers['attachments'] = attachmentsInput.value;
        }
        if (answers['answer']) {
            answers['answer'] = await restoreFilesOfText(question, String(answers['answer']), siteId);
        }

        // Read before it is deleted: the summary is a note for the device and doesn't belong in
        // what is sent.
        const summary = readSummary(answers);
        delete answers[OFFLINE_ATTACHMENTS];
        if (!summary) {
            return;
        }

        const draftId = Number(answers['attachments']);
        // `online` lists the site's files that were kept, so those missing from it were taken out.
        // They are deleted before the upload, because a waiting file may have the name of one of
        // them.
        const removed = CoreFileUploader.getFilesToDelete(getSiteFiles(question), summary.online);
        if (removed.length) {
            await CoreFileUploader.deleteDraftFiles(draftId, removed, siteId);
        }
        if (summary.offline) {
            const stored = await CoreQuestionHelper.getStoredQuestionFiles(question, component, componentId, siteId);
            // The kept files go along with the copies, so that the names in use are known.
            await CoreFileUploader.uploadFiles(draftId, [...summary.online, ...stored], siteId);
        }
    }

    async deleteOfflineData(
        question: AttemptQuestion,
        component: string,
        componentId: string | number,
        siteId?: string,
    ): Promise<void> {
        await CoreQuestionHelper.deleteStoredQuestionFiles(question, component, componentId, siteId);
    }

    clearTmpData(question: AttemptQuestion, component: string, componentId: string | number): void {
        const id = CoreQuestion.getQuestionComponentId(question, componentId);
        // Taken before the list is cleared, or there would be no files to remove. Afterwards a
        // save finds no list and leaves the files as they are.
        const files = CoreFileSession.getFiles(component, id);

        CoreFileSession.clearFiles(component, id);
        CoreFileUploader.clearTmpFiles(files);
    }

    /**
     * Joins the files of every area, those within the text as well as the attachments. A missing
     * area or list adds nothing.
     */
    getAdditionalDownloadableFiles({ responsefileareas = [] }: AttemptQuestion): RemoteFileInfo[] {
        return responsefileareas.flatMap(({ files = [] }) => files);
    }
}

export const AddonQtypeEssayHandler = makeSingleton(AddonQtypeEssayHandlerService);

/** Whether the site takes the files of answers from the app. Older ones don't. */
function takesFiles(question: AttemptQuestion): boolean {
    return !!question.responsefileareas;
}

function getSiteFiles(question: AttemptQuestion): RemoteFileInfo[] {
    return CoreQuestionHelper.getResponseFileAreaFiles(question, 'attachments');
}

/** Those of the form, or else those that wait on the device, or else those that the site has. */
function countFiles(
    question: AttemptQuestion,
    answers: QuestionAnswersMap,
    component: string,
    componentId: string | number,
): number {
    const id = CoreQuestion.getQuestionComponentId(question, componentId);
    if (CoreFileSession.hasFiles(component, id)) {
        return CoreFileSession.getFiles(component, id).length;
    }

    // The summary replaces the site's list rather than adding to it, since the kept files are in
    // `online` already. One kept and one waiting make 2.
    const summary = readSummary(answers);

    return summary ? summary.online.length + summary.offline : getSiteFiles(question).length;
}

/** Nothing when the files were left alone, or when it can't be read what became of them. */
export function readSummary(answers: QuestionAnswersMap = {}): OfflineFilesSummary | null {
    const summary = CoreTextUtils.parseJSON<Partial<OfflineFilesSummary> | null>(
        String(answers[OFFLINE_ATTACHMENTS] ?? ''),
        null,
    );

    // Anything without a list of kept files counts as unreadable, because reading it as an empty
    // list would delete what the site has. A missing number of waiting files counts as 0.
    return Array.isArray(summary?.online) ? { online: summary.online, offline: summary.offline ?? 0 } : null;
}

export function isPlainText({ parsedSettings, html }: AttemptQuestion): boolean {
    return parsedSettings
        ? ['monospaced', 'plain'].includes(String(parsedSettings['responseformat']))
        : !!CoreTextUtils.convertToElement(html).querySelector(PLAIN_TEXT);
}

/** Gives the files of a text the addresses that they have in the draft area of the question's form. */
async function restoreFilesOfText(question: AttemptQuestion, text: string, siteId?: string): Promise<string> {
    const site = await CoreSites.getSite(siteId);
    const files = CoreQuestionHelper.getResponseFileAreaFiles(question, 'answer');
    // As the field holds it: within the HTML around it, the text is escaped.
    const original = CoreTextUtils.convertToElement(question.html).querySelector<HTMLTextAreaElement>(TEXT_FIELD);

    // The form's own text shows which draft area is in use, and `files` has the lasting addresses.
    // Together they turn the `pluginfile.php` address of a picture into its `draftfile.php` one.
    return CoreTextUtils.restoreDraftfileUrls(site.getURL(), text, original?.value ?? '', files);
}

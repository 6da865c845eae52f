/*
 * Deals with the files of a question: those that an answer lists in its HTML, those stored on the
 * device, and those to download ahead. Reading and deleting stored files both go through
 * `getFolder`, so the same question, component, id and site lead to the same folder. Prefetching
 * gathers files from the question's type and its HTML, sorts out addresses, and only then adds
 * them to the download queue.
 */
import { CoreFileUploader } from '@core/features/fileuploader/services/fileuploader';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import { CoreFileHelper, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CorePath } from '@core/singletons/path';
import { ignoreErrors } from '@core/utils/promises';
import { CoreQuestion, CoreQuestionProvider } from '../question';
import { CoreQuestionDelegate } from '../question-delegate';
import type { AttemptQuestion, QuestionAttachment } from '../types';

export function getQuestionAttachmentsFromHtml(html: string): QuestionAttachment[] {
    const element = CoreTextUtils.convertToElement(html);
    // Has to happen before links are collected, or those inside of a file manager would be listed
    // as files of the answer.
    element.querySelectorAll('div[id*="filemanager"]').forEach(manager => manager.remove());

    // Reads the address as it is written; the `href` property would resolve a relative one against
    // the app's own page. A link without content or address is no file.
    return [...element.querySelectorAll('a')]
        .map(link => ({ content: link.innerHTML, fileurl: link.getAttribute('href') ?? '' }))
        .filter(({ content, fileurl }) => content && fileurl)
        .map(({ content, fileurl }) => ({
            filename: CoreTextUtils.cleanTags(content, { singleLine: true, trim: true }),
            fileurl,
        }));
}

export function hasDraftFileUrls(html: string): boolean {
    const url = CoreSites.getCurrentSite()?.getURL();

    // Without a current site there is no address to compare with, and the answer is false.
    return !!url && html.includes(CorePath.concatenatePaths(url, 'draftfile.php'));
}

export function getStoredQuestionFiles(
    question: AttemptQuestion,
    component: string,
    componentId: string | number,
    siteId?: string,
): Promise<FileEntry[]> {
    return CoreFileUploader.getStoredFiles(getFolder(question, component, componentId, siteId));
}

export async function deleteStoredQuestionFiles(
    question: AttemptQuestion,
    component: string,
    componentId: string | number,
    siteId?: string,
): Promise<void> {
    // A removal that fails, for instance because nothing was stored, doesn't stop the caller.
    await ignoreErrors(CoreFile.removeDir(getFolder(question, component, componentId, siteId)));
}

export async function prefetchQuestionFiles(
    question: AttemptQuestion,
    component = CoreQuestionProvider.COMPONENT,
    componentId: string | number | undefined = question.questionnumber,
    siteId?: string,
    usageId?: number,
): Promise<void> {
    // The type's files come first on purpose: when the HTML names the same address, the type's
    // entry and its time are kept.
    const files = [
        ...CoreQuestionDelegate.getAdditionalDownloadableFiles(question, usageId),
        ...CoreFilepool.extractDownloadableFilesFromHtmlAsFakeFileObjects(question.html),
    ];
    const site = await CoreSites.getSite(siteId);

    // The first with an address tells its time.
    const byUrl = new Map<string, RemoteFileInfo>();
    for (const file of files) {
        const url = CoreFileHelper.getFileUrl(file);
        const isFlag = url.includes('theme/image.php') && url.includes('flagged');
        // A site that doesn't allow downloads only holds back its own plugin files. Other
        // addresses in the question are still fetched.
        const isForbidden = !site.canDownloadFiles() && site.isSitePluginFileUrl(url);
        if (!byUrl.has(url) && !isFlag && !isForbidden) {
            byUrl.set(url, file);
        }
    }

    // `siteId` may be undefined, so the id comes from the site that was found. A file without a
    // time is queued with 0.
    await Promise.all(
        [...byUrl].map(([url, { timemodified = 0 }]) =>
            CoreFilepool.addToQueueByUrl(site.getId(), url, component, componentId, timemodified),
        ),
    );
}

function getFolder(
    question: AttemptQuestion,
    component: string,
    componentId: string | number,
    siteId?: string,
): string {
    // The folder goes by an id worked out for this question, not by `componentId` itself. Passing
    // `componentId` straight on would point to another folder.
    const id = CoreQuestion.getQuestionComponentId(question, componentId);

    return CoreQuestion.getQuestionFolder(question.type, component, id, siteId);
}

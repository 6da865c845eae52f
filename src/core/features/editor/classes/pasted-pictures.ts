import { CoreDomUtils } from '@core/services/utils/dom';
import { ToastDuration } from '@core/services/utils/dom/toasts';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';

/**
 * Puts pictures that were pasted into a text to the files of its form, or says that they were left out. As part of the text,
 * a single one would make it megabytes long.
 *
 * @param editor The editor's element.
 */
export async function attachPictures(editor: Element, pictures: readonly File[]): Promise<void> {
    const { CoreAttachmentsComponent } = await import('@core/features/fileuploader/components/attachments/attachments');
    const attachments = CoreDirectivesRegistry.resolve(findAttachments(editor), CoreAttachmentsComponent);

    let attached = 0;
    for (const picture of pictures) {
        if (attachments?.canAdd()) {
            await attachments.addChosen(picture);
            attached++;
        }
    }

    await CoreDomUtils.showToast(
        attached && attached === pictures.length ? 'core.editor.picturesattached' : 'core.editor.picturesleftout',
        true,
        ToastDuration.LONG,
    );
}

/** The files beside the text, but none of another text of the same form, such as the next question's. */
function findAttachments(editor: Element): Element | null {
    for (let parent = editor.parentElement; parent; parent = parent.parentElement) {
        if (parent.querySelectorAll(editor.localName).length > 1) {
            return null;
        }

        const attachments = parent.querySelector('core-attachments');
        if (attachments || parent.matches('form, core-question')) {
            return attachments;
        }
    }

    return null;
}

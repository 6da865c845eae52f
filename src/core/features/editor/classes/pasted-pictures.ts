import { CoreDomUtils } from '@core/services/utils/dom';
import { ToastDuration } from '@core/services/utils/dom/toasts';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';

/**
 * Adds pasted pictures to the form's attachments, or tells the user that they were left out. Embedded in the text, a
 * single picture would make the text megabytes long.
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

/**
 * Finds the attachments field that belongs to the editor, and not to another editor of the form, such as the next
 * question's.
 */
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

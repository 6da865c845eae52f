/*
 * Renders the sheet with a single handler, puts a file into its field and looks at which element
 * is animated while the file is being read. The one animated element must be the label around the
 * field.
 */
import { useApp } from '../../../../../testing/unit/app';
import { renderPage } from '../../../../../testing/unit/render';
import { CoreFileUploaderDelegate, type UploadHandler } from '../../services/fileuploader-delegate';
import { CoreFileUploaderChoicesComponent } from './choices';

const app = useApp();

it('shows that a chosen file is being read, and never the browser’s own field', async () => {
    const handler: UploadHandler = {
        name: 'Test',
        priority: 1,
        isEnabled: () => true,
        getSupportedMimetypes: () => [],
        getData: () => ({
            title: 'core.fileuploader.file',
            icon: 'fas-folder-open',
            action: vi.fn(),
            // Never settles, so the row is still busy when the animations are looked at.
            treatFile: () => new Promise(() => undefined),
        }),
    };
    vi.spyOn(CoreFileUploaderDelegate.instance, 'getHandlers').mockReturnValue([handler]);
    const sheet = renderPage(app, CoreFileUploaderChoicesComponent);
    const element: HTMLElement = sheet.location.nativeElement;
    const field = await vi.waitUntil(() => element.querySelector('input'));

    const chosen = new DataTransfer();
    // A script can't build a FileList directly, so the field gets the one of a DataTransfer.
    chosen.items.add(new File(['film'], 'film.mp4'));
    field.files = chosen.files;
    field.dispatchEvent(new Event('change', { bubbles: true }));

    const moving = element.getAnimations({ subtree: true }).map(({ effect }) => (effect as KeyframeEffect).target);
    expect(moving).toEqual([field.closest('label')]);
    sheet.destroy();
});

import { CoreFile } from '@core/services/file';
import { useFilepool } from '../../../../../testing/unit/filepool';
import { render } from '../../../../../testing/unit/render';
import { getDraftFolder } from '../../services/fileuploader/form-files';
import { CoreAttachmentsComponent } from './attachments';

const pool = useFilepool();

it('has what was chosen before the app closed again, and nothing twice that was saved by then', async () => {
    const folder = getDraftFolder('assign/5/draft');
    const onSite = (filename: string, filesize: number) => ({
        ...{ filename, filesize },
        fileurl: `${pool.server.url}/pluginfile.php/5/${filename}`,
    });

    await CoreFile.writeFile(`${folder}/saved.txt`, 'saved');
    await CoreFile.writeFile(`${folder}/photo.jpg`, 'a photo of my own');
    await CoreFile.writeFile(`${folder}/notes.txt`, 'notes');

    const form = render(pool.app, CoreAttachmentsComponent, {
        files: [onSite('Saved.txt', 5), onSite('photo.jpg', 5)],
        component: 'assign',
        componentId: 5,
        draftId: 'draft',
    });
    const getNames = (): string[] => form.instance.files.map(file => CoreFile.getFileName(file) ?? '');

    await expect.poll(() => getNames().sort()).toEqual(['Saved.txt', 'notes.txt', 'photo(1).jpg', 'photo.jpg']);
    form.destroy();
});

import {
    booleanAttribute,
    Component,
    DestroyRef,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnChanges,
    type OnInit,
    Output,
} from '@angular/core';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreLocalFileComponent } from '@core/components/local-file/local-file';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreCourses } from '@core/features/courses/services/courses';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile, CoreFileProvider } from '@core/services/file';
import { CoreFileHelper, type FileItem } from '@core/services/file-helper';
import { CoreFileSession } from '@core/services/file-session';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreEvents } from '@core/singletons/events';
import { ignoreErrors } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';
import { CoreFileUploader, type FiletypeList } from '../../services/fileuploader';
import { CoreFileUploaderHelper } from '../../services/fileuploader-helper';
import { getDraftFolder } from '../../services/fileuploader/form-files';
import { SentFiles } from './sent-files';

/** Extensions that are told of one kind of file. */
const MAX_EXTENSIONS = 5;

/**
 * The files of a form. It only collects them: what is chosen stays in temporary copies until the form sends or stores it.
 *
 *     <core-attachments [(files)]="attachments" [component]="component" [componentId]="id" [maxFiles]="3" />
 *
 * Forms whose answers are read elsewhere, such as a quiz, name a `sessionId`. `CoreFileSession` has the list then, too.
 */
@Component({
    selector: 'core-attachments',
    imports: [BASIC_PARTS, CoreFileComponent, CoreLocalFileComponent],
    templateUrl: './attachments.html',
    styleUrl: './attachments.scss',
})
export class CoreAttachmentsComponent implements OnInit, OnChanges {
    @Input() files: readonly FileItem[] = [];
    @Output() readonly filesChange = new EventEmitter<FileItem[]>();

    /** What the files that the site has belong to. */
    @Input() component?: string;
    @Input() componentId?: string | number;

    /** Keeps the list in `CoreFileSession`, under the component and this. */
    @Input() sessionId?: string | number;

    /**
     * Tells the form apart from others of its component. What was chosen is in the form again when the app was closed before
     * the form was sent or left.
     */
    @Input() draftId?: string;

    /** Bytes that each file may have. -1 for any number; 0, as sites write it, for what the course allows. */
    @Input() maxSize = 0;

    /** The course whose upload limit holds as well. */
    @Input() courseId?: number;

    /** How many files there may be. -1 for any number. */
    @Input() maxFiles = -1;

    /** The activity's setting, such as ".pdf, image". */
    @Input() acceptedTypes?: string;

    /** Whether the form can be stored without a connection. */
    @Input({ transform: booleanAttribute }) allowOffline = true;

    @Input({ transform: booleanAttribute }) disabled = false;

    protected types?: FiletypeList;
    protected typesText = '';
    protected sizeLimit = -1;
    protected readableSizeLimit = '';

    /** Bytes. 0 without a limit, or until it was read. */
    private courseLimit = 0;

    /** Where chosen files are until the form ends. */
    private folder = CoreFileProvider.TMPFOLDER;
    private restored?: Promise<void>;
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly destroyRef = inject(DestroyRef);

    constructor() {
        CoreDirectivesRegistry.register(this.element, this);
    }

    ngOnInit(): void {
        this.keepSession();
        void this.readCourseLimit();
        if (this.draftId) {
            this.folder = getDraftFolder(`${this.component}/${this.componentId}/${this.draftId}`);
            this.restored = this.restore(this.followForm());
        }
    }

    ngOnChanges(): void {
        this.types = CoreFileUploader.prepareFiletypeList(this.acceptedTypes);
        this.typesText = this.types?.info.map(describeType).join(', ') ?? '';
        this.updateSizeLimit();
    }

    protected isLocal(file: FileItem): file is FileEntry {
        return valueIsFileEntry(file);
    }

    canAdd(): boolean {
        return !this.disabled && (this.maxFiles < 0 || this.files.length < this.maxFiles);
    }

    /** Adds a file that the page was given, such as a picture that was pasted. Rejects when the form takes no such file. */
    async addChosen(chosen: File): Promise<void> {
        const { allowOffline, sizeLimit, types } = this;
        const copy = CoreFileUploaderHelper.uploadChosenFile(chosen, sizeLimit, false, allowOffline, types?.mimetypes);

        await this.addCopy((await copy) as FileEntry);
    }

    protected async add(): Promise<void> {
        const { allowOffline, sizeLimit, types } = this;

        await this.addCopy(
            await CoreFileUploaderHelper.selectFile(sizeLimit, undefined, types?.mimetypes, allowOffline),
        );
    }

    protected async removeOnline(file: FileItem): Promise<void> {
        await CoreDomUtils.showDeleteConfirm('core.confirmdeletefile');
        this.remove(file);
    }

    protected rename(file: FileItem, renamed: FileEntry): void {
        this.update(this.files.map(other => (other === file ? renamed : other)));
    }

    protected remove(file: FileItem): void {
        this.update(this.files.filter(other => other !== file));
        // What an unsent item has stored stays until the form is saved.
        CoreFileUploader.clearTmpFiles([file]);
    }

    private async readCourseLimit(): Promise<void> {
        const course = this.courseId && (await ignoreErrors(CoreCourses.getCourseByField('id', this.courseId)));

        this.courseLimit = (course && course.maxbytes) || 0;
        this.updateSizeLimit();
    }

    private updateSizeLimit(): void {
        const { courseLimit, maxSize } = this;
        const own = courseLimit && maxSize > 0 ? Math.min(courseLimit, maxSize) : maxSize || courseLimit;

        this.sizeLimit = own || CoreSites.getCurrentSite()?.getInfo()?.usermaxuploadfilesize || -1;
        this.readableSizeLimit = this.sizeLimit > 0 ? CoreTextUtils.bytesToSize(this.sizeLimit, 0) : '';
    }

    private async addCopy(file: FileEntry): Promise<void> {
        await this.restored;
        const kept = await this.keep(file);
        // Others may have come meanwhile.
        this.update([...this.files, kept]);
    }

    private update(files: FileItem[]): void {
        this.files = files;
        this.keepSession();
        this.filesChange.emit(files);
    }

    private keepSession(): void {
        if (this.component && this.sessionId !== undefined) {
            CoreFileSession.setFiles(this.component, this.sessionId, [...this.files]);
        }
    }

    private followForm(): SentFiles {
        const siteId = CoreSites.getCurrentSiteId();
        const sentFiles = new SentFiles(this.folder, siteId);
        const isOwn = (form: HTMLElement): boolean => form === this.element.closest('form');
        const listeners = [
            CoreEvents.on('form_sending', ({ form, drafts }) => isOwn(form) && drafts.push(sentFiles), siteId),
            CoreEvents.on(CoreEvents.FORM_ACTION, ({ form }) => isOwn(form) && void sentFiles.clear(), siteId),
        ];
        this.destroyRef.onDestroy(() => listeners.forEach(listener => listener.off()));

        return sentFiles;
    }

    private async restore(sentFiles: SentFiles): Promise<void> {
        await sentFiles.clear();
        const kept = await ignoreErrors(CoreFileUploader.getStoredFiles(this.folder), []);
        // The form may only have moved to another place of its page.
        const known = new Set(this.files.map(file => this.isLocal(file) && file.toURL()));
        const missing = kept.filter(file => !known.has(file.toURL()));

        for (const file of missing) {
            const isSaved = await this.isInForm(file);

            if (isSaved) {
                CoreFileUploader.clearTmpFiles([file]);
            } else {
                this.update([...this.files, await this.keep(file)]);
            }
        }
    }

    /**
     * The app may have closed right after the form was saved, before its copies were gone. A file that is older than the copy was
     * to be replaced by it.
     */
    private async isInForm(file: FileEntry): Promise<boolean> {
        const same = this.files.find(other => getKey(other) === getKey(file));
        const size = same && (await ignoreErrors(CoreFileHelper.getFileSize(same)));

        return (
            size !== undefined &&
            size === (await CoreFileHelper.getFileSize(file)) &&
            (await getTime(same!)) >= (await getTime(file))
        );
    }

    /** Two files of the same name would be one on the site, so a name that is taken changes. */
    private async keep(file: FileEntry): Promise<FileEntry> {
        const isTaken = this.files.some(other => getKey(other) === getKey(file));
        const isKept = !this.draftId || file.fullPath.includes(`${this.folder}/`);
        if (!isTaken && isKept) {
            return file;
        }

        const copies = await ignoreErrors(CoreFile.getDirectoryContents(this.folder), []);
        const usedNames = Object.fromEntries([...this.files, ...copies].map(other => [getKey(other), true]));
        const name = CoreFile.calculateUniqueName(usedNames, file.name);

        return (await CoreFile.moveFile(file.toURL(), `${this.folder}/${name}`)) as FileEntry;
    }
}

/** Nobody reads the eighty extensions that pictures have. */
function describeType({ name, extlist }: FiletypeList['info'][number]): string {
    return name && extlist.split(' ').length > MAX_EXTENSIONS ? name : `${name ?? ''} ${extlist}`.trim();
}

/** In seconds of the site. */
async function getTime(file: FileItem): Promise<number> {
    if (!valueIsFileEntry(file)) {
        return CoreFileHelper.getFileTimemodified(file);
    }

    const { modificationTime } = await CoreFile.getMetadata(file);

    return Math.floor((modificationTime.getTime() + CoreTimeUtils.now() - Date.now()) / 1000);
}

function getKey(file: { name: string } | { filename?: string }): string {
    return (('name' in file ? file.name : file.filename) ?? '').toLowerCase();
}

/*
 * Describes, at the type level only, the call signatures of the app's file-related services: draft
 * storage, local file system access, uploads, the per-site file pool, mimetypes, plugin file
 * handling and shared files. Because the imports are type-only and the rest is an interface,
 * nothing here exists at run time; it only lets calls made through a service name be checked.
 * Values flow between the groups: entries read through CoreFile go into the uploaders, remote file
 * descriptions go into CoreFilepool, and mimetype lists narrow what can be picked. A method
 * returning a Promise has to be awaited before its result is tested, while the others answer
 * immediately.
 */
import type { KnownDelegate } from './bases';
import type { CoreCaptureError } from '@core/classes/errors/captureerror';
import type { CoreError } from '@core/classes/errors/error';
import type { CoreSite } from '@core/classes/site/site';
import type { DownloadStatus } from '@core/constants';
import type { EditorDraftRow } from '@core/features/editor/services/database/editor';
import type {
    DraftFileReference,
    OfflineFilesSummary,
    UploadOptions,
    UploadWatch,
} from '@core/features/fileuploader/services/fileuploader';
import type { UploadHandler } from '@core/features/fileuploader/services/fileuploader-delegate';
import type { FiletypeList } from '@core/features/fileuploader/services/fileuploader/file-types';
import type { ChosenFile } from '@core/native/file-chooser';
import type { DirectoryEntry, EntryMetadata, FileEntry, FileSystemEntry } from '@core/native/file-system';
import type { CaptureOptions, CapturedMedia } from '@core/native/media-capture';
import type { ZipProgress } from '@core/native/zip';
import type {
    FileComponentLink,
    FilepoolFileRow,
    FilepoolLinkRow,
    FilepoolQueueEntry,
    PackageStatusRow,
} from '@core/services/database/filepool';
import type { WriteProgress } from '@core/services/file';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import type { FileReadFormat } from '@core/services/file/read';
import type { FilepoolFileOptions, FilepoolOnProgress } from '@core/services/filepool/downloads';
import type { FileActionEventData } from '@core/services/filepool/events';
import type { QueueDeferred } from '@core/services/filepool/queue';
import type { DownloadSizeInfo, PluginFileHandler } from '@core/services/plugin-file-delegate';
import type { CoreIonLoadingElement } from '@core/services/utils/dom/loading';
import type { EmbeddableFile, MimetypeGroupInfo } from '@core/services/utils/mimetype';
import type { OpenFileOptions } from '@core/services/utils/utils/files';
import type { WSUploadResult } from '@core/services/ws/types';

/**
 * Each key is a service name and its value lists the methods that can be called on that service.
 * The signatures are written out by hand instead of being derived from classes, so a change to a
 * parameter list or return type has to be repeated here for callers to be checked against it.
 */
export interface KnownFiles {
    /**
     * A draft is addressed by contextLevel, contextInstanceId, elementId and the optional
     * extraParams, within a site. The same values have to be given when saving, resuming and
     * deleting, or the calls refer to different drafts.
     */
    CoreEditorOffline: {
        /**
         * The result type has no undefined, so an absent draft can only show up as a rejection.
         * Compare resumeDraft, where undefined is an ordinary result that the caller has to
         * handle.
         */
        getDraft(
            contextLevel: string,
            contextInstanceId: number,
            elementId: string,
            extraParams?: { [x: string]: unknown },
            siteId?: string,
        ): Promise<EditorDraftRow>;
        /**
         * extraParams cannot be left out here, because the required pageInstance follows it; pass
         * undefined explicitly when there are none. In getDraft and deleteDraft the same argument
         * is simply optional.
         */
        resumeDraft(
            contextLevel: string,
            contextInstanceId: number,
            elementId: string,
            extraParams: { [x: string]: unknown } | undefined,
            pageInstance: string,
            originalContent?: string,
            siteId?: string,
        ): Promise<EditorDraftRow | undefined>;
        /**
         * draftText accepts null as well as undefined, so text taken from an editor that has no
         * value can be passed without converting it. It sits before originalContent and both are
         * strings, so swapping them would still compile.
         */
        saveDraft(
            contextLevel: string,
            contextInstanceId: number,
            elementId: string,
            extraParams: { [x: string]: unknown } | undefined,
            pageInstance: string,
            draftText?: string | null,
            originalContent?: string,
            siteId?: string,
        ): Promise<void>;
        deleteDraft(
            contextLevel: string,
            contextInstanceId: number,
            elementId: string,
            extraParams?: { [x: string]: unknown },
            siteId?: string,
        ): Promise<void>;
    };

    /**
     * Paths are plain strings throughout, so the compiler cannot tell a path relative to the base
     * folder from an absolute one. addBasePathIfNeeded and removeBasePath convert between the two
     * forms, and the External methods name their argument fullPath where they take a single file.
     */
    CoreFile: {
        init(): Promise<void>;
        isAvailable(): boolean;
        setHTMLBasePath(path: string): void;
        usesHTMLAPI(): boolean;
        getBasePath(): Promise<string>;
        /**
         * Being synchronous, this cannot wait for init() or any other pending work, unlike
         * getBasePath. Prefer the Promise version wherever the caller is able to await.
         */
        getBasePathInstant(): string;
        getBasePathToDownload(): Promise<string>;
        getSiteFolder(siteId: string): string;
        removeBasePath(path: string): string;
        addBasePathIfNeeded(path: string): string;
        isPathInAppFolder(path: string): boolean;
        isFileInAppFolder(path: string): boolean;
        getFileAndDirectoryFromPath(path: string): { directory: string; name: string };
        /**
         * Takes either a real entry or a plain object whose filename is optional, which is why the
         * result may be undefined. Check it before using it as a key or as part of a path.
         */
        getFileName(file: FileEntry | { filename?: string }): string | undefined;
        getFile(path: string): Promise<FileEntry>;
        getDir(path: string): Promise<DirectoryEntry>;
        getExternalFile(fullPath: string): Promise<FileEntry>;
        /**
         * Turns an entry into a browser File. A File is also a Blob, so the result can go straight
         * into readFileData or writeFileDataInFile.
         */
        getFileObjectFromFileEntry(entry: FileEntry): Promise<File>;
        getMetadata(entry: FileSystemEntry): Promise<EntryMetadata>;
        /**
         * A type guard: inside a true branch the compiler treats the entry as a DirectoryEntry. It
         * is useful on the items from getDirectoryContents, which are typed as general file system
         * entries.
         */
        isDirectoryEntry(entry: FileSystemEntry): entry is DirectoryEntry;
        /**
         * failIfExists comes before base, so creating a folder under another base while keeping
         * the default behaviour means passing undefined in the second position. createFile has the
         * same order.
         */
        createDir(path: string, failIfExists?: boolean, base?: string): Promise<DirectoryEntry>;
        createFile(path: string, failIfExists?: boolean, base?: string): Promise<FileEntry>;
        getDirectoryContents(path: string): Promise<FileSystemEntry[]>;
        removeDir(path: string): Promise<void>;
        removeFile(path: string): Promise<void>;
        removeFileByFileEntry(entry: FileSystemEntry): Promise<void>;
        removeExternalFile(fullPath: string): Promise<void>;
        clearTmpFolder(): Promise<void>;
        /**
         * The list may mix real entries with plain objects, the same two shapes getFileName
         * accepts. Since filename is optional, an item without a name is legal input.
         */
        removeUnusedFiles(folderPath: string, files: (FileEntry | { filename?: string })[]): Promise<void>;
        getSize(entry: FileSystemEntry): Promise<number>;
        getDirectorySize(path: string): Promise<number>;
        getFileSize(path: string): Promise<number>;
        calculateFreeSpace(): Promise<number>;
        /**
         * The overloads tie the result type to the format argument: with no format, or FORMATTEXT,
         * the content is a string, and with FORMATARRAYBUFFER it is an ArrayBuffer. The format has
         * to be known at compile time; a variable typed as the whole FileReadFormat enum matches
         * none of these overloads.
         */
        readFile(path: string, format?: FileReadFormat.FORMATTEXT, folder?: string): Promise<string>;
        readFile(path: string, format: FileReadFormat.FORMATARRAYBUFFER, folder?: string): Promise<ArrayBuffer>;
        readFile(
            path: string,
            format: FileReadFormat.FORMATDATAURL | FileReadFormat.FORMATBINARYSTRING,
            folder?: string,
        ): Promise<string>;
        /**
         * T is only the caller's statement about the parsed content and nothing in the signature
         * verifies it. Without a type argument the result is unknown, which forces a check before
         * its properties are read.
         */
        readFile<T = unknown>(path: string, format: FileReadFormat.FORMATJSON, folder?: string): Promise<T>;
        /**
         * Unlike readFile, there is a single signature for all formats, so the result is unknown
         * and has to be narrowed or cast according to the format that was requested.
         */
        readFileData(file: Blob, format?: FileReadFormat): Promise<unknown>;
        writeFile(path: string, data: string | Blob | ArrayBuffer, append?: boolean): Promise<FileEntry>;
        /**
         * onProgress comes before offset and append, so a caller that wants to append without
         * reporting progress has to fill both earlier positions, as in (file, path, undefined, 0,
         * true).
         */
        writeFileDataInFile(
            file: Blob,
            path: string,
            onProgress?: ((progress: WriteProgress) => void) | undefined,
            offset?: number,
            append?: boolean,
        ): Promise<FileEntry>;
        replaceInFile(path: string, search: string | RegExp, newValue: string): Promise<void>;
        copyDir(from: string, to: string, destDirExists?: boolean): Promise<FileSystemEntry>;
        copyFile(from: string, to: string, destDirExists?: boolean): Promise<FileSystemEntry>;
        moveDir(from: string, to: string, destDirExists?: boolean): Promise<FileSystemEntry>;
        moveFile(from: string, to: string, destDirExists?: boolean): Promise<FileSystemEntry>;
        /**
         * The two flags span the same four cases as the methods above: (true, true) is copyDir,
         * (false, true) copyFile, (true, false) moveDir and (false, false) moveFile. Both are
         * booleans and adjacent, so swapping them compiles and turns a file copy into a directory
         * move. The named methods avoid that risk.
         */
        copyOrMoveFileOrDir(
            from: string,
            to: string,
            isDir: boolean,
            copy: boolean,
            destDirExists?: boolean,
        ): Promise<FileSystemEntry>;
        copyExternalFile(from: string, to: string): Promise<FileEntry>;
        moveExternalFile(from: string, to: string): Promise<FileEntry>;
        /**
         * With copy set to true this corresponds to copyExternalFile, with false to
         * moveExternalFile. There is no directory flag, and the result is a FileEntry instead of a
         * general entry.
         */
        copyOrMoveExternalFile(from: string, to: string, copy: boolean): Promise<FileEntry>;
        unzipFile(
            path: string,
            destFolder?: string,
            onProgress?: ((progress: ZipProgress) => void) | undefined,
            recreateDir?: boolean,
        ): Promise<void>;
        /**
         * Asynchronous and given a folder, whereas calculateUniqueName is synchronous and works
         * from a record of names the caller already holds. The values of that record are typed
         * unknown, so only its keys carry meaning.
         */
        getUniqueNameInFolder(folderPath: string, fileName: string, defaultExtension?: string): Promise<string>;
        calculateUniqueName(usedNames: Record<string, unknown>, name: string): string;
        getWWWPath(): string;
        getWWWAbsolutePath(): string;
        convertFileSrc(src: string): string;
        unconvertFileSrc(src: string): string;
    };

    /**
     * Works on remote file descriptions and, for sizes and names, on local entries too. Download
     * state and modification time can be passed in by a caller that already knows them.
     */
    CoreFileHelper: {
        getFileUrl(file: RemoteFileInfo): string;
        getFileTimemodified(file: RemoteFileInfo): number;
        isStateDownloaded(state: string): boolean;
        /**
         * component has to be supplied even when there is none, by passing undefined; only the
         * arguments after it can be omitted.
         */
        downloadAndOpenFile(
            file: RemoteFileInfo,
            component: string | undefined,
            componentId?: string | number,
            state?: string,
            onProgress?: FilepoolOnProgress,
            siteId?: string,
            options?: OpenFileOptions,
        ): Promise<void>;
        /**
         * The resolved value may be undefined, while downloadFile resolves to a string. Code moved
         * from one to the other therefore needs a check before it uses the path or URL.
         */
        downloadFileIfNeeded(
            file: RemoteFileInfo,
            fileUrl: string,
            component?: string,
            componentId?: string | number,
            timemodified?: number,
            state?: string,
            onProgress?: FilepoolOnProgress,
            siteId?: string,
            options?: OpenFileOptions,
        ): Promise<string | undefined>;
        downloadFile(
            fileUrl: string,
            component?: string,
            componentId?: string | number,
            timemodified?: number,
            onProgress?: FilepoolOnProgress,
            file?: RemoteFileInfo,
            siteId?: string,
        ): Promise<string>;
        shouldOpenInBrowser(file: RemoteFileInfo): boolean;
        getTotalFilesSize(files: (FileEntry | RemoteFileInfo)[]): Promise<number>;
        getFileSize(file: FileEntry | RemoteFileInfo): Promise<number>;
        isOpenableInApp(file: { filename?: string; name?: string }): boolean;
        /**
         * There is no boolean result, so a user's refusal can only reach the caller as a
         * rejection. Statements after the await run when the promise resolves.
         */
        showConfirmOpenUnsupportedFile(
            onlyDownload?: boolean,
            file?: { filename?: string; name?: string },
        ): Promise<void>;
        isFileTypeExcludedInApp(extension: string): boolean;
        getFilenameFromPath(file: FileEntry | RemoteFileInfo): string | undefined;
        defaultIsOpenWithPicker(): boolean;
    };

    /**
     * Synchronous storage of file lists, addressed by component, id and an optional site. Use the
     * same three values for reading, replacing and clearing a list. getFiles is typed to return an
     * array, so callers need no undefined check.
     */
    CoreFileSession: {
        getFiles(component: string, id: string | number, siteId?: string): FileItem[];
        setFiles(component: string, id: string | number, files: FileItem[], siteId?: string): void;
        clearFiles(component: string, id: string | number, siteId?: string): void;
    };

    /**
     * Covers uploading, draft area clean-up, keeping files for a later upload, and media capture.
     * siteId is optional in these methods and, where present, comes last or just before a watch
     * object.
     */
    CoreFileUploader: {
        uploadFile(
            uri: string,
            options?: UploadOptions,
            onProgress?: ((event: ProgressEvent<EventTarget>) => void) | undefined,
            siteId?: string,
        ): Promise<WSUploadResult>;
        uploadFiles(itemId: number, files: readonly FileItem[], siteId?: string): Promise<void>;
        /**
         * itemId is optional and the promise resolves to a number, so a caller can start without
         * an item and use the number it gets back. uploadFiles instead requires the itemId up
         * front and resolves to nothing.
         */
        uploadOrReuploadFile(
            file: FileItem,
            itemId?: number,
            component?: string,
            componentId?: string | number,
            siteId?: string,
        ): Promise<number>;
        uploadOrReuploadFiles(
            files: readonly FileItem[],
            component?: string,
            componentId?: string | number,
            siteId?: string,
            watch?: UploadWatch,
        ): Promise<number>;
        /**
         * Synchronous comparison of the original list with the current one. Its result has the
         * type deleteDraftFiles expects as its second argument, so the two can be chained once a
         * draft id is known.
         */
        getFilesToDelete(
            originalFiles: readonly RemoteFileInfo[],
            currentFiles?: readonly FileItem[],
        ): DraftFileReference[];
        deleteDraftFiles(draftId: number, files: DraftFileReference[], siteId?: string): Promise<unknown>;
        /**
         * Takes a site id and answers through a Promise, so forgetting the await makes a condition
         * true every time, because a Promise object is truthy. canDeleteDraftFilesInSite gives a
         * direct boolean when the CoreSite object is already at hand.
         */
        canDeleteDraftFiles(siteId?: string): Promise<boolean>;
        canDeleteDraftFilesInSite(site: CoreSite): boolean;
        /**
         * The summary returned here is what getStoredFilesFromOfflineFilesObject takes to rebuild
         * the list, together with a folder path. Keep both: the summary alone does not tell that
         * method where to look. getStoredFiles needs just the folder, but yields local entries
         * only.
         */
        storeFilesToUpload(folderPath: string, files: readonly FileItem[]): Promise<OfflineFilesSummary>;
        getStoredFiles(folderPath: string): Promise<FileEntry[]>;
        getStoredFilesFromOfflineFilesObject(filesObject: OfflineFilesSummary, folderPath: string): Promise<FileItem[]>;
        clearTmpFiles(files: readonly FileItem[]): void;
        areFileListDifferent(a?: readonly FileItem[], b?: readonly FileItem[]): boolean;
        /**
         * Resolves to an array of captures, as captureVideo does, while captureAudioInApp resolves
         * to a single one. Code that switches between the two has to unwrap or wrap the value.
         */
        captureAudio(): Promise<CapturedMedia[]>;
        captureAudioInApp(): Promise<CapturedMedia>;
        captureVideo(options: CaptureOptions): Promise<CapturedMedia[]>;
        /**
         * Builds the options object that uploadFile takes as its second argument. The first
         * position still has to be filled although its name starts with an underscore.
         */
        getFileUploadOptions(
            _uri: string,
            name: string,
            mimetype?: string,
            deleteAfterUpload?: boolean,
            fileArea?: string,
            itemId?: number,
        ): UploadOptions;
        getCameraUploadOptions(uri: string, isFromAlbum?: boolean): UploadOptions;
        getMediaUploadOptions(mediaFile: CapturedMedia): UploadOptions;
        /**
         * Despite its prefix this gives a string or undefined, not a boolean, so comparing the
         * result with true does not compile. Undefined is the case without a message.
         */
        isInvalidMimetype(mimetypes?: readonly string[], path?: string, mimetype?: string): string | undefined;
        prepareFiletypeList(filetypeList?: string): FiletypeList | undefined;
    };

    /**
     * The intersection adds getHandlers to whatever KnownDelegate declares, so the members shared
     * by delegates stay defined in one place.
     */
    CoreFileUploaderDelegate: KnownDelegate & {
        getHandlers(mimetypes?: readonly string[]): UploadHandler[];
    };

    /**
     * Several methods resolve to either a FileEntry or a WSUploadResult, matching their optional
     * upload flag. The type does not link the flag to the result, so the caller has to narrow the
     * union itself. fileUploaded accepts both shapes.
     */
    CoreFileUploaderHelper: {
        /**
         * All arguments are optional and the result is always typed as an upload result, so no
         * narrowing is needed. chooseAndUploadFile requires maxSize and may give a local entry
         * instead.
         */
        selectAndUploadFile(maxSize?: number, title?: string, mimetypes?: readonly string[]): Promise<WSUploadResult>;
        fileUploaded(result: FileEntry | WSUploadResult): void;
        chooseAndUploadFile(
            maxSize: number,
            upload?: boolean,
            _allowOffline?: boolean,
            mimetypes?: readonly string[],
        ): Promise<FileEntry | WSUploadResult>;
        uploadAudioOrVideo(
            isAudio: boolean,
            maxSize: number,
            upload?: boolean,
            mimetypes?: readonly string[],
        ): Promise<FileEntry | WSUploadResult>;
        uploadFileEntry(
            fileEntry: FileEntry,
            deleteAfter: boolean,
            maxSize?: number,
            upload?: boolean,
            allowOffline?: boolean,
            name?: string,
        ): Promise<FileEntry | WSUploadResult>;
        uploadFileObject(
            file: File,
            maxSize?: number,
            upload?: boolean,
            allowOffline?: boolean,
            name?: string,
        ): Promise<FileEntry | WSUploadResult>;
        copyAndUploadFile(file: File, upload?: boolean, name?: string): Promise<FileEntry | WSUploadResult>;
        copyToTmpFolder(
            path: string,
            shouldDelete: boolean,
            maxSize?: number,
            defaultExt?: string,
            options?: UploadOptions,
        ): Promise<FileEntry>;
        /**
         * The parameter order differs from CoreFileUploader.uploadFile: here maxSize and checkSize
         * come before the options, and the options are required. There is also no progress
         * callback in this signature.
         */
        uploadFile(
            path: string,
            maxSize: number,
            checkSize: boolean,
            options: UploadOptions,
            siteId?: string,
        ): Promise<WSUploadResult>;
        uploadGenericFile(
            uri: string,
            name: string,
            mimetype: string | undefined,
            deleteAfterUpload?: boolean,
            siteId?: string,
        ): Promise<WSUploadResult>;
        showConfirmAndUploadInSite(fileEntry: FileEntry, deleteAfterUpload?: boolean, siteId?: string): Promise<void>;
        /**
         * Resolves to nothing, so continuing past the await is the only sign of consent and a
         * refusal has to arrive as a rejection. The two thresholds are adjacent numbers, and
         * swapping them would not be caught by the compiler.
         */
        confirmUploadFile(
            size: number,
            alwaysConfirm?: boolean,
            allowOffline?: boolean,
            wifiThreshold?: number,
            limitedThreshold?: number,
        ): Promise<void>;
        /**
         * Returns the error instead of throwing it, so the caller has to throw or reject with it.
         * treatImageError works the same way.
         */
        createMaxBytesError(maxSize: number, fileName: string): CoreError;
        /**
         * The never return type means that control does not come back: the call ends by throwing.
         * Code placed after it is not reached, unlike with treatImageError, where the caller
         * decides what to do with the error.
         */
        treatCaptureError(error: CoreCaptureError | undefined, defaultMessage: string): never;
        treatImageError(error: unknown, defaultMessage: string): CoreError;
        getChosenFileNameFromPath({ uri, mediaType }: Pick<ChosenFile, 'uri' | 'mediaType'>): string | undefined;
        /**
         * The progress fields are all optional, so a browser ProgressEvent fits as it is, and so
         * does a partial object. Of the modal only updateText is required, which lets a small
         * substitute be passed.
         */
        showProgressModal(
            modal: Pick<CoreIonLoadingElement, 'updateText'>,
            key: string,
            progress?: { lengthComputable?: boolean; loaded?: number; total?: number },
        ): void;
    };

    /**
     * Tracks downloaded files, the download queue, links from files to components, and package
     * status, separately for each site. Files are identified by a fileId or by their URL, and
     * getFileIdByUrl leads from the second to the first. Many methods exist in both forms, and
     * both ids are strings, so the compiler cannot notice a URL given as a fileId.
     */
    CoreFilepool: {
        initializeDatabase(): Promise<void>;
        initialize(): void;
        getFileIdByUrl(fileUrl: string): string;
        guessFilenameFromUrl(fileUrl: string): string;
        addHashToFilename(url: string, filename: string): string;
        getPluginFileArgs(url: string): string[] | undefined;
        getRevisionFromUrl(url: string): number;
        getRevisionFromFileList(files: RemoteFileInfo[]): number;
        removeRevisionFromUrl(url: string): string;
        /**
         * Accepts a missing or null id and always yields a string or number, so callers need no
         * special case for components without an instance id.
         */
        fixComponentId(componentId?: string | number | null): string | number;
        fixPluginfileURL(siteId: string, fileUrl: string, timemodified?: number): Promise<RemoteFileInfo>;
        getFilepoolFolderPath(siteId: string): string;
        getFilePath(siteId: string, fileId: string, extension?: string): Promise<string>;
        getFilePathByUrl(siteId: string, fileUrl: string): Promise<string>;
        /**
         * Gives the stored row, not a boolean. The type leaves no room for undefined, so a file
         * that is not in the pool can only be reported by a rejection; handle it with a catch
         * instead of testing the value. hasFileInQueue follows the same pattern.
         */
        hasFileInPool(siteId: string, fileId: string): Promise<FilepoolFileRow>;
        getInternalUrlById(siteId: string, fileId: string): Promise<string>;
        getInternalSrcById(siteId: string, fileId: string): Promise<string>;
        getInternalUrlByUrl(siteId: string, fileUrl: string): Promise<string>;
        getInternalUrlByPath(filePath: string): Promise<string>;
        getDirectoryUrlByUrl(siteId: string, fileUrl: string): Promise<string>;
        /**
         * The site comes second here, after the entry, unlike the neighbouring methods that start
         * with siteId. It resolves to nothing, so any outcome has to be found in the entry or in
         * storage.
         */
        fillExtensionInFile(entry: FilepoolFileRow, siteId: string): Promise<void>;
        isFileOutdated(row: FilepoolFileRow, revision?: number, timemodified?: number): boolean;
        getFileStateByUrl(
            siteId: string,
            fileUrl: string,
            timemodified?: number,
            filePath?: string,
            revision?: number,
        ): Promise<DownloadStatus>;
        isFileDownloadable(
            siteId: string,
            fileUrl: string,
            timemodified?: number,
            filePath?: string,
            revision?: number,
        ): Promise<boolean>;
        isFileDownloadingByUrl(siteId: string, fileUrl: string): Promise<boolean>;
        checkQueueProcessing(): void;
        processQueue(): Promise<void>;
        processImportantQueueItem(): Promise<void>;
        processQueueItem(item: FilepoolQueueEntry): Promise<void>;
        /**
         * priority, revision and timemodified are three numbers in a row, so a wrong order
         * compiles without complaint. This variant needs a fileId and both version numbers;
         * addToQueueByUrl takes the URL and leaves them optional.
         */
        addToQueue(
            siteId: string,
            fileId: string,
            url: string,
            priority: number,
            revision: number,
            timemodified: number,
            filePath?: string,
            onProgress?: FilepoolOnProgress,
            options?: FilepoolFileOptions,
            link?: FileComponentLink,
        ): Promise<void>;
        hasFileInQueue(siteId: string, fileId: string): Promise<FilepoolQueueEntry>;
        /**
         * Synchronous and possibly undefined. The create flag comes before onProgress, so
         * attaching a progress callback means stating a value, or undefined, for create as well.
         */
        getQueueDeferred(
            siteId: string,
            fileId: string,
            create?: boolean,
            onProgress?: FilepoolOnProgress,
        ): QueueDeferred | undefined;
        /**
         * Check for undefined before awaiting: awaiting undefined completes at once and would look
         * like a finished download.
         */
        getQueuePromise(
            siteId: string,
            fileId: string,
            create?: boolean,
            onProgress?: FilepoolOnProgress,
        ): Promise<void> | undefined;
        treatQueueDeferred(siteId: string, fileId: string, resolve: boolean, error?: string): void;
        /**
         * Only the first two of the eleven arguments are required. Setting just the priority,
         * which is the eighth, takes five undefined placeholders in positions three to seven.
         */
        addToQueueByUrl(
            siteId: string,
            fileUrl: string,
            component?: string,
            componentId?: string | number,
            timemodified?: number,
            filePath?: string,
            onProgress?: FilepoolOnProgress,
            priority?: number,
            options?: FilepoolFileOptions,
            revision?: number,
            alreadyFixed?: boolean,
        ): Promise<void>;
        /**
         * ignoreStale is the third argument here, and onProgress comes before filePath, whereas
         * addToQueueByUrl has no ignoreStale and puts filePath first. Argument lists cannot be
         * copied from one call to the other.
         */
        downloadUrl(
            siteId: string,
            fileUrl: string,
            ignoreStale?: boolean,
            component?: string,
            componentId?: string | number,
            timemodified?: number,
            onProgress?: FilepoolOnProgress,
            filePath?: string,
            options?: FilepoolFileOptions,
            revision?: number,
        ): Promise<string>;
        getFileDownloadId(fileUrl: string, filePath: string): string;
        shouldDownload(size: number): boolean;
        addToQueueIfNeeded(
            siteId: string,
            fileUrl: string,
            component?: string,
            componentId?: string | number,
            timemodified?: number,
            checkSize?: boolean,
            downloadUnknown?: boolean,
            options?: FilepoolFileOptions,
            revision?: number,
        ): Promise<void>;
        /**
         * prefetch and ignoreStale are adjacent booleans, so swapping them goes unnoticed by the
         * compiler. downloadOrPrefetchPackage has no ignoreStale: there the component follows
         * prefetch directly and is required.
         */
        downloadOrPrefetchFiles(
            siteId: string,
            files: RemoteFileInfo[],
            prefetch: boolean,
            ignoreStale?: boolean,
            component?: string,
            componentId?: string | number,
            dirPath?: string,
        ): Promise<void>;
        addFilesToQueue(
            siteId: string,
            files: RemoteFileInfo[],
            component?: string,
            componentId?: string | number,
        ): Promise<void>;
        /**
         * Has the same parameters and result type as getUrlByUrl, so using one in place of the
         * other compiles. Their options must also satisfy RemoteFileInfo, which is stricter than
         * the plain FilepoolFileOptions of addToQueueIfNeeded.
         */
        getSrcByUrl(
            siteId: string,
            fileUrl: string,
            component?: string,
            componentId?: string | number,
            timemodified?: number,
            checkSize?: boolean,
            downloadUnknown?: boolean,
            options?: (RemoteFileInfo & FilepoolFileOptions) | undefined,
            revision?: number,
        ): Promise<string>;
        getUrlByUrl(
            siteId: string,
            fileUrl: string,
            component?: string,
            componentId?: string | number,
            timemodified?: number,
            checkSize?: boolean,
            downloadUnknown?: boolean,
            options?: (RemoteFileInfo & FilepoolFileOptions) | undefined,
            revision?: number,
        ): Promise<string>;
        shouldDownloadFileBeforeOpen(url: string, size: number, options?: OpenFileOptions): Promise<boolean>;
        /**
         * Reports its decision by settling and not by a value, while shouldDownloadFileBeforeOpen
         * resolves to a boolean. An await on this one belongs in a try block, not in a condition.
         */
        shouldDownloadBeforeOpen(url: string, size: number): Promise<void>;
        extractDownloadableFilesFromHtml(html: string): string[];
        /**
         * Wraps the result as RemoteFileInfo objects, the type that addFilesToQueue and
         * downloadOrPrefetchFiles take. Use the plain variant when only the URLs are needed.
         */
        extractDownloadableFilesFromHtmlAsFakeFileObjects(html: string): RemoteFileInfo[];
        treatCSSCode(
            siteId: string,
            fileUrl: string,
            cssCode: string,
            component?: string,
            componentId?: string | number,
            revision?: number,
        ): Promise<string>;
        addFileLink(siteId: string, fileId: string, component: string, componentId?: string | number): Promise<void>;
        addFileLinkByUrl(
            siteId: string,
            fileUrl: string,
            component: string,
            componentId?: string | number,
        ): Promise<void>;
        addFileLinks(siteId: string, fileId: string, links: FileComponentLink[]): Promise<void>;
        getFileLinks(siteId: string, fileId: string): Promise<FilepoolLinkRow[]>;
        /**
         * siteId may be undefined but must still be passed, because the required component follows
         * it. invalidateFilesByComponent does the same.
         */
        getComponentFiles(
            siteId: string | undefined,
            component: string,
            componentId?: string | number,
        ): Promise<FilepoolLinkRow[]>;
        /**
         * Resolves to no value, so the answer lies in whether the promise resolves or rejects.
         */
        componentHasFiles(siteId: string, component: string, componentId?: string | number): Promise<void>;
        getFilesByComponent(
            siteId: string,
            component: string,
            componentId?: string | number,
        ): Promise<FilepoolFileRow[]>;
        getFilesSizeByComponent(siteId: string, component: string, componentId?: string | number): Promise<number>;
        getFileEventName(siteId: string, fileId: string): string;
        getFileEventNameByUrl(siteId: string, fileUrl: string): Promise<string>;
        /**
         * Needs only the success flag and an action, and the action is widened to any string, so a
         * caller does not have to build complete event data.
         */
        isFileEventDownloadedOrDeleted(data: Pick<FileActionEventData, 'success'> & { action: string }): boolean;
        notifyFileDownloading(siteId: string, fileId: string, links: FileComponentLink[]): void;
        notifyFileDownloaded(siteId: string, fileId: string, links: FileComponentLink[]): void;
        notifyFileDownloadError(siteId: string, fileId: string, links: FileComponentLink[]): void;
        notifyFileDeleted(siteId: string, fileId: string, links: FileComponentLink[]): void;
        notifyFileOutdated(siteId: string, fileId: string, links: FileComponentLink[]): void;
        notifyFileActionToComponents(siteId: string, data: FileActionEventData, links: FileComponentLink[]): void;
        removeFileById(siteId: string, fileId: string): Promise<void>;
        removeFileByUrl(siteId: string, fileUrl: string): Promise<void>;
        removeFilesByComponent(siteId: string, component: string, componentId?: string | number): Promise<void>;
        clearFilepool(siteId: string): Promise<void>;
        invalidateAllFiles(siteId: string, onlyUnknown?: boolean): Promise<void>;
        invalidateFileByUrl(siteId: string, fileUrl: string): Promise<void>;
        invalidateFilesByComponent(
            siteId: string | undefined,
            component: string,
            componentId?: string | number,
            onlyUnknown?: boolean,
        ): Promise<void>;
        getPackageId(component: string, componentId: string | number): string;
        /**
         * The order is site, status, component, and all three are strings, so writing the
         * component before the status compiles but records the wrong thing.
         * triggerPackageStatusChanged uses the same order, while updatePackageDownloadTime has the
         * component second.
         */
        storePackageStatus(
            siteId: string,
            status: string,
            component: string,
            componentId?: string | number,
            extra?: string,
        ): Promise<void>;
        setPackagePreviousStatus(siteId: string, component: string, componentId?: string | number): Promise<string>;
        getPackageStatus(siteId: string, component: string, componentId?: string | number): Promise<DownloadStatus>;
        getPackagePreviousStatus(
            siteId: string,
            component: string,
            componentId?: string | number,
        ): Promise<DownloadStatus>;
        getPackageData(siteId: string, component: string, componentId?: string | number): Promise<PackageStatusRow>;
        getPackageExtra(siteId: string, component: string, componentId?: string | number): Promise<string | undefined>;
        updatePackageDownloadTime(
            siteId: string,
            component: string,
            componentId?: string | number,
            downloadTime?: number,
        ): Promise<void>;
        clearAllPackagesStatus(siteId: string): Promise<void>;
        triggerPackageStatusChanged(
            siteId: string,
            status: string,
            component: string,
            componentId?: string | number,
        ): void;
        /**
         * current may be undefined, so combining several packages can start without a status and
         * pass each result on as the next current value. For three packages that makes three
         * calls, the first with undefined.
         */
        determinePackagesStatus(current: string | undefined, packageStatus: string): DownloadStatus;
        downloadOrPrefetchPackage(
            siteId: string,
            files: RemoteFileInfo[],
            prefetch: boolean,
            component: string,
            componentId?: string | number,
            extra?: string,
            dirPath?: string,
        ): Promise<void>;
        /**
         * Not an async lookup: it returns undefined directly when it has no promise to give. Test
         * for that before awaiting, since awaiting undefined would pass for a completed download.
         */
        getPackageDownloadPromise(
            siteId: string,
            component: string,
            componentId?: string | number,
        ): Promise<void> | undefined;
        getPackageDirNameByUrl(fileUrl: string): string;
        getPackageDirUrlByUrl(siteId: string, fileUrl: string): Promise<string>;
    };

    /**
     * Everything here is synchronous, so it can be used in templates and comparisons without
     * awaiting. Lookups that may find nothing return undefined, and that has to be ruled out
     * before passing the value on, for example from getMimeType to getExtensions, which requires a
     * string.
     */
    CoreMimetypeUtils: {
        /**
         * The generic keeps the optionality of the argument: a string gives a string, and a value
         * that may be undefined stays possibly undefined. Callers with a known extension need no
         * extra check.
         */
        cleanExtension<T extends string | undefined>(extension: T): T;
        getMimeType(extension?: string): string | undefined;
        getExtensions(mimetype: string): string[];
        getExtension(mimetype?: string, url?: string): string | undefined;
        getFileExtension(filename: string): string | undefined;
        guessExtensionFromUrl(fileUrl: string): string | undefined;
        removeExtension(path: string): string;
        getMimetypeType(mimetype: string): string | undefined;
        getExtensionIconName(extension: string): string | undefined;
        getFileIconForType(type: string): string;
        getFileIcon(filename: string): string;
        getMimetypeIcon(mimetype: string): string;
        getFolderIcon(): string;
        /**
         * Returns nothing, so its effect is on stored group data. getGroupMimeInfo is the method
         * that hands information back.
         */
        fillGroupMimeInfo(group: string): void;
        /**
         * Without a field the whole group object is returned; the second overload, with a field
         * name, returns just a string list. The field is limited to the keys of MimetypeGroupInfo,
         * so a misspelled one does not compile.
         */
        getGroupMimeInfo(group: string): MimetypeGroupInfo;
        getGroupMimeInfo(group: string, field: keyof MimetypeGroupInfo): string[];
        isExtensionInGroup(extension: string | undefined, groups: readonly string[]): boolean;
        getTranslatedGroupName(group: string): string;
        getMimetypeDescription(
            file: string | FileEntry | { filename?: string; mimetype?: string },
            capitalise?: boolean,
        ): string;
        canBeEmbedded(extension?: string): boolean;
        getExtensionType(extension: string): string | undefined;
        getEmbeddedHtml(file: EmbeddableFile, path?: string, description?: string): string;
        isStreamedMimetype(mimetype?: string): boolean;
    };

    /**
     * Picks a handler for a file and asks it about revisions, download permission, the file to
     * fetch and its size. The args parameters are string lists like the one from
     * CoreFilepool.getPluginFileArgs, which may be undefined and has to be checked first.
     */
    CorePluginFileDelegate: KnownDelegate & {
        getHandlerForFile(file: RemoteFileInfo): PluginFileHandler | undefined;
        getComponentRevisionRegExp(args: string[]): RegExp | undefined;
        removeRevisionFromUrl(url: string, args: string[]): string;
        /**
         * Resolves to an object, which is truthy even when downloading is refused, so test its
         * downloadable field. CoreFilepool has a method of the same name that resolves to a plain
         * boolean.
         */
        isFileDownloadable(file: RemoteFileInfo, siteId?: string): Promise<{ downloadable: boolean; reason?: string }>;
        getDownloadableFile(file: RemoteFileInfo, siteId?: string): Promise<RemoteFileInfo>;
        /**
         * The handler is optional, so the result of getHandlerForFile can be passed on directly
         * even when it is undefined.
         */
        getHandlerDownloadableFile(
            file: RemoteFileInfo,
            handler?: PluginFileHandler,
            siteId?: string,
        ): Promise<RemoteFileInfo>;
        getDownloadableFilesFromHTML(container: HTMLElement): string[];
        treatDownloadedFile(
            fileUrl: string,
            file: FileEntry,
            siteId?: string,
            onProgress?: FilepoolOnProgress,
        ): Promise<void>;
        fileDeleted(fileUrl: string, path: string, siteId?: string): Promise<void>;
        /**
         * Undefined is a separate answer from 0, so a truthiness test would mix up an unknown size
         * with an empty file. Compare with undefined explicitly.
         */
        getFileSize(file: RemoteFileInfo, siteId?: string): Promise<number | undefined>;
        getFilesSize(files: RemoteFileInfo[], siteId?: string): Promise<DownloadSizeInfo>;
        getFilesDownloadSize(files: RemoteFileInfo[], siteId?: string): Promise<DownloadSizeInfo>;
    };

    /**
     * Keeps track of files handed to the app from outside and stores them per site. getFileId
     * gives the id that the three treated methods work with, so it has to be called on the entry
     * first.
     */
    CoreSharedFiles: {
        initializeDatabase(): Promise<void>;
        checkIOSNewFiles(): Promise<FileEntry | undefined>;
        deleteInboxFile(entry: FileEntry): Promise<void>;
        getFileId(entry: FileEntry): string;
        /**
         * Carries no boolean: the outcome is told by resolving or rejecting, so it cannot be used
         * directly as a condition.
         */
        isFileTreated(fileId: string): Promise<void>;
        markAsTreated(fileId: string): Promise<void>;
        unmarkAsTreated(fileId: string): Promise<void>;
        getSiteSharedFiles(siteId?: string, path?: string, mimetypes?: readonly string[]): Promise<FileSystemEntry[]>;
        getSiteSharedFilesDirPath(siteId?: string): string;
        /**
         * entry may be undefined, which lets the result of checkIOSNewFiles be passed without a
         * prior check. The result may be undefined too, so callers have to test it before using
         * the stored file.
         */
        storeFileInSite(
            entry: FileEntry | undefined,
            newName?: string,
            siteId?: string,
        ): Promise<FileEntry | undefined>;
    };

    /**
     * Adds the user-facing steps on top of CoreSharedFiles: asking for a name, choosing a site and
     * picking a file. isInbox is passed along these calls to tell where the file came from.
     */
    CoreSharedFilesHelper: {
        initialize(): void;
        searchIOSNewSharedFiles(path?: string): Promise<void>;
        storeSharedFileInSite(fileEntry: FileEntry, siteId?: string, isInbox?: boolean): Promise<void>;
        /**
         * Both names are strings in a fixed order, original first. The resolved string is the name
         * to go on with, and it fits the newName argument of CoreSharedFiles.storeFileInSite.
         */
        askRenameReplace(originalName: string, newName: string): Promise<string>;
        goToChooseSite(filePath: string, isInbox: boolean): Promise<void>;
        isChoosingSite(): boolean;
        /**
         * path and result are both optional and not tied to treated by the type, so check each one
         * before using it. result is the same union as in the uploader helper and has to be
         * narrowed to an entry or an upload result.
         */
        pickSharedFile(
            mimetypes?: readonly string[],
        ): Promise<{ treated: boolean; path?: string; result?: FileEntry | WSUploadResult }>;
        removeSharedFile(fileEntry: FileEntry, isInbox: boolean): Promise<void>;
    };
}

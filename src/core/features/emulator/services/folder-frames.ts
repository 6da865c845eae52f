import { inject, Injectable, NgZone } from '@angular/core';
import { CoreFileSystem } from '@core/native/file-system';
import { CoreFolderFrames, type FramedPage, type FrameRecord, type OpenFrame } from '@core/native/folder-frames';
import { FolderFrame, LAST_STORAGE_KEY } from '../classes/folder-frame';
import { FrameFiles } from '../classes/frame-files';
import { FrameRecords } from '../classes/frame-records';

/**
 * Pages may do in their frame what they like, but not lead the window of the app elsewhere. They get no windows of their own,
 * which would outlive the frame: `frames-origin/windows.js` shows theirs inside of it.
 */
const RIGHTS = 'allow-scripts allow-same-origin allow-forms allow-modals allow-downloads allow-pointer-lock';

/** The files of a course run on an origin of their own. Its service worker asks for them by messages. */
@Injectable({ providedIn: 'root' })
export class FolderFramesMock extends CoreFolderFrames {
    private readonly files = inject(CoreFileSystem);
    private readonly zone = inject(NgZone);
    private readonly records = new FrameRecords();

    /** Packages share their origin, so each can read and write in the others that run. */
    private readonly running = new Set<FolderFrame>();

    get lastStorage(): string | undefined {
        return localStorage.getItem(LAST_STORAGE_KEY) ?? undefined;
    }

    setKeeper(keep: (record: FrameRecord) => Promise<void>): void {
        this.records.keep = keep;
    }

    show(frame: HTMLIFrameElement, page: FramedPage): OpenFrame {
        frame.setAttribute('sandbox', RIGHTS);
        // Old packages save when they are unloaded, which browsers want to be allowed by now.
        frame.allow = 'autoplay; fullscreen; unload';
        if (page.program) {
            // By this name, pages that ask `top` for an API find the frame. The newest one is played.
            document.querySelectorAll('iframe[name="API"]').forEach(other => other.removeAttribute('name'));
            frame.name = 'API';
        }

        // Each file would redraw the app.
        return this.zone.runOutsideAngular(() => {
            const others = [...this.running].filter(
                other => other.frame === frame || isOnOtherScreen(other.frame, frame),
            );
            const shown = new FolderFrame(
                frame,
                this.records,
                {
                    ...page,
                    onLoad: path => this.zone.run(() => page.onLoad?.(path)),
                    onOpen: (url, target) => this.zone.run(() => page.onOpen?.(url, target)),
                    onMessage: message => this.zone.run(() => page.onMessage?.(message)),
                    onReplaced: () => this.zone.run(() => page.onReplaced?.()),
                },
                new FrameFiles(this.files, page.url, page.folder),
                Promise.all(others.map(other => other.replace())),
            );
            this.running.add(shown);
            void shown.ended.then(() => this.running.delete(shown));

            return shown;
        });
    }

    async emptyStorage(): Promise<void> {
        localStorage.removeItem(LAST_STORAGE_KEY);
        // What pages saved when they were left may still stand in their journal, and would come back with the next start.
        await this.prepare();
    }

    /** Has the browser keep what frames need without a connection, and collects what was saved while the app ended. */
    async prepare(): Promise<void> {
        const frame = document.createElement('iframe');
        frame.hidden = true;
        document.body.append(frame);

        const shown = this.zone.runOutsideAngular(() => new FolderFrame(frame, this.records));
        try {
            await shown.loaded;
        } finally {
            await shown.close();
            frame.remove();
        }
    }
}

/** Whether two frames are in pages that are never shown together: one lies below the other, or in another tab of the menu. */
function isOnOtherScreen(other: Element, frame: Element): boolean {
    let common: Element | null = other;
    while (common && !common.contains(frame)) {
        common = common.parentElement;
    }

    return common?.localName === 'ion-router-outlet' || !!other.closest('.ion-page-hidden');
}

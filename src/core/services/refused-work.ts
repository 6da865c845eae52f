import { Injectable } from '@angular/core';
import { isSameRow } from '@core/classes/outbox/rows';
import type { FileEntry } from '@core/native/file-system';
import { CoreFile } from '@core/services/file';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils, ToastDuration } from '@core/services/utils/dom';
import { supportsInputKeyboard } from '@core/services/utils/dom/waiting';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import { allPromises, ignoreErrors } from '@core/utils/promises';
import { wait } from '@core/utils/timing';
import { REFUSED_WORK_PAGE, REFUSED_WORK_TABLE, type RefusedWork } from './database/refused-work';

export type { RefusedWork };

/** Milliseconds between two checks whether the user is still typing. */
const TYPING_CHECK_INTERVAL = 1_000;

export type RefusedRow = Pick<RefusedWork, 'source' | 'row'>;

/** What the user hears of as one: a refused row, or all that make a whole with it. Then it has the words of all. */
export interface RefusedPiece extends RefusedWork {
    /** In the order in which they were sent. */
    rows: RefusedRow[];
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        /** Work was refused, is sent again, or was deleted. */
        refused_work_changed: { siteId: string };
    }
}

/** Work that the site has refused: the device keeps it until the user changes it, sends it again or deletes it. */
@Injectable({ providedIn: 'root' })
export class CoreRefusedWorkProvider {
    private isTelling = false;

    /** The newest first. @param of The service and the item; all of the account without them. */
    async getAll(siteId: string, of: Partial<Pick<RefusedWork, 'component' | 'syncid'>> = {}): Promise<RefusedPiece[]> {
        const db = await CoreSites.getSiteDb(siteId);
        const all = await db.getRecords<RefusedWork>(REFUSED_WORK_TABLE, of, 'time DESC, rowid DESC');
        const isThere = await Promise.all(
            all.map(({ source, row }) => ignoreErrors(db.countRecords(source, JSON.parse(row) as object), 1)),
        );

        // The others were changed or deleted in their forms.
        return joinWholes(all.filter((_, index) => isThere[index]));
    }

    /** Why the site has refused a row, as HTML: for the form that has it again. Nothing when it hasn't. */
    async getReason(table: string, stored: object, siteId: string): Promise<string | undefined> {
        const refused = (await this.getAll(siteId)).find(
            ({ source, row }) => source === table && isSameRow(JSON.parse(row) as object, stored),
        );

        return refused?.reason;
    }

    /** Lets a row be sent again. */
    async allow(table: string, row: object, siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);
        const all = await db.getRecords<RefusedWork>(REFUSED_WORK_TABLE, { source: table });
        const work = all.find(refused => isSameRow(row, JSON.parse(refused.row) as object));

        if (work) {
            await db.deleteRecords(REFUSED_WORK_TABLE, { source: table, row: work.row });
        }
        // The row may also have taken the place of a refused one.
        if (all.length) {
            CoreEvents.trigger('refused_work_changed', {}, siteId);
        }
    }

    /** Deletes what is left of work whose own table or service isn't there any more. */
    async forget({ rows, folder }: RefusedPiece, siteId: string): Promise<void> {
        const db = await CoreSites.getSiteDb(siteId);

        await allPromises(rows.map(({ source, row }) => db.deleteRecords(REFUSED_WORK_TABLE, { source, row })));
        if (folder) {
            await ignoreErrors(CoreFile.removeDir(`${CoreFile.getUnsentFolder(siteId)}/${folder}`));
        }
        CoreEvents.trigger('refused_work_changed', {}, siteId);
    }

    async getFiles({ folder }: Pick<RefusedWork, 'folder'>, siteId: string): Promise<FileEntry[]> {
        return folder ? ignoreErrors(readFolder(`${CoreFile.getUnsentFolder(siteId)}/${folder}`), []) : [];
    }

    /** Tells the user of the account in use what was refused since the last time, and leads there. */
    async tell(siteId: string): Promise<void> {
        if (this.isTelling || !siteId || siteId !== CoreSites.getCurrentSiteId()) {
            return;
        }

        this.isTelling = true;
        try {
            const news = (await this.getAll(siteId)).filter(({ istold }) => !istold);
            if (!news.length) {
                return;
            }

            if (isTyping()) {
                // An alert would take the keyboard, and the next keystrokes would be lost. A toast leaves the focus alone.
                void CoreDomUtils.showToast(describeBriefly(news), false, ToastDuration.LONG);
                await untilTypingEnds();
            } else {
                await tellByAlert(news, siteId);
            }
        } finally {
            this.isTelling = false;
        }

        await this.tell(CoreSites.getCurrentSiteId());
    }

    /** Opens the page where the user finds it again, and without one the page with all refused work. */
    async open({ page }: Partial<RefusedWork>, siteId: string): Promise<void> {
        const [path, query] = (page || REFUSED_WORK_PAGE).split('?');

        await CoreNavigator.navigateToSitePath(path, {
            siteId,
            params: Object.fromEntries(new URLSearchParams(query)),
        });
    }
}

export const CoreRefusedWork = makeSingleton(CoreRefusedWorkProvider);

/** @param all The newest first. */
function joinWholes(all: RefusedWork[]): RefusedPiece[] {
    const wholes = new Map<string, RefusedWork[]>();

    for (const work of all) {
        const { component, row, source, syncid, whole } = work;
        const key = JSON.stringify(whole === null ? [source, row] : [component, syncid, whole]);
        wholes.set(key, [work, ...(wholes.get(key) ?? [])]);
    }

    return [...wholes.values()].map(works => ({
        ...works[0],
        reason: [...new Set(works.map(({ reason }) => reason))].join('<br>'),
        // Rows can be copies of one text, such as a discussion for several groups.
        text: [...new Set(works.map(({ text }) => text))].join(''),
        isoutdated: Number(works.some(({ isoutdated }) => isoutdated)),
        istold: Math.min(...works.map(({ istold }) => istold)),
        rows: works.map(({ source, row }) => ({ source, row })),
    }));
}

async function readFolder(path: string): Promise<FileEntry[]> {
    const entries = await CoreFile.getDirectoryContents(path);
    const files = await Promise.all(
        entries.map(async entry => (entry.isFile ? [entry] : readFolder(`${path}/${entry.name}`))),
    );

    return files.flat();
}

/** Whether the page with its form is on the screen. */
export function isOpen({ page }: RefusedWork): boolean {
    return !!page && CoreNavigator.getCurrentPath().endsWith(page.split('?')[0]);
}

/** The app can't see into frames: a package may have a field with the focus. */
function isTyping(): boolean {
    const focused = document.activeElement;

    return focused instanceof HTMLIFrameElement || (focused instanceof HTMLElement && supportsInputKeyboard(focused));
}

async function untilTypingEnds(): Promise<void> {
    // Two checks in a row, because the focus leaves for a moment on its way to the next field or to the editor's toolbar.
    for (let idleChecks = 0; idleChecks < 2; idleChecks = isTyping() ? 0 : idleChecks + 1) {
        await wait(TYPING_CHECK_INTERVAL);
    }
}

/** One sentence for a notice. */
export function describeBriefly(news: RefusedWork[]): string {
    return news.length > 1
        ? Translate.instant('core.worksrefusedinfo', { count: news.length })
        : Translate.instant('core.labelledtext', { label: Translate.instant('core.workrefused'), text: news[0].name });
}

/** Resolves when the alert is closed. */
async function tellByAlert(news: RefusedPiece[], siteId: string): Promise<void> {
    const alert = await showNews(news, siteId);
    // It may be closed before the next lines are done, and tells only who listens by then.
    const closed = alert.onDidDismiss();
    // Only when it is on the screen: the app may be closed at any moment.
    const db = await CoreSites.getSiteDb(siteId);
    await allPromises(
        news
            .flatMap(({ rows }) => rows)
            .map(({ source, row }) => db.updateRecords(REFUSED_WORK_TABLE, { istold: 1 }, { source, row })),
    );
    // Of alerts above each other only one can be read.
    await closed;
}

function showNews(news: RefusedWork[], siteId: string): Promise<HTMLIonAlertElement> {
    const [work] = news;

    return CoreDomUtils.showAlertWithOptions({
        header: Translate.instant('core.workrefused'),
        subHeader: (news.length === 1 && work.label) || undefined,
        message:
            news.length > 1
                ? Translate.instant('core.worksrefusedinfo', { count: news.length })
                : Translate.instant('core.workrefusedinfo', {
                      name: CoreTextUtils.escapeHTML(work.name),
                      reason: work.reason,
                  }),
        buttons: [
            { text: Translate.instant('core.close'), role: 'cancel' },
            // Who is there already sees it.
            ...(news.length === 1 && isOpen(work)
                ? []
                : [
                      {
                          text: Translate.instant('core.show'),
                          handler: () => void CoreRefusedWork.open(news.length > 1 ? {} : work, siteId),
                      },
                  ]),
        ],
    });
}

import { Component, Input } from '@angular/core';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import type { NewerWork, SiteVersions } from '@core/classes/outbox/outbox';
import { getContentKey } from '@core/classes/outbox/same-text';
import { findNewerVersion } from '@core/classes/outbox/versions';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreFile } from '@core/services/file';
import type { FileItem, RemoteFileInfo } from '@core/services/file-helper';
import type { RefusedWork } from '@core/services/refused-work';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { ModalController } from '@core/singletons/ionic';
import { Translate } from '@core/singletons/translate';
import { promiseWorks } from '@core/utils/promises';
import { valueIsFileEntry } from '@core/utils/values';

/** HTML of what is deleted. */
interface Versions {
    /** What the user has seen. */
    known: string;

    /** Asks the site what it has now. What is gone can't be deleted. */
    readOnSite: () => Promise<string | undefined>;
}

/** Shows what the site has beside what the user has written. */
@Component({
    selector: 'core-newer-version',
    imports: [CoreFormatTextDirective, LIST_PARTS, PAGE_PARTS],
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-title>
                    <h1>{{ 'core.newerversion' | translate }}</h1>
                </ion-title>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <div class="core-column">
                <p>{{ reason }}</p>
                @if (onSite !== undefined) {
                    <h2>{{ 'core.newerversiononsite' | translate }}</h2>
                    <ion-card>
                        <ion-card-content><core-format-text [text]="onSite" /></ion-card-content>
                    </ion-card>
                }
                @if (own !== undefined) {
                    <h2>{{ 'core.newerversionown' | translate }}</h2>
                    <ion-card>
                        <ion-card-content><core-format-text [text]="own" /></ion-card-content>
                    </ion-card>
                }
                <ion-button expand="block" [core-action]="() => close(false)">
                    {{ cancelText }}
                </ion-button>
                <ion-button
                    expand="block"
                    fill="outline"
                    color="danger"
                    class="ion-text-wrap"
                    [core-action]="() => close(true)"
                >
                    {{ confirmText }}
                </ion-button>
            </div>
        </ion-content>
    `,
})
export class CoreNewerVersionComponent {
    @Input() onSite?: string;
    @Input() own?: string;

    // Plain texts. The defaults are those for forms.
    @Input() reason: string = Translate.instant('core.newerversioninfo');
    @Input() cancelText: string = Translate.instant('core.newerversionkeep');
    @Input() confirmText: string = Translate.instant('core.newerversionreplace');

    protected async close(replaces: boolean): Promise<void> {
        await ModalController.dismiss(replaces);
    }
}

/** The files of a version, as HTML. Two files of the same name can differ, so those of the site have their size and time. */
export const describeFiles = (files: readonly FileItem[] = []): string =>
    files
        .map(file => {
            const { filesize, timemodified } = valueIsFileEntry(file) ? ({} as RemoteFileInfo) : file;
            const details = [
                filesize === undefined ? '' : CoreTextUtils.bytesToSize(filesize),
                timemodified ? CoreTimeUtils.userDate(timemodified * 1000) : '',
            ].filter(Boolean);
            const name = CoreTextUtils.escapeHTML(CoreFile.getFileName(file));

            return `<p>${name}${details.length ? ` (${details.join(', ')})` : ''}</p>`;
        })
        .join('');

/** The last question. Each is about other work, so they come one after the other. */
let lastQuestion: Promise<unknown> = Promise.resolve();

/**
 * Shows newer work on the site to a user who is saving or doing something. Resolves with whether to send theirs in spite of it.
 *
 * @param label Names an action that saves no text of the user's own.
 * @param isInForm Whether the user has just saved a form, and can go on editing.
 */
export async function askToReplace(
    { onSite, own, reason }: NewerWork,
    label: string,
    isInForm = true,
): Promise<boolean> {
    const isAction = own === undefined;
    const question = lastQuestion.then(() =>
        promiseWorks(
            showComparison({
                onSite,
                own,
                ...((isAction || !isInForm) && {
                    reason: capitalize(reason),
                    cancelText: Translate.instant('core.cancel'),
                }),
                ...(isAction && label && { confirmText: label }),
            }),
        ),
    );
    lastQuestion = question;

    return question;
}

/**
 * For work that can't wait on the device, and so has no outbox: asks before it replaces newer work on the site. Call it right
 * before the request. Rejects silently when the user declines.
 *
 * @param row Carries the version that the user has seen, in the column of `versions`.
 * @param label Names an action that saves no text of the user's own.
 * @returns The row with the version that the user has seen now.
 */
export async function confirmVersion<Row extends object>(
    versions: SiteVersions<Row>,
    row: Row,
    siteId: string,
    label = '',
): Promise<Row> {
    const newer = await findNewerVersion(versions, row, siteId);
    if (!newer) {
        return row;
    }
    if (!(await askToReplace(newer, label))) {
        throw new CoreCanceledError();
    }

    return confirmVersion(versions, { ...row, [versions.column]: newer.version }, siteId, label);
}

/**
 * The same before a text is deleted that has no version of its own, such as a post: its content tells whether somebody has
 * changed it.
 */
export async function confirmDeletingText({ known, readOnSite }: Versions, siteId: string): Promise<void> {
    await confirmVersion(
        {
            column: 'seen',

            async read() {
                const onSite = await readOnSite();

                return onSite === undefined
                    ? undefined
                    : {
                          id: getContentKey(onSite),
                          reason: Translate.instant('core.warningchangedonsite'),
                          compare: () => ({ onSite }),
                      };
            },
        },
        { seen: getContentKey(known) },
        siteId,
        Translate.instant('core.delete'),
    );
}

/** Asks before refused work is sent again in spite of newer work on the site. Rejects silently when the user declines. */
export async function confirmSendingAnyway(
    { label, text }: RefusedWork,
    { onSite, own, reason }: NewerWork,
): Promise<void> {
    await showComparison({
        onSite,
        // An outbox that can't describe the site's version has no comparison at all.
        own: onSite === undefined ? text || undefined : own,
        reason: capitalize(reason),
        cancelText: Translate.instant('core.cancel'),
        ...(label && own === undefined && { confirmText: label }),
    });
}

/** Some reasons are worded to continue a sentence. */
const capitalize = (reason: string): string => reason.charAt(0).toUpperCase() + reason.slice(1);

async function showComparison(componentProps: Partial<CoreNewerVersionComponent>): Promise<void> {
    const replaces = await CoreDomUtils.openModal<boolean>({ component: CoreNewerVersionComponent, componentProps });
    if (!replaces) {
        throw new CoreCanceledError();
    }
}

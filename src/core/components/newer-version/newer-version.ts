import { Component, Input } from '@angular/core';
import { CoreCanceledError } from '@core/classes/errors/cancelederror';
import { isSameContent } from '@core/classes/outbox/same-text';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreFile } from '@core/services/file';
import type { FileItem } from '@core/services/file-helper';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { ModalController } from '@core/singletons/ionic';
import { ignoreErrors } from '@core/utils/promises';
import { wait } from '@core/utils/timing';
import { waitBriefly } from '@core/utils/wait-briefly';

/** Most sites have answered by then, and no overlay blinks. Milliseconds. */
const NOTICEABLE = 300;

/** HTML of what people compare: all that the form can change. */
interface Versions {
    /** What the form began with. */
    known: string;

    /** What the user wants to save. */
    own: string;

    /** Asks the site what it has now. What is gone can't be replaced. */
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
                <p>{{ 'core.newerversioninfo' | translate }}</p>
                <h2>{{ 'core.newerversiononsite' | translate }}</h2>
                <ion-card>
                    <ion-card-content><core-format-text [text]="onSite" /></ion-card-content>
                </ion-card>
                <h2>{{ 'core.newerversionown' | translate }}</h2>
                <ion-card>
                    <ion-card-content><core-format-text [text]="own" /></ion-card-content>
                </ion-card>
                <ion-button expand="block" [core-action]="() => close(false)">
                    {{ 'core.newerversionkeep' | translate }}
                </ion-button>
                <ion-button expand="block" fill="outline" color="danger" [core-action]="() => close(true)">
                    {{ 'core.newerversionreplace' | translate }}
                </ion-button>
            </div>
        </ion-content>
    `,
})
export class CoreNewerVersionComponent {
    @Input({ required: true }) onSite!: string;
    @Input({ required: true }) own!: string;

    protected async close(replaces: boolean): Promise<void> {
        await ModalController.dismiss(replaces);
    }
}

/** The files of a version, as HTML. */
export const describeFiles = (files: readonly FileItem[] = []): string =>
    files.map(file => `<p>${CoreTextUtils.escapeHTML(CoreFile.getFileName(file))}</p>`).join('');

/**
 * Asks before something is replaced that somebody has changed on the site since the form was opened. Call it before the form
 * is sent, and before a loading modal, which would cover the question. Rejects silently when the user doesn't want that: the form stays as it is.
 *
 * Without an answer of the site it asks nothing: what is sent later is compared by `findNewer` of its outbox.
 */
export async function confirmReplacing({ known, own, readOnSite }: Versions): Promise<void> {
    const onSite = CoreNetwork.isOnline() && (await askSite(readOnSite));

    if (typeof onSite !== 'string' || isSameContent(onSite, known) || isSameContent(onSite, own)) {
        return;
    }

    const replaces = await CoreDomUtils.openModal<boolean>({
        component: CoreNewerVersionComponent,
        componentProps: { onSite, own },
    });
    if (!replaces) {
        throw new CoreCanceledError();
    }
}

/**
 * Asks the site something before a form is sent, and resolves with nothing when it doesn't answer. On a slow site, what people
 * write or throw away meanwhile would be sent all the same, or not: they wait.
 */
export async function askSite<Answer>(read: () => Promise<Answer>): Promise<Answer | undefined> {
    const answer = waitBriefly(ignoreErrors(read()), CoreSites.getCurrentSite());
    const isSoon = await Promise.race([answer.then(() => true), wait(NOTICEABLE)]);

    return isSoon ? answer : CoreDomUtils.whileLoading(() => answer, 'core.sending');
}

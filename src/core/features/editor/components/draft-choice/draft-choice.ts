/*
 * Puts two versions of a text below each other in a modal and lets the user pick one. Each button
 * calls `close` with a fixed answer, which becomes the data of the dismissed modal. The component
 * changes neither text nor the stored draft: acting on the answer is up to the code that opened
 * it.
 */
import { Component, Input } from '@angular/core';
import { LIST_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { ModalController } from '@core/singletons/ionic';

/** Shows a draft and the text that has changed since the draft was begun. Closes with whether the user wants the draft. */
@Component({
    selector: 'core-editor-draft-choice',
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
                <p>{{ 'core.editor.draftoutdated' | translate }}</p>
                <h2>{{ 'core.editor.keeptext' | translate }}</h2>
                <ion-card>
                    <ion-card-content><core-format-text [text]="changed" /></ion-card-content>
                </ion-card>
                <h2>{{ 'core.editor.usedraft' | translate }}</h2>
                <ion-card>
                    <ion-card-content><core-format-text [text]="draft" /></ion-card-content>
                </ion-card>
                <ion-button expand="block" fill="outline" [core-action]="() => close(false)">
                    {{ 'core.editor.keeptext' | translate }}
                </ion-button>
                <ion-button expand="block" fill="outline" [core-action]="() => close(true)">
                    {{ 'core.editor.usedraft' | translate }}
                </ion-button>
            </div>
        </ion-content>
    `,
})
export class CoreEditorDraftChoiceComponent {
    /**
     * The text that the page has now, shown first. The editor keeps it if the modal closes without
     * an answer.
     */
    @Input({ required: true }) changed!: string;
    /**
     * The stored draft, as HTML like the other text. Both are rendered, so the user compares them
     * as they will look.
     */
    @Input({ required: true }) draft!: string;

    /**
     * Hands the answer over as the modal's data: `true` for the draft, `false` for the page's
     * text.
     */
    protected async close(wantsDraft: boolean): Promise<void> {
        await ModalController.dismiss(wantsDraft);
    }
}

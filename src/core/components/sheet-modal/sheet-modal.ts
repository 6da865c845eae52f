/*
 * Draws a panel at the bottom edge of a layer that covers the whole screen, over a dimmed
 * backdrop. The panel holds a component whose class is passed in and, below it, whatever the
 * parent puts between the tags. Either may be missing, because an outlet given null draws nothing.
 * No handler is bound to the backdrop here, so removing the sheet is up to whoever shows it.
 */
import { NgComponentOutlet } from '@angular/common';
import { Component, ElementRef, Input, type Type, ViewChild } from '@angular/core';
import { IonBackdrop } from '@ionic/angular/ion-backdrop';

/** A frame at the bottom of the screen, for what must be done before anything else. */
@Component({
    selector: 'core-sheet-modal',
    imports: [IonBackdrop, NgComponentOutlet],
    template: `
        <ion-backdrop />
        <div class="sheet-modal--wrapper" #wrapper>
            <ng-container [ngComponentOutlet]="component ?? null" />
            <ng-content />
        </div>
    `,
    styles: `
        :host {
            position: fixed;
            inset: 0;
            z-index: 1000;
            display: flex;
            flex-direction: column;
            align-items: center;
            justify-content: end;
        }

        ion-backdrop {
            opacity: 0.32;
        }

        .sheet-modal--wrapper {
            position: relative;
            z-index: 3;
            width: min(100%, 560px);
            padding: var(--core-space-2);
            padding-bottom: max(var(--core-space-2), env(safe-area-inset-bottom));
            border-radius: var(--core-radius-lg) var(--core-radius-lg) 0 0;
            background: var(--core-surface-raised);
            box-shadow: var(--core-shadow-2);
            animation: core-sheet-enter var(--core-medium) var(--core-ease);
        }

        @keyframes core-sheet-enter {
            from {
                transform: translateY(100%);
            }
        }
    `,
})
export class CoreSheetModalComponent {
    /** Shown in the frame, above its content. */
    @Input() component?: Type<unknown>;

    /**
     * The panel without its backdrop. Angular sets it with the first drawing of the view, so read
     * it from ngAfterViewInit on.
     */
    @ViewChild('wrapper') wrapper?: ElementRef<HTMLElement>;
}

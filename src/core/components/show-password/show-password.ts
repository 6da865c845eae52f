/*
 * Wraps a password field and lays a button over it that switches the field between hidden and
 * readable text. After the first drawing the native input is looked up, either through a projected
 * ion-input or by its name. From then on the flag behind the button is copied to the input's type
 * at each toggle. The button's mouse and key events are handled so that pressing it doesn't take
 * the focus from the field.
 */
import { type AfterViewInit, Component, ContentChild, ElementRef, inject, Input, type OnInit } from '@angular/core';
import { IonInput } from '@ionic/angular/ion-input';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreUpdateNonReactiveAttributesDirective } from '@core/directives/update-non-reactive-attributes';
import { CorePlatform } from '@core/services/platform';
import { CoreDomUtils } from '@core/services/utils/dom';
import { isTrueOrOne } from '@core/utils/values';

/** Lets the user read the password in the field that it wraps. */
@Component({
    selector: 'core-show-password',
    imports: [BASIC_PARTS, CoreUpdateNonReactiveAttributesDirective],
    template: `
        <ng-content />
        <ion-button
            fill="clear"
            [attr.aria-label]="(shown ? 'core.hidepassword' : 'core.showpassword') | translate"
            [core-action]="event => toggle(event)"
            (mousedown)="doNotBlur($event)"
            (keydown)="doNotBlur($event)"
            (keyup)="toggle($event)"
        >
            <ion-icon slot="icon-only" [name]="shown ? 'fas-eye-slash' : 'fas-eye'" aria-hidden="true" />
        </ion-button>
    `,
    styles: `
        :host {
            position: relative;
            display: block;
            width: 100%;
        }

        ion-button {
            position: absolute;
            inset-block-start: 6px;
            inset-inline-end: var(--core-space-half);
            z-index: 3;
        }
    `,
})
export class CoreShowPasswordComponent implements OnInit, AfterViewInit {
    /** Name of the field. */
    @Input() name = '';
    /**
     * Read once, in ngOnInit. A later change doesn't alter what is shown.
     */
    @Input() initialShown?: boolean | string;

    @ContentChild(IonInput) protected ionInput?: IonInput;

    protected shown = false;
    protected input?: HTMLInputElement;
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    ngOnInit(): void {
        this.shown = isTrueOrOne(this.initialShown);
    }

    async ngAfterViewInit(): Promise<void> {
        if (this.ionInput) {
            // The native input arrives later. A toggle before that changes only the flag, which
            // setData then applies here. A failed lookup leaves the input undefined.
            this.input = await this.ionInput.getInputElement().catch(() => undefined);
            if (this.input) {
                this.setData(this.input);
            }

            return;
        }

        // Escaping lets names with quotes or brackets stand inside the selector.
        this.input =
            this.element.querySelector<HTMLInputElement>(`input[name="${CSS.escape(this.name)}"]`) ?? undefined;
        if (!this.input) {
            return;
        }

        this.setData(this.input);
        for (const [attribute, value] of [
            ['autocorrect', 'off'],
            ['autocapitalize', 'none'],
        ]) {
            // Values that the page has set itself are kept.
            if (!this.input.hasAttribute(attribute)) {
                this.input.setAttribute(attribute, value);
            }
        }
    }

    toggle(event: Event): void {
        // Other keys, such as Tab, must pass through untouched, or the button would trap the
        // keyboard.
        if (event.type === 'keyup' && !this.isValidKeyboardKey(event as KeyboardEvent)) {
            return;
        }

        event.preventDefault();
        event.stopPropagation();

        // Must be read before the type changes, as that may disturb the focus.
        const isFocused = document.activeElement === this.input;
        this.shown = !this.shown;
        if (!this.input) {
            return;
        }

        this.setData(this.input);
        if (isFocused && CorePlatform.isAndroid()) {
            // A new type closes the keyboard there.
            void CoreDomUtils.focusElement(this.input);
        }
    }

    /** Keeps the focus in the field. */
    doNotBlur(event: Event): void {
        // For Space and Enter the default is stopped, so that the browser makes no click of its
        // own and the toggle comes from keyup alone.
        if (event.type === 'keydown' && !this.isValidKeyboardKey(event as KeyboardEvent)) {
            return;
        }

        event.preventDefault();
        event.stopPropagation();
    }

    protected setData(input: HTMLInputElement): void {
        input.type = this.shown ? 'text' : 'password';
    }

    protected isValidKeyboardKey(event: KeyboardEvent): boolean {
        return event.key === ' ' || event.key === 'Enter';
    }
}

import {
    booleanAttribute,
    Component,
    ElementRef,
    EventEmitter,
    Input,
    type OnDestroy,
    type OnInit,
    Output,
    ViewChild,
} from '@angular/core';
import { FormsModule } from '@angular/forms';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import { CoreAutoRowsDirective } from '@core/directives/auto-rows';
import { CoreConfig } from '@core/services/config';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreForms } from '@core/singletons/forms';
import { isTrueOrOne } from '@core/utils/values';

/** The line at the bottom of a conversation in which a message is written. */
@Component({
    selector: 'core-send-message-form',
    imports: [BASIC_PARTS, CoreAutoFocusDirective, CoreAutoRowsDirective, FormsModule],
    templateUrl: './send-message-form.html',
    styleUrl: './send-message-form.scss',
})
export class CoreSendMessageFormComponent implements OnInit, OnDestroy {
    @Input() message = '';

    /** For `[(message)]`. */
    @Output() readonly messageChange = new EventEmitter<string>();
    @Input() placeholder = '';

    /** Gives the field the focus when the form is shown. */
    @Input() showKeyboard: boolean | string = false;
    @Input({ transform: booleanAttribute }) sendDisabled = false;

    /** The message, with "<br>" for every new line. */
    @Output() readonly onSubmit = new EventEmitter<string>();

    /** The message as it was typed: only here can typed tags be told from those of the new lines. */
    @Output() readonly textSubmit = new EventEmitter<string>();

    /** The field grew or shrank. */
    @Output() readonly onResize = new EventEmitter<void>();

    @ViewChild('messageForm') protected formElement!: ElementRef<HTMLFormElement>;

    protected sendOnEnter = false;
    private readonly listener: ListenerHandle;

    /** Whether the press of the key that is being released was meant to send. */
    private isSending = false;

    constructor() {
        void this.readSendOnEnter();
        this.listener = CoreEvents.on(
            CoreEvents.SEND_ON_ENTER_CHANGED,
            ({ sendOnEnter }) => (this.sendOnEnter = sendOnEnter),
            CoreSites.getCurrentSiteId(),
        );
    }

    ngOnInit(): void {
        this.showKeyboard = isTrueOrOne(this.showKeyboard);
    }

    ngOnDestroy(): void {
        this.listener.off();
    }

    submitForm(event: Event): void {
        event.preventDefault();
        event.stopPropagation();

        const message = this.message.trim();
        if (!message) {
            return;
        }

        this.setMessage('');
        // The button that was tapped is locked now. Whoever writes on keeps the keyboard.
        this.formElement.nativeElement.querySelector('textarea')?.focus();
        CoreForms.triggerFormSubmittedEvent(this.formElement, false, CoreSites.getCurrentSiteId());
        this.onSubmit.emit(CoreTextUtils.replaceNewLines(message, '<br>'));
        this.textSubmit.emit(message);
    }

    protected setMessage(message: string): void {
        this.message = message;
        this.messageChange.emit(message);
    }

    textareaResized(): void {
        this.onResize.emit();
    }

    enterKeyDown(event: Event, other?: string): void {
        const { isComposing, keyCode, metaKey } = event as KeyboardEvent;
        // The press that confirms a word of an input method is no wish to send.
        this.isSending = !isComposing && keyCode !== 229 && this.mustSend(other);
        if (!this.isSending) {
            return;
        }

        event.preventDefault();
        event.stopPropagation();
        if (metaKey) {
            // macOS reports no release while this key is held.
            this.enterKeyUp(event);
        }
    }

    enterKeyUp(event: Event): void {
        if (this.isSending && !this.sendDisabled) {
            this.submitForm(event);
        }
        this.isSending = false;
    }

    private mustSend(other?: string): boolean {
        if (this.sendDisabled) {
            return false;
        }

        return this.sendOnEnter ? !other : other === 'control' && !CorePlatform.hasTouchKeyboard();
    }

    private async readSendOnEnter(): Promise<void> {
        const defaultValue = CorePlatform.hasTouchKeyboard() ? 0 : 1;
        this.sendOnEnter = !!(await CoreConfig.get(CoreConstants.SETTINGS_SEND_ON_ENTER, defaultValue).catch(() => 0));
    }
}

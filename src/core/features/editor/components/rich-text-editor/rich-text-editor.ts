import {
    type AfterViewInit,
    ChangeDetectorRef,
    Component,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    NgZone,
    type OnDestroy,
    Output,
    ViewChild,
} from '@angular/core';
import { type AbstractControl, Validators } from '@angular/forms';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS } from '@core/components/parts';
import { CorePlatform } from '@core/services/platform';
import { CoreScreen } from '@core/services/screen';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import { CoreEvents } from '@core/singletons/events';
import type { CoreCancellablePromise } from '@core/utils/cancellable-promise';
import { nextTicks } from '@core/utils/timing';
import { isTrueOrOne } from '@core/utils/values';
import type { AreaEditor } from '../../classes/area-editor';
import { type EditorCommand, findActiveStyles, findShortcut, runCommand } from '../../classes/commands';
import { EditorDraft } from '../../classes/draft';
import { hasContent, toFormHtml } from '../../classes/editable-html';
import { getFreeHeight } from '../../classes/free-height';
import { cleanPasted } from '../../classes/pasted';
import { attachPictures } from '../../classes/pasted-pictures';
import { showSitePictures } from '../../classes/site-pictures';
import { CoreEditorToolbarComponent } from '../toolbar/toolbar';

/** In milliseconds. */
const RESTORE_MESSAGE_CLEAR_TIME = 6000;
const SAVE_MESSAGE_CLEAR_TIME = 2000;

/** The editor fills the page's free height only if that makes it higher than this, in pixels. */
const MIN_HEIGHT = 200;

/**
 * The field for formatted texts. The control holds HTML with the site's URLs, or null if the field is empty.
 *
 *     <form #form>
 *         <core-rich-text-editor
 *             elementId="message" contextLevel="module" [contextInstanceId]="cmId"
 *             [control]="control" [component]="component" [componentId]="cmId" />
 *     </form>
 *
 * Given a context and an element id, the editor saves a draft on the device and restores it when the field is opened again.
 * To delete the draft, the page calls `CoreForms.triggerFormSubmittedEvent` or `triggerFormCancelledEvent` before it closes.
 */
@Component({
    selector: 'core-rich-text-editor',
    imports: [BASIC_PARTS, CoreEditorToolbarComponent],
    templateUrl: './rich-text-editor.html',
    styleUrl: './rich-text-editor.scss',
    host: {
        '[class.ion-touched]': 'control?.touched',
        '[class.ion-invalid]': 'control?.invalid',
        '(focusin)': 'showToolbar()',
        '(focusout)': 'leave($event)',
    },
})
export class CoreEditorRichTextEditorComponent implements AfterViewInit, OnDestroy {
    @Input() control?: AbstractControl<string | null | undefined>;
    @Input() placeholder = '';
    @Input() name = 'core-rich-text-editor';

    /** The component that the text's pictures are stored for. */
    @Input() component?: string;
    @Input() componentId?: number;

    /** Whether drafts are saved. Defaults to true. */
    @Input() autoSave?: boolean | number | string;

    // These inputs identify the field's draft.
    @Input() contextLevel?: string;
    @Input() contextInstanceId?: number;
    @Input() elementId?: string;
    @Input() draftExtraParams?: Record<string, unknown>;

    /** Id of the element that labels the field. In an `ion-item`, it defaults to the item's label. */
    @Input() ariaLabelledBy?: string;

    /** Emits the control's value after each change. */
    @Output() readonly contentChanged = new EventEmitter<string | null>();

    @ViewChild('editor', { static: true }) protected editor!: ElementRef<HTMLElement>;
    @ViewChild('textarea', { static: true }) protected textarea!: ElementRef<HTMLTextAreaElement>;

    /** Whether the text is shown formatted, and not as HTML source. */
    protected rteEnabled = true;
    protected isPhone = CoreScreen.isMobile;
    protected toolbarHidden = this.isPhone;
    protected activeStyles: string[] = [];
    protected isEmpty = false;
    /** Language key. */
    protected infoMessage?: string;

    /** Undefined until the page has loaded. */
    protected areaEditor?: AreaEditor;

    /** False until the draft has been restored, because restoring it would overwrite the user's input. */
    private isReady = false;

    /** Keyboard input that arrived before the editor was ready. */
    private earlyText = '';

    /** The area's content, converted with `toFormHtml`. */
    private areaHtml = '';
    private draft?: EditorDraft;
    private messageTimer?: ReturnType<typeof setTimeout>;
    private attached?: CoreCancellablePromise<void>;
    private isDestroyed = false;
    /** Functions that remove the editor's listeners. */
    private readonly releases: (() => void)[] = [];
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly content = inject(IonContent, { optional: true });
    private readonly changeDetector = inject(ChangeDetectorRef);
    private readonly zone = inject(NgZone);
    private setReady!: () => void;
    private readonly ready = new Promise<void>(resolve => (this.setReady = resolve));

    constructor() {
        // Code that focuses a field calls this method on the element, as it does for Ionic's fields.
        Object.assign(this.element, { getInputElement: () => this.getInputElement() });
    }

    protected get isEditable(): boolean {
        return this.isReady && !this.control?.disabled;
    }

    async ngAfterViewInit(): Promise<void> {
        const [isRich, { AreaEditor }] = await Promise.all([
            CoreDomUtils.isRichTextEditorEnabled(),
            import('../../classes/area-editor'),
            // Resizes the editor early, because that moves the content below it.
            this.waitLoadingsDone().then(() => this.fillPage()),
        ]);
        if (this.isDestroyed) {
            return;
        }

        // Inside the zone, each of Squire's listeners would trigger change detection.
        const editor = this.zone.runOutsideAngular(() => new AreaEditor(this.editor.nativeElement));
        editor.getRoot().contentEditable = 'false';
        this.areaEditor = editor;
        this.setContent(this.getValue());
        this.setListeners(editor);
        this.useLabelOfItem();
        void this.maximizeEditorSize();

        if (this.elementId) {
            this.elementId = `id_${this.elementId}`;
            this.element.id = this.elementId;
        }
        this.startDraft();
        await this.restoreDraft();
        this.isReady = true;
        if (!this.isDestroyed) {
            this.startEditing(editor, isRich);
        }
        this.setReady();
    }

    ngOnDestroy(): void {
        this.isDestroyed = true;
        this.attached?.cancel();
        this.readArea();
        this.areaEditor?.destroy();
        this.releases.forEach(release => release());
        clearTimeout(this.messageTimer);
        this.draft?.destroy();
    }

    /** Passes the edited HTML source to the form control. */
    protected onChange(): void {
        const { value } = this.textarea.nativeElement;

        this.updateControl(value.trim() ? value : null);
    }

    /** Switches between the formatted text and its HTML source. */
    protected toggleEditor(): void {
        this.readArea();
        this.setContent(this.textarea.nativeElement.value);
        this.rteEnabled = !this.rteEnabled;
        // Renders immediately: only a visible element can take the focus, and without the focus the keyboard would
        // close.
        this.changeDetector.detectChanges();
        (this.rteEnabled ? this.editor : this.textarea).nativeElement.focus();
    }

    protected executeCommand(command: EditorCommand): void {
        const { areaEditor } = this;
        const { parameters } = command;
        if (!areaEditor || !this.isEditable) {
            return;
        }

        if (parameters && parameters !== 'block') {
            this.activeStyles = this.activeStyles.includes(parameters)
                ? this.activeStyles.filter(style => style !== parameters)
                : [...this.activeStyles, parameters];
        }
        runCommand(areaEditor, command);
        this.readArea();
    }

    protected onKeyDown(event: KeyboardEvent): void {
        if (!this.isReady) {
            this.keepEarlyKey(event);

            return;
        }

        const command = findShortcut(event);
        if (command) {
            this.stopBubble(event);
            this.executeCommand(command);
        }
    }

    protected async scanQR(): Promise<void> {
        const text = await CoreUtils.scanQR();
        if (text) {
            this.areaEditor?.insertPlainText(text, false).focus();
        }
    }

    protected showToolbar(): void {
        this.toolbarHidden = false;
    }

    protected hideToolbar(): void {
        this.toolbarHidden = this.isPhone;
    }

    /** Links and buttons of the text do nothing while it is edited. */
    protected enterArea(event: Event): void {
        event.preventDefault();
        this.showToolbar();
    }

    protected leave({ relatedTarget }: FocusEvent): void {
        if (this.element.contains(relatedTarget as Node | null)) {
            return;
        }

        this.control?.markAsTouched();
        // If the whole window has lost the focus, the editor is still the active element and keeps its toolbar.
        if (document.hasFocus()) {
            this.hideToolbar();
        }
    }

    protected stopBubble(event: Event): void {
        event.preventDefault();
        event.stopPropagation();
    }

    protected isRequired(): boolean {
        return !!this.control?.hasValidator(Validators.required);
    }

    /**
     * Resolves with the element that receives input, once the editor is ready and its caret is at the end of the text.
     */
    private async getInputElement(): Promise<HTMLElement> {
        await this.ready;
        this.areaEditor?.moveCursorToEnd();

        return (this.rteEnabled ? this.editor : this.textarea).nativeElement;
    }

    /**
     * Waits for the `core-loading` elements around the editor, because the page sets the form's text while they load.
     * Other loading indicators on the page may take longer, and are ignored.
     */
    private async waitLoadingsDone(): Promise<void> {
        this.attached = CoreDom.waitToBeInDOM(this.element);
        await this.attached;

        for (let parent = this.element.parentElement; parent; parent = parent.parentElement) {
            await CoreDirectivesRegistry.waitDirectiveReady(parent, CoreLoadingComponent);
        }
    }

    private getValue(): string {
        return this.control?.value ?? '';
    }

    private setContent(value: string): void {
        this.textarea.nativeElement.value = value.trim() ? value : '';
        if (!this.areaEditor) {
            return;
        }

        const area = this.areaEditor.setHTML(value).getRoot();
        this.areaHtml = toFormHtml(area.innerHTML);
        this.isEmpty = !hasContent(area);
        this.showPictures();
    }

    /**
     * Passes the area's content to the form control if it has changed. A picture's new `src` doesn't count as a change.
     */
    private readArea(): void {
        const area = this.editor.nativeElement;
        const html = this.areaEditor && this.rteEnabled ? toFormHtml(area.innerHTML) : this.areaHtml;
        if (html === this.areaHtml) {
            return;
        }

        this.areaHtml = html;
        this.isEmpty = !hasContent(area);
        this.textarea.nativeElement.value = this.isEmpty ? '' : html;
        this.showPictures();
        this.updateControl(this.isEmpty ? null : html);
    }

    private updateControl(value: string | null): void {
        this.control?.setValue(value, { emitEvent: false });
        this.control?.markAsDirty();
        this.contentChanged.emit(value);
        this.draft?.saveSoon();
    }

    private keepEarlyKey(event: KeyboardEvent): void {
        const { key, ctrlKey, metaKey, altKey } = event;

        // Some keyboard layouts need Ctrl and Alt together for characters such as "@".
        if (key === 'Backspace') {
            this.earlyText = this.earlyText.slice(0, -1);
        } else if (key === 'Enter') {
            this.earlyText += '\n';
        } else if ([...key].length === 1 && !metaKey && ctrlKey === altKey) {
            this.earlyText += key;
        } else {
            return;
        }
        // A space would scroll the page.
        this.stopBubble(event);
    }

    /** Enables editing. If the user has already focused the field, keeps the focus and inserts the early input. */
    private startEditing(editor: AreaEditor, isRich: boolean): void {
        const { earlyText } = this;
        const area = this.editor.nativeElement;
        const textarea = this.textarea.nativeElement;
        const hasFocus = area === document.activeElement;

        this.rteEnabled = isRich;
        this.changeDetector.detectChanges();
        if (isRich) {
            editor.fireEvent('focus');
        } else if (hasFocus) {
            textarea.focus();
        }
        if (!earlyText || !this.isEditable) {
            return;
        }

        if (isRich) {
            editor.insertPlainText(earlyText, false);
        } else {
            textarea.value += earlyText;
            this.onChange();
        }
    }

    private showPictures(): void {
        showSitePictures(
            this.editor.nativeElement,
            change => this.areaEditor?.modifyDocument(change),
            this.component,
            this.componentId,
        );
    }

    /** Inserts content that was pasted, or dropped from outside the editor. */
    private async insert(data: DataTransfer): Promise<void> {
        const editor = this.areaEditor!;
        const html = data.getData('text/html');
        const text = data.getData('text/plain');
        const files = [...data.files].filter(({ type }) => type.startsWith('image/'));

        if (files.length && !text) {
            await attachPictures(this.element, files);
        } else if (html && !editor.hasFormat('pre')) {
            const { content, pictures, hasLostPictures } = await cleanPasted(html);
            editor.insertContent(content);
            if (pictures.length || hasLostPictures) {
                await attachPictures(this.element, pictures);
            }
        } else if (text) {
            editor.insertPlainText(text, true);
        }
    }

    private setListeners(editor: AreaEditor): void {
        const area = editor.getRoot();
        const updateToolbarStyles = (): void => {
            const styles = findActiveStyles(area);
            if (styles.join() !== this.activeStyles.join()) {
                this.zone.run(() => (this.activeStyles = styles));
            }
        };
        const take = (event: Event, data: DataTransfer | null): void => {
            if (!data || !area.contains(event.target as Node)) {
                return;
            }

            this.stopBubble(event);
            if (this.isEditable) {
                void this.zone.run(() => this.insert(data).catch(error => CoreDomUtils.showErrorModal(error)));
            }
        };
        this.zone.runOutsideAngular(() => {
            document.addEventListener('selectionchange', updateToolbarStyles);
            editor.addEventListener('input', () => this.zone.run(() => this.readArea()));
            // Captures the event before Squire's own listener, which can't wait for the asynchronous cleaning.
            this.element.addEventListener('paste', event => take(event, event.clipboardData), true);
            this.element.addEventListener(
                'drop',
                event => {
                    if (!editor.isDragging()) {
                        editor.moveCursorToPoint(event.clientX, event.clientY);
                        take(event, event.dataTransfer);
                    }
                },
                true,
            );
        });

        const values = this.control?.valueChanges.subscribe(value => this.onValueSetByPage(value ?? ''));
        const pauses = CorePlatform.pause.subscribe(() => void this.draft?.save());
        const resizes = CoreDom.onWindowResize(() => {
            this.isPhone = CoreScreen.isMobile;
            void this.maximizeEditorSize();
        }, 50);
        // The window is resized only after the keyboard has appeared.
        const keyboard = CoreEvents.on(CoreEvents.KEYBOARD_CHANGE, () => void this.maximizeEditorSize());

        this.releases.push(
            () => document.removeEventListener('selectionchange', updateToolbarStyles),
            () => values?.unsubscribe(),
            () => pauses.unsubscribe(),
            () => resizes.off(),
            () => keyboard.off(),
        );
    }

    private onValueSetByPage(value: string): void {
        const { draft } = this;
        if (draft?.wasRestored && value === draft.originalContent) {
            // The page has reloaded the text that the draft started from, so the restored draft is kept.
            this.control?.setValue(this.textarea.nativeElement.value, { emitEvent: false });

            return;
        }

        this.setContent(value);
        this.infoMessage = undefined;
        draft?.replace(value);
    }

    private startDraft(): void {
        const { contextLevel, contextInstanceId, elementId, autoSave } = this;
        const siteId = CoreSites.getCurrentSiteId();
        if (
            !siteId ||
            contextLevel === undefined ||
            contextInstanceId === undefined ||
            elementId === undefined ||
            (autoSave !== undefined && !isTrueOrOne(autoSave))
        ) {
            return;
        }

        const draft = new EditorDraft(
            [contextLevel, contextInstanceId, elementId, this.draftExtraParams],
            siteId,
            () => this.getValue(),
            () => this.showMessage('core.editor.autosavesucceeded', SAVE_MESSAGE_CLEAR_TIME),
            this.control?.dirty,
        );
        const isOwn = (form: HTMLElement): boolean => form === this.element.closest('form');
        const listeners = [
            CoreEvents.on('form_sending', ({ form, drafts }) => isOwn(form) && drafts.push(draft), siteId),
            CoreEvents.on(CoreEvents.FORM_ACTION, ({ form }) => isOwn(form) && void draft.drop(), siteId),
        ];
        this.draft = draft;
        this.releases.push(() => listeners.forEach(listener => listener.off()));
    }

    private async restoreDraft(): Promise<void> {
        const { control } = this;
        const restored = control && (await this.draft?.restore().catch(() => undefined));
        if (!restored) {
            return;
        }

        control.setValue(restored.text, { emitEvent: false });
        control.markAsDirty();
        control.markAsTouched();
        this.setContent(restored.text);
        this.contentChanged.emit(restored.text);
        if (restored.isChanged) {
            this.showMessage('core.editor.textrecovered', RESTORE_MESSAGE_CLEAR_TIME);
        }
    }

    private showMessage(key: string, time: number): void {
        clearTimeout(this.messageTimer);
        this.infoMessage = key;
        this.messageTimer = setTimeout(() => (this.infoMessage = undefined), time);
    }

    private async maximizeEditorSize(): Promise<void> {
        await nextTicks(5);
        await this.fillPage();
    }

    /** Stretches the editor over the page's unused height. */
    private async fillPage(): Promise<void> {
        const height = this.element.offsetHeight + (await getFreeHeight(this.content));

        if (height > MIN_HEIGHT) {
            this.element.style.setProperty('--core-rte-height', `${height - 1}px`);
        } else {
            this.element.style.removeProperty('--core-rte-height');
        }
    }

    private useLabelOfItem(): void {
        const item = this.element.closest('ion-item');
        item?.classList.add('item-rte');

        const label = item?.querySelector('ion-label');
        if (!label || this.ariaLabelledBy) {
            return;
        }

        const update = (): void => void (this.ariaLabelledBy = label.id || undefined);
        const observer = new MutationObserver(update);
        observer.observe(label, { attributes: true, attributeFilter: ['id'] });
        label.id ||= `${this.name}-${Date.now()}-label`;
        update();
        this.releases.push(() => observer.disconnect());
    }
}

import {
    type AfterViewInit,
    Component,
    computed,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnDestroy,
    Output,
    signal,
    ViewChild,
} from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CorePlatform } from '@core/services/platform';
import { CoreUtils } from '@core/services/utils/utils';
import type { EditorCommand } from '../../classes/commands';

const BUTTON_WIDTH = 44;
const ARROW_WIDTH = 44;

interface FormatButton {
    /** Language key. */
    label: string;
    icon?: string;

    /** The level, for a heading button. */
    level?: number;

    /** The tag of the style that the button shows as active. */
    style: string;
    command: EditorCommand;
}

const getHeadingButton = (level: number): FormatButton => ({
    label: 'core.editor.heading',
    level,
    style: `h${level}`,
    command: { name: `h${level}`, parameters: 'block' },
});

const getStyleButton = (label: string, icon: string, style: string, name: string): FormatButton => ({
    label: `core.editor.${label}`,
    icon,
    style,
    command: { name, parameters: style },
});

/**
 * The editor's buttons. If they don't all fit, the toolbar shows as many as it can, with arrows to scroll to the
 * others.
 */
@Component({
    selector: 'core-editor-toolbar',
    imports: [BASIC_PARTS],
    templateUrl: './toolbar.html',
    styleUrl: './toolbar.scss',
    // Keeps the focus and the selection in the text. The click event still fires.
    host: { '(mousedown)': '$event.preventDefault()' },
})
export class CoreEditorToolbarComponent implements AfterViewInit, OnDestroy {
    @Input() activeStyles: string[] = [];

    /** Whether the editor shows the HTML source. */
    @Input() isPlain = false;

    @Output() readonly command = new EventEmitter<EditorCommand>();
    @Output() readonly toggle = new EventEmitter<void>();
    @Output() readonly scan = new EventEmitter<void>();

    @ViewChild('strip', { static: true }) protected strip!: ElementRef<HTMLElement>;

    protected readonly buttons: FormatButton[] = [
        getStyleButton('bold', 'fas-bold', 'strong', 'bold'),
        getStyleButton('italic', 'fas-italic', 'em', 'italic'),
        getStyleButton('bulletedlist', 'fas-list-ul', 'ul', 'insertUnorderedList'),
        getStyleButton('numberedlist', 'fas-list-ol', 'ol', 'insertOrderedList'),
        ...[3, 4, 5].map(getHeadingButton),
        {
            label: 'core.editor.paragraph',
            icon: 'fas-paragraph',
            style: 'p',
            command: { name: 'p', parameters: 'block' },
        },
        getStyleButton('underline', 'fas-underline', 'u', 'underline'),
        getStyleButton('strikethrough', 'fas-strikethrough', 'strike', 'strikeThrough'),
    ];
    protected readonly canScanQR = CoreUtils.canScanQR();
    protected readonly firstVisible = signal(0);
    protected readonly buttonCount = signal(0);
    protected readonly hasArrows = computed(() => this.layout().hasArrows);
    protected readonly shownCount = computed(() => this.layout().shown);

    private readonly width = signal(0);
    private readonly layout = computed(() => layOut(this.width(), this.buttonCount()));
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;
    private readonly resizes = new ResizeObserver(() => this.width.set(this.element.offsetWidth));

    ngAfterViewInit(): void {
        const strip = this.strip.nativeElement;
        this.buttonCount.set(strip.children.length);
        this.resizes.observe(this.element);
        strip.addEventListener('scroll', () =>
            this.firstVisible.set(Math.round(Math.abs(strip.scrollLeft) / BUTTON_WIDTH)),
        );
    }

    ngOnDestroy(): void {
        this.resizes.disconnect();
    }

    /** Scrolls to the next or the previous set of buttons. */
    protected slide(direction: 1 | -1): void {
        this.strip.nativeElement.scrollBy({
            left: direction * this.shownCount() * BUTTON_WIDTH * (CorePlatform.isRTL ? -1 : 1),
            behavior: CorePlatform.prefersReducedMotion() ? 'instant' : 'smooth',
        });
    }
}

/** How many buttons are shown at a time, and whether there must be arrows to the others. */
export function layOut(width: number, buttonCount: number): { shown: number; hasArrows: boolean } {
    if (!width || width > buttonCount * BUTTON_WIDTH) {
        return { shown: buttonCount, hasArrows: false };
    }

    return { shown: Math.max(1, Math.floor((width - 2 * ARROW_WIDTH) / BUTTON_WIDTH)), hasArrows: true };
}

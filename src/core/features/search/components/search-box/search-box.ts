import {
    booleanAttribute,
    Component,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnChanges,
    Output,
    type SimpleChanges,
} from '@angular/core';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreAutoFocusDirective } from '@core/directives/auto-focus';
import { CoreApp } from '@core/services/app';
import { ignoreErrors } from '@core/utils/promises';
import { CoreSearchHistory } from '../../services/search-history';

/**
 * A box to search with, which offers what was searched for before:
 *
 *     <core-search-box searchArea="glossary" (onSubmit)="search($event)" (onClear)="clearSearch()" />
 */
@Component({
    selector: 'core-search-box',
    imports: [BASIC_PARTS, CoreAutoFocusDirective, FORM_PARTS, LIST_PARTS],
    templateUrl: './search-box.html',
    styleUrl: './search-box.scss',
    host: { '(focusin)': 'openHistory()', '(focusout)': 'focusLeft($event)', '(keydown.escape)': 'isOpen = false' },
})
export class CoreSearchBoxComponent implements OnChanges {
    /** What the box says while it is empty. */
    @Input() placeholder = '';
    /** Its name for screen readers; the placeholder unless given. */
    @Input() searchLabel = '';
    /** What the page searches for by itself, such as what a link names. */
    @Input() initialSearch = '';
    /** The fewest letters worth a search. */
    @Input() lengthCheck = 3;
    @Input({ transform: booleanAttribute }) disabled = false;
    /** Gives the box the focus when it is shown, for pages that are opened to search. */
    @Input({ transform: booleanAttribute }) autoFocus = false;
    /** Boxes with the same area share what they remember; without one nothing is remembered. */
    @Input() searchArea = '';

    /** Emits the text that the user searches for. */
    @Output() readonly onSubmit = new EventEmitter<string>();
    @Output() readonly onClear = new EventEmitter<void>();

    protected searchText = '';
    protected history: string[] = [];
    protected isOpen = false;
    private hasFocus = false;
    private searched = '';
    private readonly element: HTMLElement = inject(ElementRef).nativeElement;

    protected get suggestions(): string[] {
        const text = this.searchText.trim().toLowerCase();

        return this.history.filter(entry => entry.toLowerCase() !== text && entry.toLowerCase().includes(text));
    }

    ngOnChanges({ initialSearch }: SimpleChanges): void {
        if (initialSearch) {
            this.searchText = this.searched = this.initialSearch;
        }
    }

    /** Searches, unless there is too little text. */
    async submit(text = this.searchText): Promise<void> {
        text = text.trim();
        if (this.disabled || !text || text.length < this.lengthCheck) {
            return;
        }

        CoreApp.closeKeyboard();
        this.isOpen = false;
        this.searchText = this.searched = text;
        this.onSubmit.emit(text);

        if (this.searchArea) {
            await ignoreErrors(CoreSearchHistory.insertOrUpdateSearchText(this.searchArea, text));
        }
    }

    protected type(text: string): void {
        this.searchText = text;
        if (!text) {
            this.clear();
        }
    }

    protected clear(): void {
        this.searchText = '';
        // Clearing what was never searched for changes nothing on the screen.
        if (this.searched) {
            this.searched = '';
            this.onClear.emit();
        }
    }

    protected async openHistory(): Promise<void> {
        this.hasFocus = true;
        if (!this.searchArea || this.isOpen) {
            return;
        }

        const rows = await ignoreErrors(CoreSearchHistory.getSearchHistory(this.searchArea));
        this.history = rows?.map(({ searchedtext }) => searchedtext) ?? [];
        this.isOpen = this.hasFocus;
    }

    protected focusLeft({ relatedTarget }: FocusEvent): void {
        if (!this.element.contains(relatedTarget as Node | null)) {
            this.isOpen = this.hasFocus = false;
        }
    }
}

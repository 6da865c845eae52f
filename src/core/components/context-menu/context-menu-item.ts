/*
 * Draws nothing itself, but holds the settings of one entry and registers with the menu around it,
 * which it gets by injection. At its start it settles what kind of entry it is and only then hands
 * itself over. The menu sorts and filters the entries, and the popover's template reads their
 * fields directly. Later it reports when it is hidden or shown again, and it leaves the menu when
 * it is destroyed.
 */
import {
    booleanAttribute,
    Component,
    EventEmitter,
    inject,
    Input,
    type OnChanges,
    type OnDestroy,
    type OnInit,
    Output,
    type SimpleChanges,
} from '@angular/core';
import { CoreLogger } from '@core/singletons/logger';
import { CoreContextMenuComponent } from './context-menu';

/** One action of a context menu: a link, or whatever its listener does. */
@Component({
    selector: 'core-context-menu-item',
    template: '',
})
export class CoreContextMenuItemComponent implements OnInit, OnChanges, OnDestroy {
    @Input() content?: string;
    @Input() ariaAction?: string;

    /** Higher comes first. */
    @Input() priority = 1;
    @Input() href?: string;

    /** Lets the app open the link itself where it can. */
    @Input() captureLink: boolean | string = false;
    @Input() autoLogin: boolean | string = true;
    @Input() closeOnClick: boolean | string = true;
    @Input() showBrowserWarning: boolean | string = true;
    @Input() toggle?: boolean = false;
    @Input({ transform: booleanAttribute }) hidden = false;
    @Input() iconAction?: string;
    @Input() badge?: string;

    /** Has no effect any more. */
    @Input() iconDescription?: string;

    @Output() readonly action = new EventEmitter<() => void>();
    @Output() readonly onClosed = new EventEmitter<void>();
    @Output() readonly toggleChange = new EventEmitter<boolean>();

    hasAction = false;

    /** Whether the menu shows a switch. */
    isToggle = false;
    protected destroyed = false;
    private readonly ctxtMenu = inject(CoreContextMenuComponent);

    ngOnInit(): void {
        // 0 counts as not given and becomes 1, so only a negative number sorts below the default.
        this.priority = this.priority || 1;
        this.hasAction = this.action.observed;
        this.isToggle = this.iconAction === 'toggle' || this.toggleChange.observed;
        this.ariaAction ??= this.content;

        // A listener wins over an address. This has to come before captureLink is worked out,
        // which is then false as well.
        if (this.hasAction) {
            this.href = '';
        }
        // Attributes arrive as strings, and 'false' would be truthy, hence the comparison with
        // 'true'.
        this.captureLink = !!this.href && (this.captureLink === true || this.captureLink === 'true');

        if (this.iconDescription) {
            CoreLogger.getInstance('CoreContextMenuItemComponent').warn(
                'iconDescription Input is deprecated and should not be used',
            );
        }

        if (!this.destroyed) {
            this.ctxtMenu.addItem(this);
        }
    }

    ngOnChanges({ content, hidden }: SimpleChanges): void {
        // The label follows the text only while both are the same; a label given separately stays.
        if (content && !content.firstChange && this.ariaAction === content.previousValue) {
            this.ariaAction = this.content;
        }
        // The first value needs no report, as addItem makes the menu build its list anyway.
        if (hidden && !hidden.firstChange) {
            this.ctxtMenu.itemsChanged();
        }
    }

    ngOnDestroy(): void {
        this.destroyed = true;
        this.ctxtMenu.removeItem(this);
    }

    toggleChanged(event: Event): void {
        if (this.toggle === undefined) {
            return;
        }

        event.preventDefault();
        event.stopPropagation();
        this.toggleChange.emit(this.toggle);
    }
}

import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { GlossaryListItem } from '../../classes/entries-source';

/** An entry with what stands above it, where a new group begins. */
export interface ListedEntry {
    item: GlossaryListItem;
    isWaiting: boolean;

    /** The user's own, which a teacher hasn't approved yet. */
    isPending?: boolean;
    divider?: string;
}

/** A stretch of a glossary's list. There can be thousands of entries: the browser draws only the stretches that are seen. */
@Component({
    selector: 'addon-mod-glossary-entries',
    imports: [BASIC_PARTS, CoreFormatTextDirective, LIST_PARTS],
    changeDetection: ChangeDetectionStrategy.OnPush,
    templateUrl: './entries.html',
    styleUrl: './entries.scss',
})
export class AddonModGlossaryEntriesComponent {
    @Input({ required: true }) entries!: ListedEntry[];
    @Input({ required: true }) open!: (item: GlossaryListItem) => Promise<void>;
    @Input({ required: true }) moduleId!: number;
    @Input({ required: true }) courseId!: number;

    /** The entry that is open beside the list. */
    @Input() selected?: GlossaryListItem | null;
}

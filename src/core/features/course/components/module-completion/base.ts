import { Directive, EventEmitter, Input, type OnChanges, Output, type SimpleChanges } from '@angular/core';
import type { ModuleCompletionData } from '../../services/types';

/** Base of what shows how far the user is with an activity. */
@Directive()
export class CoreCourseModuleCompletionBaseComponent implements OnChanges {
    @Input() completion?: ModuleCompletionData;
    @Input() moduleId?: number;
    @Input() moduleName?: string;

    /** The user has changed it here. */
    @Output() readonly completionChanged = new EventEmitter<ModuleCompletionData>();

    ngOnChanges(changes: SimpleChanges): void {
        if (changes['completion'] && this.completion) {
            void this.calculateData();
        }
    }

    protected calculateData(): void | Promise<void> {
        // Each works out what it shows.
    }
}

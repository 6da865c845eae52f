import { Component, EventEmitter, Input, Output } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { ScormTocEntry } from '../../services/types';

/** Lists the parts of a learning package, with how far the user is. */
@Component({
    selector: 'addon-mod-scorm-scos',
    imports: [BASIC_PARTS, CoreFormatTextDirective, LIST_PARTS],
    templateUrl: './scos.html',
    styleUrl: './scos.scss',
})
export class AddonModScormScosComponent {
    @Input() toc: readonly ScormTocEntry[] = [];

    /** The id of the part that is open. */
    @Input() selected?: number;

    /** Whether nothing can be opened at all. */
    @Input() isLocked = false;
    @Output() readonly choose = new EventEmitter<ScormTocEntry>();
}

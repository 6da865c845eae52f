import { booleanAttribute, Component, Input } from '@angular/core';
import { CoreFormatTextDirective } from '@core/directives/format-text';

/** One cell of a report, with the name of its column where no table tells it. */
@Component({
    selector: 'core-report-builder-report-column',
    imports: [CoreFormatTextDirective],
    template: `
        @if (header) {
            <span class="core-soft">
                <core-format-text [text]="header" contextLevel="system" [contextInstanceId]="0" />
            </span>
        }
        @if (isString && column) {
            <core-format-text
                [text]="$any(column)"
                [component]="source"
                contextLevel="system"
                [contextInstanceId]="0"
            />
        } @else {
            {{ column || column === 0 ? column : '–' }}
        }
    `,
    styles: `
        :host {
            display: block;
            overflow-wrap: anywhere;
        }

        .core-soft {
            display: block;
            margin-top: var(--core-space-1);
            font-size: var(--core-text-sm);
            font-weight: normal;
        }
    `,
})
export class CoreReportBuilderReportColumnComponent {
    @Input() header = '';
    @Input() column?: string | number | null;

    /** Whether the cell is a text of the site, which can hold markup. */
    @Input({ transform: booleanAttribute }) isString = false;

    /** What the report reads: files in its cells are kept under this name. */
    @Input() source = '';
}

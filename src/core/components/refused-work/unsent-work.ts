import { Component, EventEmitter, Input, type OnChanges, type OnDestroy, type OnInit, Output } from '@angular/core';
import type { CoreOutboxSyncProvider } from '@core/classes/outbox/outbox-sync';
import { isSameRow } from '@core/classes/outbox/rows';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreRefusedWork, type RefusedPiece } from '@core/services/refused-work';
import { CoreSites } from '@core/services/sites';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreRefusedWorkComponent } from './refused-work';

/**
 * Stands beside work that isn't on the site. In a form it says what the site has refused there, and in a list, with the row,
 * what has become of that one:
 *
 *     <core-unsent-work [service]="sync" [syncId]="syncId" />
 *     <core-unsent-work [service]="sync" [syncId]="syncId" [row]="reply" />
 */
@Component({
    selector: 'core-unsent-work',
    imports: [BASIC_PARTS, CoreRefusedWorkComponent],
    template: `
        @for (work of refused; track work.row) {
            @if (change.observed) {
                <core-refused-work [work]="work" (change)="change.emit($event)" (settled)="load()" />
            } @else {
                <core-refused-work
                    [work]="work"
                    [show]="row ? 'reason' : 'text'"
                    [isEdited]="isEdited"
                    (settled)="load()"
                />
            }
        } @empty {
            @if (row) {
                <ion-icon name="fas-clock" aria-hidden="true" />
                {{ waitingText | translate }}
            }
        }
        @if (send && !(row && refused.length)) {
            <ion-button fill="clear" size="small" [core-action]="send">
                <ion-icon slot="start" name="fas-arrows-rotate" aria-hidden="true" />
                {{ 'core.settings.synchronizenow' | translate }}
            </ion-button>
        }
    `,
    styles: `
        core-refused-work + core-refused-work {
            margin-top: var(--core-space-1);
        }

        ion-button {
            vertical-align: middle;
        }
    `,
    // An empty box would still take a place in a grid.
    host: { '[hidden]': '!row && !refused.length && !send' },
})
export class CoreUnsentWorkComponent implements OnChanges, OnDestroy, OnInit {
    @Input({ required: true }) service!: Pick<CoreOutboxSyncProvider, 'component'>;
    @Input({ required: true }) syncId!: string | number;
    @Input() row?: object;

    /** Whether a form with the row is open beside it. Not needed inside a `form` element. */
    @Input() isEdited = false;

    /** Language key of what to say as long as the row waits. */
    @Input() waitingText = 'core.notsentyet';

    /** Sends what waits. There is a button for it then. */
    @Input() send?: () => Promise<unknown>;

    /** For forms of plain words: the row that the user wants to change. The form keeps it from then on. */
    @Output() readonly change = new EventEmitter<never>();

    protected refused: RefusedPiece[] = [];
    private changes?: ListenerHandle;
    private readonly siteId = CoreSites.getCurrentSiteId();

    ngOnInit(): void {
        this.changes = CoreEvents.on('refused_work_changed', () => void this.load(), this.siteId);
    }

    ngOnChanges(): void {
        void this.load();
    }

    ngOnDestroy(): void {
        this.changes?.off();
    }

    protected async load(): Promise<void> {
        const { service, syncId, row } = this;
        const refused = await CoreRefusedWork.getAll(this.siteId, {
            component: service.component,
            syncid: String(syncId),
        });

        if (syncId === this.syncId && row === this.row) {
            this.refused = row
                ? refused.filter(({ rows }) => rows.some(part => isSameRow(JSON.parse(part.row) as object, row)))
                : refused;
        }
    }
}

/*
 * Lists an activity's groups and passes the user's pick to the parent as a number. The list
 * appears only with separate or visible groups and at least one group; otherwise the host holds no
 * element or text, so `:empty` takes its padding away too. The choice itself stays with the
 * parent, which hands in `selected` and hears of a new one through `selectedChange`.
 */
import { ChangeDetectionStrategy, Component, EventEmitter, Input, Output } from '@angular/core';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { BASIC_PARTS, FORM_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { ActivityGroupInfo } from '@core/services/groups';

/** Chooses whose work an activity shows, where it has groups. */
@Component({
    selector: 'core-group-selector',
    imports: [BASIC_PARTS, CoreComboboxComponent, CoreFormatTextDirective, FORM_PARTS],
    changeDetection: ChangeDetectionStrategy.OnPush,
    template: `
        @if (groupInfo && (groupInfo.separateGroups || groupInfo.visibleGroups) && groupInfo.groups.length) {
            <core-combobox
                [label]="(groupInfo.separateGroups ? 'core.groupsseparate' : 'core.groupsvisible') | translate"
                [selection]="selected"
                (onChange)="selectedChange.emit(asNumber($event))"
            >
                @for (group of groupInfo.groups; track group.id) {
                    <ion-select-option [value]="group.id">{{ group.name }}</ion-select-option>
                }
            </core-combobox>
            @if (multipleGroupsMessage && groupInfo.groups.length > 1) {
                <p class="core-group-message">
                    <core-format-text
                        contextLevel="course"
                        [contextInstanceId]="courseId"
                        [text]="multipleGroupsMessage"
                    />
                </p>
            }
        }
    `,
    styles: `
        :host {
            display: block;
            padding: var(--core-space-2) var(--core-space-2) 0;
        }

        :host:empty {
            display: none;
        }

        .core-group-message {
            margin-top: var(--core-space-1);
            font-size: var(--core-text-sm);
            color: var(--core-text-soft);
        }
    `,
})
export class CoreGroupSelectorComponent {
    /**
     * With OnPush, a new object here redraws the list, but a change inside the old object doesn't.
     * If both kinds of groups are set, the label says "separate".
     */
    @Input() groupInfo?: ActivityGroupInfo;

    /** For users who are in several groups. */
    @Input() multipleGroupsMessage?: string;

    /** 0 stands for all participants. */
    @Input() selected?: number;
    /**
     * Context for formatting `multipleGroupsMessage`; the list works without it.
     */
    @Input() courseId?: number;
    /**
     * Named after `selected`, so that a parent can bind both with `[(selected)]`.
     */
    @Output() readonly selectedChange = new EventEmitter<number>();

    /**
     * Turns "5" into 5. An `undefined` would become NaN, and `null` or "" would become 0, which
     * means all participants.
     */
    protected asNumber(value: unknown): number {
        return Number(value);
    }
}

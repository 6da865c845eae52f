import { Component, Input, type OnChanges } from '@angular/core';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreUser } from '@core/features/user/services/user';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { ignoreErrors } from '@core/utils/promises';
import type { NotificationKind, NotificationProcessor, NotificationsComponent } from '../services/types';

/** What the site keeps apart. Only older ones tell people who are on the site from those who aren't. */
type Field = 'enabled' | 'loggedin' | 'loggedoff';

interface Switch {
    text: string;
    kind: NotificationKind;
    processor: NotificationProcessor;
    fields: Field[];
    isSaving?: boolean;
}

/** Turns the ways of delivery on and off for kinds of notifications. Each switch saves at once. */
@Component({
    selector: 'addon-notifications-switches',
    imports: [BASIC_PARTS, FORM_PARTS, LIST_PARTS],
    template: `
        <ion-list class="core-card-list">
            @for (item of switches; track item) {
                <ion-item class="ion-text-wrap">
                    @if (item.processor.locked) {
                        <ion-label>
                            {{ item.text }}
                            <p>{{ item.processor.lockedmessage }}</p>
                        </ion-label>
                    } @else {
                        <ion-toggle
                            [checked]="isOn(item.processor, item.fields)"
                            [disabled]="item.isSaving"
                            (ionChange)="change(item, $event.target)"
                        >
                            {{ item.text }}
                        </ion-toggle>
                    }
                </ion-item>
            }
        </ion-list>
    `,
    styles: `
        ion-toggle::part(label) {
            white-space: normal;
        }
    `,
})
export class AddonNotificationsSwitchesComponent implements OnChanges {
    @Input({ required: true }) kinds!: NotificationKind[];

    /** Shows this way of delivery only. */
    @Input() processorName?: string;

    /** One switch also where the site keeps two states. */
    @Input() isSimple = false;

    /** What the site calls it when no way is left. */
    @Input() none = 'none';

    /** Edits the cached preferences. Called also when the screen has closed before the site's answer. */
    @Input({ required: true }) store!: (edit: (components: NotificationsComponent[]) => void) => Promise<void>;

    protected switches: Switch[] = [];

    /** Each change begins with what the one before has left on the site. */
    private lastSaving: Promise<unknown> = Promise.resolve();

    ngOnChanges(): void {
        const { processorName } = this;

        this.switches = this.kinds.flatMap(kind =>
            kind.processors
                .filter(({ name }) => !processorName || name === processorName)
                .flatMap(processor => this.getSwitches(kind, processor)),
        );
    }

    protected isOn(processor: NotificationProcessor, fields: Field[]): boolean {
        return fields.some(field => (field === 'enabled' ? processor.enabled : processor[field]?.checked));
    }

    protected async change(item: Switch, toggle: HTMLIonToggleElement): Promise<void> {
        const { processor, fields } = item;
        const wasOn = this.isOn(processor, fields);

        this.turn(item, !wasOn);
        item.isSaving = true;
        const saving = this.lastSaving.then(() => this.save(item, !wasOn));
        this.lastSaving = ignoreErrors(saving);
        try {
            await saving;
            await ignoreErrors(this.store(components => this.turnStored(components, item, !wasOn)));
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            this.turn(item, wasOn);
            // When it fails at once, nothing has changed for the template.
            toggle.checked = wasOn;
        } finally {
            item.isSaving = false;
        }
    }

    /** The site keeps the ways of a kind in one list. Those that were changed elsewhere since stay as they are there. */
    private async save({ kind, processor, fields }: Switch, isOn: boolean): Promise<void> {
        await Promise.all(
            fields.map(async field => {
                const name = (field !== 'enabled' && processor[field]?.name) || field;
                const preference = `${kind.preferencekey}_${name}`;
                const onSite = await ignoreErrors(CoreUser.getUserPreferenceOnline(preference, undefined, true));
                const names = kind.processors
                    .filter(other =>
                        other === processor
                            ? isOn
                            : (onSite?.split(',').includes(other.name) ?? this.isOn(other, fields)),
                    )
                    .map(({ name }) => name);

                await CoreUser.updateUserPreference(preference, names.join() || this.none);
            }),
        );
    }

    private getSwitches(kind: NotificationKind, processor: NotificationProcessor): Switch[] {
        const text = (this.processorName ? kind.displayname : processor.displayname) ?? processor.name;
        // Newer sites may still send what they no longer look at.
        const hasStates = !CoreSites.getCurrentSite()?.isVersionGreaterEqualThan('4.0');
        const states = (['loggedin', 'loggedoff'] as const).filter(field => hasStates && processor[field]);

        return states.length && !this.isSimple && !processor.locked
            ? states.map(field => ({
                  text: `${text}, ${processor[field]!.displayname}`,
                  kind,
                  processor,
                  fields: [field],
              }))
            : [{ text, kind, processor, fields: states.length ? states : ['enabled'] }];
    }

    private turnStored(components: NotificationsComponent[], { kind, processor, fields }: Switch, isOn: boolean): void {
        components
            .flatMap(({ notifications }) => notifications)
            .filter(({ preferencekey }) => preferencekey === kind.preferencekey)
            .flatMap(({ processors }) => processors)
            .filter(({ name }) => name === processor.name)
            .forEach(stored => this.turn({ processor: stored, fields }, isOn));
    }

    private turn({ processor, fields }: Pick<Switch, 'processor' | 'fields'>, isOn: boolean): void {
        for (const field of fields) {
            if (field === 'enabled') {
                processor.enabled = isOn;
            } else {
                processor[field]!.checked = isOn;
            }
        }
    }
}

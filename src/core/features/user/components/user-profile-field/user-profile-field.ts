import { booleanAttribute, Component, Input, type OnChanges, type Type } from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { CoreDynamicComponent } from '@core/components/dynamic-component/dynamic-component';
import { CoreUserProfileFieldDelegate, type UserProfileField } from '../../services/user-profile-field-delegate';

/** One of the fields that a site adds to its users' profiles. Shows nothing for kinds that the app doesn't know. */
@Component({
    selector: 'core-user-profile-field',
    imports: [CoreDynamicComponent],
    template: '<core-dynamic-component [component]="componentClass" [data]="data" />',
})
export class CoreUserProfileFieldComponent implements OnChanges {
    @Input() field?: UserProfileField;
    @Input({ transform: booleanAttribute }) edit = false;
    @Input({ transform: booleanAttribute }) disabled = false;

    /** Where the field's control goes while the field is edited. */
    @Input() form?: FormGroup;

    protected componentClass?: Type<object>;
    protected data: Record<string, unknown> = {};

    async ngOnChanges(): Promise<void> {
        const { field, edit, disabled, form } = this;

        if (field) {
            this.data = { field, edit, disabled, form };
            this.componentClass = await CoreUserProfileFieldDelegate.getFieldComponent(field);
        }
    }
}

/*
 * Shows one long-text profile field. With a control from the base class it draws a label, a rich
 * text editor and an error line; without one it hands the field to the component that shows a
 * stored value. The class adds no logic, so the template rests wholly on what the base class
 * provides.
 */
import { Component } from '@angular/core';
import { CoreMarkRequiredComponent } from '@core/components/mark-required/mark-required';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreEditorRichTextEditorComponent } from '@core/features/editor/components/rich-text-editor/rich-text-editor';
import { CoreUserProfileFieldBaseComponent } from '@core/features/user/components/user-profile-field/base-component';
import { CoreUserProfileFieldValueComponent } from '@core/features/user/components/user-profile-field/field-value';

/**
 * The name stands in a paragraph and not in a label element, so its id and the editor's
 * ariaLabelledBy must stay built alike: shortname "bio" gives "profile-field-bio" in both. The
 * error waits until the control is touched as well as invalid.
 */
@Component({
    selector: 'addon-user-profile-field-textarea',
    imports: [
        BASIC_PARTS,
        CoreEditorRichTextEditorComponent,
        CoreMarkRequiredComponent,
        CoreUserProfileFieldValueComponent,
    ],
    template: `
        @if (control) {
            <p [id]="'profile-field-' + field?.shortname" [core-mark-required]="required">{{ field?.name }}</p>
            <core-rich-text-editor
                [control]="control"
                [name]="'profile_field_' + field?.shortname"
                [ariaLabelledBy]="'profile-field-' + field?.shortname"
            />
            @if (control.touched && control.invalid) {
                <p class="core-error" role="alert">{{ errorText }}</p>
            }
        } @else {
            <core-user-profile-field-value [field]="field" />
        }
    `,
    styles: `
        p {
            margin: 0 0 var(--core-space-half);
            font-size: var(--core-text-sm);
            color: var(--core-text-soft);
        }

        .core-error {
            margin: var(--core-space-half) 0 0;
            color: var(--core-danger);
        }
    `,
})
export class AddonUserProfileFieldTextareaComponent extends CoreUserProfileFieldBaseComponent {}

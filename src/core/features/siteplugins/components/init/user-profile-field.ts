/*
 * Shows a plug-in's template for one profile field, with the handler that the delegate of profile
 * fields names for the field's type.
 */
import { Component } from '@angular/core';
import { CoreCompileHtmlComponent } from '@core/features/compile/components/compile-html/compile-html';
import {
    CoreUserProfileFieldDelegate,
    type UserProfileField,
} from '@core/features/user/services/user-profile-field-delegate';
import { COMPILE_INIT_TEMPLATE, CoreSitePluginsCompileInitComponent } from '../../classes/compile-init-component';

/** A field of people's profiles. */
@Component({
    selector: 'core-site-plugins-user-profile-field',
    imports: [CoreCompileHtmlComponent],
    template: COMPILE_INIT_TEMPLATE,
})
export class CoreSitePluginsUserProfileFieldComponent extends CoreSitePluginsCompileInitComponent {
    protected readonly dataNames = ['field', 'edit', 'disabled', 'form'];

    protected getHandlerName(): string {
        const { type, datatype } = this.getGiven<UserProfileField>('field');

        // `type` wins if a record has both. One with only `datatype: 'menu'` asks for `menu`, and
        // one with neither still passes a string.
        return CoreUserProfileFieldDelegate.getHandlerName(type || datatype || '');
    }
}

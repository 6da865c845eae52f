import { Component, Input, type OnChanges } from '@angular/core';
import { getPlainName } from '@core/services/utils/text/plain-name';

/** The name of a site without markup, in the user's language. Nobody needs to be signed in there. */
@Component({ selector: 'core-login-site-name', template: '{{ text }}' })
export class CoreLoginSiteNameComponent implements OnChanges {
    @Input() name?: string;

    protected text = '';

    async ngOnChanges(): Promise<void> {
        const { name } = this;
        const text = await getPlainName(name);

        if (name === this.name) {
            this.text = text;
        }
    }
}

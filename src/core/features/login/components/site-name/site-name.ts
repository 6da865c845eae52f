import { Component, Input, type OnChanges } from '@angular/core';
import { CoreLang } from '@core/services/lang';
import { CoreTextUtils } from '@core/services/utils/text';

/** The name of a site without markup, in the user's language. Nobody needs to be signed in there. */
@Component({ selector: 'core-login-site-name', template: '{{ text }}' })
export class CoreLoginSiteNameComponent implements OnChanges {
    @Input() name?: string;

    protected text = '';

    async ngOnChanges(): Promise<void> {
        const { name } = this;
        const text = await getPlainSiteName(name);

        if (name === this.name) {
            this.text = text;
        }
    }
}

export async function getPlainSiteName(name = ''): Promise<string> {
    // Most names have no marks of languages, and need not wait for those who read them.
    const text = /[<{]/.test(name) ? await CoreLang.filterMultilang(name) : name;

    return CoreTextUtils.cleanTags(text, { singleLine: true });
}

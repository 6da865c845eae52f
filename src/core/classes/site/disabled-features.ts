import { CoreTextUtils } from '@core/services/utils/text';
import type { SiteConfig } from './types';

/** Knows which features of the app a site has switched off. Menus ask for hundreds of names in a row. */
export class DisabledFeatures {
    private setting = '';
    /** The disabled features under their current names, each enclosed in commas. */
    private names = '';

    has(config: SiteConfig | undefined, name: string): boolean {
        const setting = config?.tool_mobile_disabledfeatures ?? '';

        if (setting !== this.setting) {
            this.setting = setting;
            this.names = setting && `,${CoreTextUtils.treatDisabledFeatures(setting)},`;
        }

        return this.names.includes(`,${name},`);
    }
}

import { Component, Input, type OnChanges } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreUrl } from '@core/singletons/url';
import { getPlainName } from '@core/services/utils/text/plain-name';

const APP_LOGO = 'assets/img/login_logo.png';

/** Says which site the user signs in to: its picture, or else its first letter, and its name. */
@Component({
    selector: 'core-login-site-header',
    template: `
        @if (logo) {
            <img [src]="logo" alt="" (error)="logo = undefined" />
        } @else {
            <span class="core-login-letter" aria-hidden="true">{{ title.charAt(0) }}</span>
        }
        <h1>{{ title }}</h1>
        <ng-content>
            @if (siteName) {
                <p>{{ address }}</p>
            }
        </ng-content>
    `,
    styleUrl: './site-header.scss',
})
export class CoreLoginSiteHeaderComponent implements OnChanges {
    @Input() siteUrl = '';

    /** Can hold markup. Without it the address stands in. */
    @Input() siteName?: string;
    @Input() logoUrl?: string;

    protected logo?: string;
    /** Empty while the name is put into the user's language: the address would flash. */
    protected title = '';
    protected address = '';

    async ngOnChanges(): Promise<void> {
        const { siteName } = this;

        this.logo = CoreConstants.CONFIG.forceLoginLogo ? APP_LOGO : this.logoUrl;
        this.address = CoreUrl.removeProtocol(this.siteUrl).replace(/\/$/, '');
        if (!siteName) {
            this.title = this.address;

            return;
        }

        const name = await getPlainName(siteName);
        if (siteName === this.siteName) {
            this.title = name || this.address;
        }
    }
}

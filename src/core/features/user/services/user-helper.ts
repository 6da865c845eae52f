import { Injectable } from '@angular/core';
import { RequiredPages } from '@core/features/login/services/login-helper/required-pages';
import { makeSingleton } from '@core/singletons/singletons';
import { Translate } from '@core/singletons/translate';
import type { UserRole } from './types';

/** Small things that the screens with people share. */
@Injectable({ providedIn: 'root' })
export class CoreUserHelperProvider {
    private readonly requiredPages = new RequiredPages();

    formatAddress(address?: string, city?: string, country?: string): string {
        const separator = Translate.instant('core.listsep');

        return [address, city, country].filter(Boolean).join(`${separator} `);
    }

    formatRoleList(roles?: UserRole[]): string {
        const separator = Translate.instant('core.listsep');

        return (roles ?? [])
            .map(({ shortname, name }) => {
                const key = `core.user.${shortname}`;
                const translated = Translate.instant(key);

                return name || (translated === key ? shortname : translated);
            })
            .join(`${separator} `);
    }

    /** Empty for somebody without a name. */
    getUserInitials({ firstname, lastname }: { firstname?: string; lastname?: string }): string {
        return [firstname, lastname]
            .map(name => [...(name?.trim() ?? '')][0] ?? '')
            .join('')
            .toUpperCase();
    }

    /** Asks for what the site needs to know of the user first. Only the account in use can ask. */
    openCompleteProfile(siteId: string): void {
        void this.requiredPages.open('/user/completeprofile', siteId);
    }
}

export const CoreUserHelper = makeSingleton(CoreUserHelperProvider);

/*
 * Picks the message for exceeded login attempts by what the user can still do; with password
 * recovery, the translated parts are sanitized separately and then joined around a link.
 */
import { SecurityContext } from '@angular/core';
import { DomSanitizer } from '@core/singletons/angular';
import { Translate } from '@core/singletons/translate';
import type { Message } from './types';

const PLACEHOLDER = '%%RECOVER_PASSWORD%%';

export function buildExceededAttemptsHTML(canContactSupport: boolean, canRecoverPassword: boolean): Message | null {
    // Without recovery there is no link to insert: the plain translation is enough, or null if
    // support can't be contacted either.
    if (!canRecoverPassword) {
        return canContactSupport ? Translate.instant('core.login.exceededloginattemptswithoutpassword') : null;
    }

    const text = translateSafely(
        canContactSupport ? 'core.login.exceededloginattempts' : 'core.login.exceededloginattemptswithoutsupport',
        { recoverPassword: PLACEHOLDER },
    );
    const linkText = translateSafely('core.login.exceededloginattemptsrecoverpassword');
    const link = `<a href="#" role="button" style="color:inherit">${linkText}</a>`;

    // Angular's sanitizer would strip the link's style, so it runs on the parts and not on the
    // result. The function keeps `$&` in a translation from being expanded.
    return DomSanitizer.bypassSecurityTrustHtml(text.replace(PLACEHOLDER, () => link));
}

/** Sites can change the app's texts. */
function translateSafely(key: string, params?: Record<string, unknown>): string {
    return DomSanitizer.sanitize(SecurityContext.HTML, Translate.instant(key, params)) ?? '';
}

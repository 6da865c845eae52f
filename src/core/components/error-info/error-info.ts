import { Translate } from '@core/singletons/translate';

/**
 * The box with the technical side of an error, for support staff. It is plain markup, because it goes into alerts, where no
 * component can.
 */
export class CoreErrorInfoComponent {
    /** The markup of the box, in which what the site said appears as text. Without details there is none. */
    static render(errorDetails: string, errorCode?: string): string {
        const details = document.createElement('details');
        details.className = 'core-error-info';

        const summary = document.createElement('summary');
        summary.textContent = Translate.instant('core.errordetails');
        details.append(summary);

        for (const text of [errorCode && `${Translate.instant('core.errorcode')} ${errorCode}`, errorDetails]) {
            if (text) {
                const paragraph = document.createElement('p');
                paragraph.textContent = text;
                details.append(paragraph);
            }
        }

        return errorDetails ? details.outerHTML : '';
    }
}

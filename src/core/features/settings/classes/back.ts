import { CoreScreen } from '@core/services/screen';

/** Where "Back" leads from a section that was opened by its address. On tablets the list of sections stands beside it. */
export function getSectionBackHref(): string | undefined {
    return CoreScreen.isMobile ? '/settings' : undefined;
}

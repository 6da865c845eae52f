import { CoreConstants } from '@core/constants';
import { CorePlatform } from '../platform';

export function convertFileSrc(src: string): string {
    return CorePlatform.isMobile() ? src.replace(/^file:\/\//, getPrefix()) : src;
}

export function unconvertFileSrc(src: string): string {
    return CorePlatform.isMobile() ? src.replace(getPrefix(), 'file://') : src;
}

function getPrefix(): string {
    const origin = CorePlatform.isIOS() ? `${CoreConstants.CONFIG.ioswebviewscheme}://localhost` : 'http://localhost';

    return `${origin}/_app_file_`;
}

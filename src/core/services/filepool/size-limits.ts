import { CoreNetwork } from '@core/services/network';

/** Largest file that is downloaded without asking, in bytes. */
export const WIFI_DOWNLOAD_THRESHOLD = 20 * 1024 * 1024;
export const DOWNLOAD_THRESHOLD = 2 * 1024 * 1024;

/** The limit for downloads that nobody has asked for, on the present connection. */
export function getUnaskedLimit(): number {
    return CoreNetwork.isWifi() ? WIFI_DOWNLOAD_THRESHOLD : DOWNLOAD_THRESHOLD;
}

/** Whether a file of this size may be downloaded without asking. */
export function shouldDownload(size: number): boolean {
    return size <= getUnaskedLimit();
}

import { CoreWS } from '@core/services/ws';

/** Resolves with false when there is no answer in time. */
export async function checkRedirect(url: string): Promise<boolean> {
    try {
        const response = await fetch(url, { signal: AbortSignal.timeout(CoreWS.getRequestTimeout()) });

        return response.redirected;
    } catch {
        return false;
    }
}

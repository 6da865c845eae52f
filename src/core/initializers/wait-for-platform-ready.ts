/*
 * Holds back whoever awaits it until CorePlatform is ready, and rejects if that fails.
 */
import { CorePlatform } from '@core/services/platform';

export default async function waitForPlatformReady(): Promise<void> {
    await CorePlatform.ready();
}

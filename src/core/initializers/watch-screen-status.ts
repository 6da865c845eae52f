/*
 * Starts watching the viewport and the orientation, without waiting for the latter.
 */
import { CoreScreen } from '@core/services/screen';

export default function watchScreenStatus(): void {
    CoreScreen.watchViewport();
    void CoreScreen.watchOrientation();
}

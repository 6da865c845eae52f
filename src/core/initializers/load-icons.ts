import { CoreIcons } from '@core/singletons/icons';
import { ignoreErrors } from '@core/utils/promises';

/** Nothing waits for them: until they are there, each icon loads by itself. */
export default function loadIcons(): void {
    void ignoreErrors(CoreIcons.load());
}

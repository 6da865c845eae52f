import { makeEnvironmentProviders } from '@angular/core';
import { CoreAppProvider } from '@core/services/app';
import { onAppStart } from '@core/utils/feature';

/** Lets a test driver work the app by the words on the screen. People never load any of it. */
export const TestingModule = makeEnvironmentProviders([
    onAppStart(async () => {
        if (CoreAppProvider.isAutomated()) {
            const [{ TestingBehatRuntime }, { setDatesTimezone }] = await Promise.all([
                import('./services/behat-runtime'),
                import('@core/utils/dates'),
            ]);

            Object.assign(window, { behat: TestingBehatRuntime.instance });
            TestingBehatRuntime.restoreConfig();
            await setDatesTimezone(CoreAppProvider.getForcedTimezone() ?? '');
        }
    }),
]);

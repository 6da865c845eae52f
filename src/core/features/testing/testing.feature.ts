import { makeEnvironmentProviders } from '@angular/core';
import { CoreAppProvider } from '@core/services/app';
import { onAppStart } from '@core/utils/feature';

/** Lets a test driver work the app by the words on the screen. People never load any of it. */
export const TestingModule = makeEnvironmentProviders([
    onAppStart(async () => {
        if (CoreAppProvider.isAutomated()) {
            const { TestingBehatRuntime } = await import('./services/behat-runtime');

            Object.assign(window, { behat: TestingBehatRuntime.instance });
        }
    }),
]);

import { enableProdMode } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { CoreConstants } from '@core/constants';
import { AppComponent } from './app/app.component';
import { appConfig } from './app/app.config';

/** How long the start may take, in milliseconds. What comes later still takes its place. */
const PATIENCE = 20_000;

if (CoreConstants.BUILD.isProduction) {
    enableProdMode();
}

// Not while this script still runs: for a request that begins meanwhile, developer tools would read the whole script again.
queueMicrotask(async () => {
    let isStarted = false;
    const showProblem = async (error?: unknown): Promise<void> => {
        const { showStartProblem } = await import('./app/start-problem');
        if (!isStarted) {
            await showStartProblem(error);
        }
    };
    const patience = setTimeout(() => void showProblem(), PATIENCE);

    try {
        await bootstrapApplication(AppComponent, appConfig);
        isStarted = true;
    } catch (error) {
        // eslint-disable-next-line no-console
        console.error(error);
        await showProblem(error);
    } finally {
        clearTimeout(patience);
    }
});

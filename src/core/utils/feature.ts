import { APP_INITIALIZER, type Provider } from '@angular/core';

/**
 * Runs when the app starts, from a feature's file. It only registers: screens are named by `import()`, and nothing here waits
 * for the network or a database unless the first screen needs it.
 */
export function onAppStart(run: () => unknown): Provider {
    return { provide: APP_INITIALIZER, multi: true, useValue: run };
}

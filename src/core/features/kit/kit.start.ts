import { makeEnvironmentProviders } from '@angular/core';
import { ROUTES } from '@angular/router';

// Builds for users leave out what stands behind it.
declare const ngDevMode: unknown;

/** The show room of the shared pieces, at "/kit" while the app is developed. */
export const CoreKitModule = makeEnvironmentProviders([
    {
        provide: ROUTES,
        multi: true,
        useValue:
            typeof ngDevMode === 'undefined' || ngDevMode
                ? [
                      {
                          path: 'kit',
                          loadComponent: async () => (await import('./pages/kit/kit')).CoreKitPage,
                          children: [
                              {
                                  path: ':bird',
                                  loadComponent: async () => (await import('./pages/kit/item')).CoreKitItemPage,
                              },
                          ],
                      },
                  ]
                : [],
    },
]);

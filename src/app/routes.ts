import type { Routes } from '@angular/router';

/** The first parts of the app's paths. Features add theirs under the router's token `ROUTES`. */
export const routes: Routes = [];

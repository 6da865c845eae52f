import type { Routes } from '@angular/router';

/** Profiles, below "user" in every tab of the main menu. */
export const CoreUserLazyModule: Routes = [
    { path: '', redirectTo: 'profile', pathMatch: 'full' },
    { path: 'profile', loadComponent: async () => (await import('./pages/profile/profile')).CoreUserProfilePage },
    { path: 'about', loadComponent: async () => (await import('./pages/about/about')).CoreUserAboutPage },
];

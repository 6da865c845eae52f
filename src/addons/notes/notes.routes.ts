import type { Routes } from '@angular/router';
import { AddonNotesListPage } from './pages/list/list';

/** The notes of a course, of all its people or one. */
export const AddonNotesLazyModule: Routes = [{ path: '', component: AddonNotesListPage }];

import type { Routes } from '@angular/router';
import { CoreLoginCredentialsPage } from './credentials';

export const CoreLoginCredentialsLazyModule: Routes = [{ path: '', component: CoreLoginCredentialsPage }];

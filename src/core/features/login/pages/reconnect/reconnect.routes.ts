import type { Routes } from '@angular/router';
import { CoreLoginReconnectPage } from './reconnect';

export const CoreLoginReconnectLazyModule: Routes = [{ path: '', component: CoreLoginReconnectPage }];

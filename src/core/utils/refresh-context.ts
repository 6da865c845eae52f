import { InjectionToken } from '@angular/core';

/** What a screen offers to the components inside it that may ask it to load its data again. */
export interface RefreshContext {
    refreshContext(): Promise<void>;
}

export const CORE_REFRESH_CONTEXT = new InjectionToken<RefreshContext>('CORE_REFRESH_CONTEXT');

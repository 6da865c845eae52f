import { makeEnvironmentProviders } from '@angular/core';
import { CoreFramedPages } from '@core/services/framed-pages';
import { onAppStart } from '@core/utils/feature';

/** What the pages of courses save, also in the moment in which the app ends. */
export const CoreFramedPagesModule = makeEnvironmentProviders([onAppStart(() => CoreFramedPages.initialize())]);

import { makeEnvironmentProviders } from '@angular/core';
import { CoreFilepool } from '@core/services/filepool';
import { onAppStart } from '@core/utils/feature';

/** The files of sites, which only their accounts can download. */
export const CoreFilepoolModule = makeEnvironmentProviders([
    onAppStart(() => {
        CoreFilepool.initialize();

        return CoreFilepool.initializeDatabase();
    }),
]);

import { CoreSearchBoxComponent } from './search-box/search-box';

/** For the templates that sites deliver. */
export const CoreSearchComponentsModule = [CoreSearchBoxComponent];

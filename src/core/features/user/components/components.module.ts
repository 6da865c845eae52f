import { CoreUserTagAreaComponent } from './tag-area/tag-area';
import { CoreUserProfileFieldComponent } from './user-profile-field/user-profile-field';

/** What features and site plug-ins show of people. */
export const CoreUserComponentsModule = [CoreUserProfileFieldComponent, CoreUserTagAreaComponent];

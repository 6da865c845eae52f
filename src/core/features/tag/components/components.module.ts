import { CoreTagFeedComponent } from './tag-feed/tag-feed';
import { CoreTagListComponent } from './tag-list/tag-list';

/** For screens that show tags, or what has them. */
export const CoreTagComponentsModule = [CoreTagFeedComponent, CoreTagListComponent] as const;

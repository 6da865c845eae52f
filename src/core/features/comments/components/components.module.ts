import { CoreCommentsCommentsComponent } from './comments/comments';

/** What features and site plug-ins show of comments. */
export const CoreCommentsComponentsModule = [CoreCommentsCommentsComponent];

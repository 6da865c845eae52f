/**
 * Field of an answer that waits on the device: its files, an `OfflineFilesSummary` in JSON. The site never gets it. Questions
 * write it, and activities send the files.
 */
export const OFFLINE_ATTACHMENTS = 'attachments_offline';

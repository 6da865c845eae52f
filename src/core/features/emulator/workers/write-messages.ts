export interface WriteRequest {
    id: number;
    /** Folders and name of a file that exists, from the root of the storage of the app's origin. */
    path: string[];
    content: Blob;
    /** How much of the file stays before the content, in bytes: all of it unless given. */
    keep?: number;
}

export interface WriteReply {
    id: number;
    error?: { name: string; message: string };
}

/**
 * What the answer of a function is: a record or a list, a record with members, a single value, or a text that holds JSON.
 * Some sites in trouble answer with an empty list. Where a record is expected, that is a failure, and nothing to keep.
 */
export type WSTypeExpected = 'object' | 'record' | 'number' | 'boolean' | 'string' | 'jsonstring';

/** How one call reaches the site. The site object fills it in. */
export interface WSCallSettings {
    /** Address of the site, without query. */
    siteUrl: string;
    /** The user's token. Ajax calls need none. */
    wsToken?: string;
    /** 'object' unless given. */
    typeExpected?: WSTypeExpected;
    /** False for functions that answer nothing. */
    responseExpected?: boolean;
    splitRequest?: WSSplitRequest;
    /** Ajax: use the script for requests made without signing in. */
    noLogin?: boolean;
    /** Ajax: send as GET. Works only together with `noLogin`. */
    useGet?: boolean;
}

/** Cuts a long list parameter into several requests that run side by side. */
export interface WSSplitRequest {
    param: string;
    maxLength: number;
    /** Merges two partial answers. Without it, their lists are joined. */
    combineCallback?(previous: unknown, next: unknown): unknown;
}

export interface HttpCallOptions {
    method: 'get' | 'post' | 'head';
    data?: unknown;
    /** 'json' for a JSON body. Other bodies are sent as form fields. */
    serializer?: 'json';
    /** 'text' to receive the body as it is. Without it, the body is read as JSON. */
    responseType?: 'text';
}

export interface HttpCallResponse<T = unknown> {
    body: T | null;
    headers: { get(name: string): string | null };
    status: number;
    url: string | null;
}

/** Answer of the many functions that only report how a write went. */
export interface WSStatusAnswer {
    status?: boolean | number;
    warnings?: WSWarning[];
}

export interface WSWarning {
    item?: string;
    itemid?: number;
    warningcode: string;
    message: string;
}

export interface WSUploadOptions {
    fileName?: string;
    mimeType?: string;
    /** Draft area to put the file in: 0 makes a new one. */
    itemId?: number;
    /** 'draft' unless given. */
    fileArea?: string;
    /** Ends the upload. */
    signal?: AbortSignal;
}

/** The site's record of an uploaded file. */
export interface WSUploadResult {
    itemid: number;
    filename: string;
    filepath: string;
    filearea: string;
    component: string;
    contextid: number;
    userid: number | string;
    author: string;
    license: string;
    source: string;
}

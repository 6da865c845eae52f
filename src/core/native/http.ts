import { makeSingleton } from '@core/singletons/singletons';

/** A response as a phone's HTTP client delivers it. */
export interface NativeHttpResponse {
    data?: unknown;
    headers: Record<string, string>;
    status: number;
    url?: string;
}

export interface NativeHttpRequest {
    method: 'get' | 'post' | 'head';
    body?: string;
    headers?: Record<string, string>;
    /** 'json' parses the body of the answer. */
    responseType: 'text' | 'json';
    /** In milliseconds. */
    timeout: number;
}

/**
 * A phone's own HTTP client, which reaches sites that don't allow requests from other origins.
 * In a browser nobody asks for it: requests go through the framework's client there.
 */
export abstract class CoreNativeHttp {
    /** Sends a header with every later request to a host; '*' stands for all hosts. */
    abstract setHeader(host: string, name: string, value: string): void;

    /** Rejects with a `NativeHttpResponse` when the status is an error, or when there was no answer (status below 0). */
    abstract sendRequest(url: string, request: NativeHttpRequest): Promise<NativeHttpResponse>;
}

export const NativeHttp = makeSingleton(CoreNativeHttp);

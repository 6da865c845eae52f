import {
    HttpBackend,
    HttpErrorResponse,
    type HttpEvent,
    HttpHeaders,
    type HttpRequest,
    HttpResponse,
} from '@angular/common/http';
import type { Provider } from '@angular/core';
import { defer, type Observable } from 'rxjs';

/** A request that the app sent. */
export interface SentRequest {
    method: string;
    url: string;
    /** The form's fields, or the parsed JSON. */
    body: Record<string, string>;
}

export interface FakeAnswer {
    status?: number;
    /** Records and lists travel as JSON, texts as they are. */
    body?: unknown;
    headers?: Record<string, string>;
}

/**
 * Stands in for the network behind the framework's HTTP client. Without an answer, the connection fails.
 *
 *     const network = new FakeNetwork();
 *     useApp([network.provider]);
 *     network.answer = ({ body }) => ({ body: { name: body.wsfunction } });
 */
export class FakeNetwork extends HttpBackend {
    readonly provider: Provider = { provide: HttpBackend, useValue: this };
    /** What the app has sent, oldest first. */
    requests: SentRequest[] = [];
    answer: (request: SentRequest) => FakeAnswer | undefined | Promise<FakeAnswer | undefined> = () => undefined;

    reset(): void {
        this.requests = [];
        this.answer = () => undefined;
    }

    override handle(request: HttpRequest<unknown>): Observable<HttpEvent<unknown>> {
        return defer(async () => {
            const sent = { method: request.method, url: request.urlWithParams, body: readBody(request) };
            this.requests.push(sent);

            return toResponse(request, await this.answer(sent));
        });
    }
}

function readBody({ body, headers }: HttpRequest<unknown>): Record<string, string> {
    if (typeof body !== 'string') {
        return {};
    }

    return headers.get('Content-Type')?.includes('json')
        ? JSON.parse(body)
        : Object.fromEntries(new URLSearchParams(body));
}

/** Reads an answer the way the browser's client does. */
function toResponse(request: HttpRequest<unknown>, answer: FakeAnswer | undefined): HttpResponse<unknown> {
    const { status = answer ? 200 : 0, body = '' } = answer ?? {};
    const init = { status, url: request.url, headers: new HttpHeaders(answer?.headers) };
    const text = typeof body === 'string' ? body : JSON.stringify(body);

    if (status < 200 || status >= 300) {
        throw new HttpErrorResponse({ ...init, error: text });
    }
    if (request.responseType === 'text') {
        return new HttpResponse({ ...init, body: text });
    }

    try {
        return new HttpResponse({ ...init, body: text ? JSON.parse(text) : null });
    } catch (error) {
        throw new HttpErrorResponse({ ...init, error: { error, text } });
    }
}

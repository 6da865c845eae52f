/*
 * Runs several functions in one call, one after another, and packs each answer as JSON text. The
 * first failure ends the batch and is its last response: if the second of three requests fails,
 * two responses come back.
 */
import type { BatchAnswer, BatchParameters, BatchResponse } from '../../src/core/site-protocol/batch';
import { readFlag } from '../http/rest';
import { invalidParameter } from '../kit/errors';
import { Interruption } from '../kit/faults';
import { defineFunction } from '../kit/function';
import { runFunction, toErrorRecord } from '../kit/run';
import { bool, list, text } from '../kit/types';

export default defineFunction({
    parameters: {
        requests: list({
            function: text(/\w+/),
            arguments: text().default('{}'),
            settinglang: text().optional(),
            settingfilter: text().optional(),
            settingfileurl: text().optional(),
        }),
    },
    answer: {
        responses: list({ error: bool(), data: text().optional(), exception: text().optional() }),
    },
    async run({ requests }: BatchParameters, { site, user, settings }): Promise<BatchAnswer> {
        const responses: BatchResponse[] = [];

        // Each request is awaited before the next starts, so a later one sees what an earlier one
        // changed.
        for (const request of requests) {
            try {
                // A request may bring its own language and flags; what it leaves out comes from
                // the outer call.
                const answer = await runFunction(
                    site,
                    {
                        name: request.function,
                        parameters: readArguments(request.arguments),
                        settings: {
                            lang: request.settinglang ?? settings.lang,
                            filter: readFlag(request.settingfilter, settings.filter),
                            fileurl: readFlag(request.settingfileurl, settings.fileurl),
                        },
                        via: 'batch',
                    },
                    user,
                );
                responses.push({ error: false, data: JSON.stringify(answer) });
            } catch (error) {
                // An interruption is passed on so that it ends the whole call; the responses
                // gathered so far are lost with it.
                if (error instanceof Interruption) {
                    throw error;
                }
                responses.push({ error: true, exception: JSON.stringify(toErrorRecord(error)) });
                // Whoever asks has to ask again for what comes after it.
                break;
            }
        }

        return { responses };
    },
});

/**
 * Called inside the try block, so that broken JSON, or JSON such as null or 5, becomes the
 * response of that one request instead of failing the whole batch.
 */
function readArguments(json: string): Record<string, unknown> {
    const values: unknown = JSON.parse(json);

    if (!values || typeof values !== 'object') {
        throw invalidParameter('arguments => a record as JSON expected');
    }

    return values as Record<string, unknown>;
}

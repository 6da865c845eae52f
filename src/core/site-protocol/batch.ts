/** The function that runs several others in one call. */
export const BATCH_FUNCTION = 'tool_mobile_call_external_functions';

/**
 * One call inside the batch. The site's settings (`orvelawssettinglang` and its like) travel beside the arguments,
 * under names that begin with "setting".
 */
export interface BatchRequest {
    function: string;
    /** A record of parameters, as JSON. */
    arguments: string;
    settinglang?: string;
    /** '1' or '0'. */
    settingfilter?: string;
    /** '1' or '0'. */
    settingfileurl?: string;
}

/** Parameters of the batching function. */
export interface BatchParameters {
    requests: BatchRequest[];
}

/** The outcome of one call, in the place of its request. */
export interface BatchResponse {
    error: boolean;
    /** The answer, as JSON. */
    data?: string;
    /** The site's error record, as JSON. */
    exception?: string;
}

/** Answer of the batching function. */
export interface BatchAnswer {
    responses: BatchResponse[];
}

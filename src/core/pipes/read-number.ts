import { CoreLogger } from '@core/singletons/logger';

/** Reads what a template gives a pipe: site plug-ins also give texts. Nothing when no digit can be read. */
export function readNumber(value: string | number, pipeName: string): number | undefined {
    if (typeof value !== 'string') {
        return value;
    }

    const number = parseInt(value, 10);
    if (isNaN(number)) {
        CoreLogger.getInstance(pipeName).error('Invalid value received', value);

        return undefined;
    }

    return number;
}

import { CoreLogger } from '@core/singletons/logger';

/** Formats the number that a template gives a pipe. Site plug-ins also give texts: one without a number stays as it is. */
export function formatNumber(
    value: string | number | null | undefined,
    pipeName: string,
    format: (value: number) => string,
): string {
    if (typeof value !== 'string') {
        return value === null || value === undefined ? '' : format(value);
    }

    const number = parseInt(value, 10);
    if (isNaN(number)) {
        CoreLogger.getInstance(pipeName).error('Invalid value received', value);

        return value;
    }

    return format(number);
}

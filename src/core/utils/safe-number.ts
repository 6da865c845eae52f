/** Whether the value is a number that can be reckoned with. Infinity is one. */
export function isSafeNumber(value: unknown): value is number {
    return typeof value === 'number' && !Number.isNaN(value);
}

/** The value if it is a number, for what sites send as text or leave out. */
export function safeNumber(value: unknown): number | undefined {
    return isSafeNumber(value) ? value : undefined;
}

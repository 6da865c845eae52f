/** Writes a line for whoever reads what a test run did. */
export function log(...args: unknown[]): void {
    const now = new Date();
    const [hours, minutes, seconds] = [now.getHours(), now.getMinutes(), now.getSeconds()].map(value =>
        String(value).padStart(2, '0'),
    );
    const time = `${hours}:${minutes}:${seconds}.${String(now.getMilliseconds()).padStart(3, '0')}`;

    // eslint-disable-next-line no-console
    console.log(`BEHAT: ${time}`, ...args);
}

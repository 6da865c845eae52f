import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

/** The browser that the tests run in: the one CHROME_BIN names, else the first on the PATH. */
export function findChromium(): string | undefined {
    if (process.env.CHROME_BIN) {
        return process.env.CHROME_BIN;
    }

    const folders = (process.env.PATH ?? '').split(delimiter);

    return NAMES.flatMap(name => folders.map(folder => join(folder, name))).find(existsSync);
}

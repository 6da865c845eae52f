import { findProgram, installDebianPackage } from './chromium';

/** The second browser of the end-to-end tests: the one FIREFOX_BIN names, else the first on the PATH. */
export function findFirefox(): string | undefined {
    return process.env.FIREFOX_BIN || findProgram('firefox-esr', 'firefox');
}

/** Finds the browser or installs one. Where neither works, the tests in it are skipped, which is said aloud. */
export function provideFirefox(): void {
    process.env.FIREFOX_BIN = findFirefox() ?? installDebianPackage('firefox-esr') ?? '';

    if (!process.env.FIREFOX_BIN) {
        console.warn(
            'NOT TESTED IN FIREFOX: there is none. Install one, or name its file in the variable FIREFOX_BIN.',
        );
    }
}

import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Chromium without windows. It takes a third of the work off each test. */
const WINDOWLESS = 'chromium-headless-shell';

/** The browser that the tests run in: the one CHROME_BIN names, else the first on the PATH. */
export function findChromium(): string | undefined {
    return (
        process.env.CHROME_BIN || findProgram('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable')
    );
}

/** Finds the browser or installs one. What it starts from here on finds it by CHROME_BIN. */
export async function provideChromium(hasWindows = false): Promise<void> {
    process.env.CHROME_BIN ||=
        (hasWindows ? undefined : (findProgram(WINDOWLESS) ?? installDebianPackage(WINDOWLESS))) ??
        findChromium() ??
        installDebianPackage('chromium') ??
        (await installWithPlaywright());
}

/** The path of the first of these that the PATH has. */
export function findProgram(...names: string[]): string | undefined {
    const folders = (process.env.PATH ?? '').split(delimiter);

    return names.flatMap(name => folders.map(folder => join(folder, name))).find(existsSync);
}

/** Installs a package where that is possible, and finds the program of the same name. */
export function installDebianPackage(name: string): string | undefined {
    if (process.getuid?.() !== 0 || !existsSync('/etc/debian_version')) {
        return undefined;
    }

    console.log(`Installing the package "${name}" with apt-get.`);
    run('apt-get', ['-qq', 'update']);
    run('apt-get', ['-qq', 'install', '--yes', '--no-install-recommends', name]);

    return findProgram(name);
}

async function installWithPlaywright(): Promise<string> {
    console.log('Chromium is missing. Downloading one with "playwright install chromium".');
    run('npx', ['playwright', 'install', 'chromium']);

    const { chromium } = await import('playwright');
    const path = chromium.executablePath();

    if (!existsSync(path)) {
        throw new Error('No Chromium. Install one and name its file in the variable CHROME_BIN.');
    }

    return path;
}

function run(command: string, args: string[]): void {
    spawnSync(command, args, {
        stdio: ['ignore', 'ignore', 'inherit'],
        env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
}

import { spawnSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { findChromium } from './chromium';
import { generate } from './generate';

/**
 * Runs unit tests: all of them, or only the files named.
 *
 *     npm run unit -- src/core/services/ws.spec.ts
 *
 * A filtered run compiles just what those files import, so half-written code elsewhere does not get in the way.
 */
await generate();

const files = process.argv.slice(2);
const args = ['ng', 'test', '--browsers=chromium', '--watch=false'];

if (files.length) {
    const config = `generated/tsconfig/${process.pid}.json`;
    mkdirSync('generated/tsconfig', { recursive: true });
    writeFileSync(
        config,
        JSON.stringify({
            extends: '../../tsconfig.spec.json',
            include: [...files, 'src/testing/setup.ts', 'src/**/*.d.ts'].map(file => `../../${file}`),
        }),
    );
    args.push(`--ts-config=${config}`, ...files.map(file => `--include=${file}`));
}

const env = { ...process.env, CI: 'true', CHROME_BIN: findChromium() };
const result = spawnSync('npx', args, { stdio: 'inherit', env });
process.exit(result.status ?? 1);

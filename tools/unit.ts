import { spawnSync } from 'node:child_process';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { provideChromium } from './chromium';
import { generate } from './generate';

/**
 * Runs unit tests: all of them, or only the files named. Options go to `ng test`.
 *
 *     npm run unit -- src/core/services/ws.spec.ts
 *
 * A filtered run compiles just what those files import, so half-written code elsewhere does not get in the way.
 */
const files = process.argv.slice(2).filter(argument => !argument.startsWith('-'));
const options = process.argv.slice(2).filter(argument => argument.startsWith('-'));
const args = ['ng', 'test', '--browsers=chromium', '--watch=false', ...options];
const config = `generated/tsconfig/${process.pid}.json`;

await generate();
await provideChromium();

if (files.length) {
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

// Only automated runs are free of windows.
const { status } = spawnSync('npx', args, { stdio: 'inherit', env: { ...process.env, CI: 'true' } });

rmSync(config, { force: true });
process.exit(status ?? 1);

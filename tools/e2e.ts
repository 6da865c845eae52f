import { spawnSync } from 'node:child_process';
import { build } from './build';
import { provideChromium } from './chromium';
import { provideFirefox } from './firefox';

/**
 * Runs end-to-end tests against the built app and the demo site: all of them, or those whose file is named.
 * Options go to Playwright.
 *
 *     npm run e2e -- login --headed
 */
await provideChromium(process.argv.includes('--headed'));
provideFirefox();
await build();

// Playwright's own loader for TypeScript can't read the packages that hold plain data.
const env = { ...process.env, NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ''} --import tsx` };
const { status } = spawnSync('npx', ['playwright', 'test', ...process.argv.slice(2)], { stdio: 'inherit', env });

process.exit(status ?? 1);

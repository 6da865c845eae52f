import { spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright';
import { format } from 'prettier';
import { findChromium, provideChromium } from './chromium';
import { ROOT } from './files';
import { generate } from './generate';
import { startServers } from './serve';

/** Measures the benchmarks of `bench/` in Chromium, on optimized code, and keeps the table in `docs/benchmarks.md`. */
const RESULTS = join(ROOT, 'docs/benchmarks.md');

await provideChromium();
await generate();

const { status } = spawnSync('npx', ['ng', 'build', '--configuration=production,bench', '--progress=false'], {
    cwd: ROOT,
    stdio: ['ignore', 'ignore', 'inherit'],
});
if (status !== 0) {
    process.exit(1);
}

const servers = await startServers(join(ROOT, 'dist/bench/www'));
const browser = await chromium.launch({ executablePath: findChromium(), args: servers.browserArguments });

try {
    const page = await browser.newPage();
    page.on('pageerror', error => console.error(error));
    await page.goto('http://localhost:8100');

    const rows = await page.evaluate(() => {
        const { runBenchmarks } = window as unknown as {
            runBenchmarks(): Promise<{ name: string; limit: number; ratio: number }[]>;
        };

        return runBenchmarks();
    });
    const table = [
        '| Ratio | At most | |',
        '|---:|---:|---|',
        ...rows.map(({ name, limit, ratio }) => `| ${ratio.toFixed(2)} | ${limit} | ${name} |`),
    ].join('\n');

    const report = `# Benchmarks\n\nWritten by \`npm run bench\`. Each row compares two things in the same run.\n\n${table}`;

    console.log(table);
    writeFileSync(RESULTS, await format(report, { parser: 'markdown' }));
    process.exitCode = rows.every(({ limit, ratio }) => ratio <= limit) ? 0 : 1;
} finally {
    await browser.close();
    await servers.stop();
}

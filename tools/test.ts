import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { constants, setPriority } from 'node:os';
import { join } from 'node:path';
import { provideChromium } from './chromium';
import { findFiles, ROOT } from './files';
import { generate } from './generate';

interface Result {
    passed: number;
    failed: number;
    /** Tests that this machine can't run. */
    skipped?: number;
}

interface Step {
    name: string;
    /** What to run, with its arguments. */
    commands: string[][];
    /** Reads how many tests passed and failed. A step without it counts as one. */
    count?: () => Result;
    /** It lets the others go first, which take longer, and may still run when the end-to-end tests begin. */
    canWait?: boolean;
}

/** Where the test runners leave their numbers. */
const RESULTS = join(ROOT, 'test-results');

/** They go side by side: none of them keeps the machine busy alone. The build is what the end-to-end tests need later. */
const SIDE_BY_SIDE: Step[] = [
    { name: 'Code style', canWait: true, commands: [['eslint', '.']] },
    { name: 'Format', canWait: true, commands: [['prettier', '--check', '--log-level=warn', '.']] },
    {
        name: 'Types',
        canWait: true,
        commands: [
            ['ngc', '--project', 'tsconfig.spec.json', '--noEmit'],
            ['tsc', '--project', 'tsconfig.worker.json', '--noEmit'],
            ['tsc', '--project', 'tsconfig.node.json', '--noEmit'],
        ],
    },
    { name: 'Unused code', commands: [['knip']] },
    { name: 'Texts', commands: [['tsx', 'tools/check-texts.ts']] },
    { name: 'Build', commands: [['tsx', 'tools/build.ts']] },
    {
        name: 'Tests of the demo site and the tools',
        commands: [
            [
                'tsx',
                '--test',
                '--test-reporter=spec',
                '--test-reporter-destination=stdout',
                '--test-reporter=tap',
                `--test-reporter-destination=${RESULTS}/node.tap`,
                ...findFiles('demo-site', '.test.ts'),
                ...findFiles('tools', '.test.ts'),
            ],
        ],
        count: () => {
            const report = readFileSync(join(RESULTS, 'node.tap'), 'utf8');
            const read = (name: string): number => Number(new RegExp(`^# ${name} (\\d+)$`, 'm').exec(report)?.[1]);

            return { passed: read('pass'), failed: read('fail') + read('cancelled') };
        },
    },
    {
        name: 'Unit tests',
        commands: [
            [
                'tsx',
                'tools/unit.ts',
                '--progress=false',
                '--reporters=default',
                '--reporters=json',
                `--output-file=${RESULTS}/unit.json`,
            ],
        ],
        count: () => {
            const { numPassedTests, numFailedTests } = readJson<'numPassedTests' | 'numFailedTests'>('unit.json');

            return { passed: numPassedTests, failed: numFailedTests };
        },
    },
];

/** They keep several browsers busy, and would wait too long for anything of the same weight beside them. */
const END_TO_END: Step = {
    name: 'End-to-end tests',
    commands: [['tsx', 'tools/e2e.ts']],
    count: () => {
        const { stats } = readJson<'stats', Record<string, number>>('e2e.json');

        // What passes at the second try only has found something too, in the app or in itself. That try has left a trace.
        return { passed: stats.expected, failed: stats.unexpected + stats.flaky, skipped: stats.skipped };
    },
};

const total = { passed: 0, failed: 0, skipped: 0 };

// One step looks at all types. The bundler need not do so again, for the app and for its tests.
process.env.NG_BUILD_TYPE_CHECK = '0';

rmSync(RESULTS, { recursive: true, force: true });
mkdirSync(RESULTS);
await provideChromium();
await generate();
const ends = SIDE_BY_SIDE.map(step => run(step, false));
await Promise.all(ends.filter((_, index) => !SIDE_BY_SIDE[index].canWait));
await run(END_TO_END, true);
await Promise.all(ends);

console.log(`\n${total.passed} passed, ${total.failed} failed${describeSkipped(total)}`);
process.exit(total.failed ? 1 : 0);

async function run(step: Step, isLoud: boolean): Promise<void> {
    const start = Date.now();

    if (isLoud) {
        console.log(`\n== ${step.name}`);
    }

    let succeeded = true;
    for (const command of step.commands) {
        succeeded = (await execute(command, isLoud, step.canWait)) && succeeded;
    }

    const result = count(step, succeeded);
    const time = `${Math.round((Date.now() - start) / 1000)} s`;

    total.passed += result.passed;
    total.failed += result.failed;
    total.skipped += result.skipped ?? 0;
    console.log(
        `${result.failed ? 'FAILED' : 'ok'}  ${step.name} (${step.count ? `${result.passed} passed${describeSkipped(result)}, ` : ''}${time})`,
    );
}

function describeSkipped({ skipped }: Partial<Result>): string {
    return skipped ? `, ${skipped} skipped` : '';
}

/** A runner that fails without a failed test has failed all the same. */
function count(step: Step, succeeded: boolean): Result {
    let result: Result = { passed: 0, failed: 0 };

    try {
        result = step.count?.() ?? { passed: Number(succeeded), failed: 0 };
    } catch {
        succeeded = false;
    }

    return succeeded ? result : { ...result, failed: Math.max(result.failed, 1) };
}

/** Runs one of the project's programs. A quiet one is only heard when it fails. */
function execute([name, ...args]: string[], isLoud: boolean, canWait = false): Promise<boolean> {
    const program = spawn(join(ROOT, 'node_modules/.bin', name), args, {
        cwd: ROOT,
        stdio: ['ignore', isLoud ? 'inherit' : 'pipe', isLoud ? 'inherit' : 'pipe'],
    });
    const output: Buffer[] = [];

    if (canWait && program.pid) {
        setPriority(program.pid, constants.priority.PRIORITY_BELOW_NORMAL);
    }
    program.stdout?.on('data', data => output.push(data));
    program.stderr?.on('data', data => output.push(data));

    return new Promise(done =>
        program.on('close', status => {
            if (status !== 0) {
                process.stdout.write(Buffer.concat(output));
            }
            done(status === 0);
        }),
    );
}

function readJson<Key extends string, Value = number>(name: string): Record<Key, Value> {
    return JSON.parse(readFileSync(join(RESULTS, name), 'utf8'));
}

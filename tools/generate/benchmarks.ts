/*
 * Writes a module that imports each benchmark file and joins their lists into one.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { GeneratedFiles } from '../generate';

/** Lists the benchmarks: the default export of each file in `bench/`. */
export default function generateBenchmarks(root: string): GeneratedFiles {
    // Subfolders aren't searched, so the helpers in `bench/kit` stay out.
    const names = readdirSync(join(root, 'bench'))
        .filter(name => name.endsWith('.ts'))
        .map(name => name.slice(0, -'.ts'.length));

    // Imports are numbered because a file name such as `a-b` is no valid identifier; the first
    // becomes `benchmarks0`.
    return {
        'benchmarks.ts': [
            "import type { Benchmark } from '../bench/kit/benchmark';",
            ...names.map((name, index) => `import benchmarks${index} from '../bench/${name}';`),
            '',
            `export const benchmarks: Benchmark[] = [${names.map((_, index) => `...benchmarks${index}`).join(', ')}];`,
            '',
        ].join('\n'),
    };
}

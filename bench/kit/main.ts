import { createApplication } from '@angular/platform-browser';
import { appConfig } from '../../src/app/app.config';
import { benchmarks } from '../../generated/benchmarks';

/** The app as it starts, without a screen. `tools/bench.ts` calls this from outside. */
Object.assign(window, {
    async runBenchmarks(): Promise<{ name: string; limit: number; ratio: number }[]> {
        await createApplication(appConfig);

        const results = [];
        for (const { name, limit, measure } of benchmarks) {
            results.push({ name, limit, ratio: await measure() });
        }

        return results;
    },
});

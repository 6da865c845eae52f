import { createApplication } from '@angular/platform-browser';
import { appConfig } from '../../src/app/app.config';
import { benchmarks } from '../../generated/benchmarks';

/** The app as it starts, without a screen. `tools/bench.ts` calls this from outside. */
Object.assign(window, {
    async startBenchmarks(): Promise<{ name: string; limit: number }[]> {
        await createApplication(appConfig);

        return benchmarks.map(({ name, limit }) => ({ name, limit }));
    },
    measure: (index: number): Promise<number> => benchmarks[index].measure(),
});

import type { Benchmark } from './kit/benchmark';

const benchmarks: Benchmark[] = [
    {
        name: 'Going to the next of 200 stored submissions / reading its record and drawing an empty page',
        limit: 3,
        // It brings the editor along, which the other rows do without.
        measure: async () => (await import('./kit/submissions')).compareSubmissions(),
    },
];

export default benchmarks;

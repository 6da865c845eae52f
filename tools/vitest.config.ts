import { resolve } from 'node:path';
import { defineConfig } from 'vitest/config';

export default defineConfig({
    // Vitest would take the package's entry for Node.
    resolve: { alias: { '@sqlite.org/sqlite-wasm': resolve('node_modules/@sqlite.org/sqlite-wasm/index.mjs') } },
    plugins: [
        {
            // Angular's builder doesn't know the files of web workers with the query that Vite adds to them.
            name: 'web-workers',
            enforce: 'pre',
            async resolveId(id) {
                const [file, query] = id.split('?worker_file');

                return query === undefined ? undefined : this.resolve(file);
            },
        },
    ],
});

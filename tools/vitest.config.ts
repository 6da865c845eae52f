import { rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { basename } from 'node:path';
import sirv from 'sirv';
import { defineConfig } from 'vitest/config';

/** Runs that go on at the same time would overwrite each other's prepared packages. */
const cacheDir = `node_modules/.vite/${process.pid}`;
process.on('exit', () => rmSync(cacheDir, { recursive: true, force: true }));

export default defineConfig({
    // Pictures of failures would lie among the sources.
    test: { browser: { screenshotFailures: false } },
    plugins: [
        { name: 'own-cache', enforce: 'pre', config: () => ({ cacheDir }) },
        {
            // Files of courses run on an origin of their own, as in the built app. Tests read here which one.
            name: 'frames-origin',
            configureServer({ middlewares }) {
                const serve = sirv('src/core/features/emulator/frames-origin');
                let appOrigin = '';
                const server = createServer((request, response) =>
                    request.url === '/app-origin.js'
                        ? response
                              .setHeader('Content-Type', 'text/javascript')
                              .end(`const APP_ORIGIN = '${appOrigin}';`)
                        : serve(request, response),
                ).listen(0, '127.0.0.1');
                server.unref();
                middlewares.use('/frames-origin', ({ headers }, response) => {
                    appOrigin = `http://${headers.host}`;
                    response.end(`http://localhost:${(server.address() as AddressInfo).port}`);
                });
            },
        },
        {
            // Asset folders aren't served to tests; libraries load their parts from some. The film is there to be played.
            name: 'assets',
            configureServer({ middlewares }) {
                middlewares.use('/assets/lib/mathjax', sirv('node_modules/mathjax'));
                middlewares.use('/assets/lib/ogv', sirv('node_modules/ogv/dist'));
                middlewares.use('/films', sirv('demo-site/content/assets/courses'));
            },
        },
        {
            // Angular's builder doesn't know the files of web workers with the query that Vite adds to them. It serves a test
            // file, and what only that one imports, from the folder of its source, but its workers from the root.
            name: 'web-workers',
            enforce: 'pre',
            async resolveId(id) {
                const [file, query] = id.split('?worker_file');

                return query === undefined
                    ? undefined
                    : ((await this.resolve(file)) ?? this.resolve(`/${basename(file)}`));
            },
        },
    ],
});

import { existsSync, readFileSync } from 'node:fs';
import { createServer, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import sirv from 'sirv';
import { SITES, startSite, type RunningSite } from '../demo-site/server';
import { APP_FOLDER, FILE_LIST, FRAMES_FOLDER } from './build';

/** Where the app and the demo sites are, as the packaged configuration knows them. */
export const APP_PORT = 8100;
export const SITE_PORT = 8101;
export const OLD_SITE_PORT = 8102;
export const FRAMES_PORT = 8103;

/** Serves the built app to this machine. Port 0 takes a free one. */
export async function serveApp(
    port: number,
    folder = APP_FOLDER,
    /** Which of its files browsers may keep for times without a connection. All without it. */
    isKept?: (file: string) => boolean,
): Promise<Server> {
    const setHeaders = (response: ServerResponse): void => {
        response.setHeader('Content-Security-Policy', "frame-ancestors 'self'");
        // Packages of courses save when they are unloaded, which browsers want to be allowed by each page around them.
        response.setHeader('Permissions-Policy', `unload=(self "http://localhost:${FRAMES_PORT}")`);
    };
    // Each address that is no file is a screen of the app.
    const serveFile = sirv(folder, { dev: true, single: true, setHeaders });
    const server = createServer((request, response) => {
        const fileList = join(folder, FILE_LIST);
        // The build of the benchmarks has none.
        if (!isKept || request.url !== `/${FILE_LIST}` || !existsSync(fileList)) {
            return serveFile(request, response);
        }

        const files: string[] = JSON.parse(readFileSync(fileList, 'utf8'));
        const kept = files.filter(isKept);
        // An empty list would have browsers delete what they keep, also what a test has just told them to store.
        response.writeHead(kept.length ? 200 : 404).end(kept.length ? JSON.stringify(kept) : '');
    });

    return listen(server, port);
}

/** Serves the second address of the app, where the HTML files and packages of courses run. */
export async function serveFrames(port: number): Promise<Server> {
    const setHeaders = (response: ServerResponse): void => {
        response.setHeader('Origin-Agent-Cluster', '?1');
        response.setHeader('Permissions-Policy', 'unload=(self)');
        response.setHeader('Content-Security-Policy', `frame-ancestors http://localhost:${APP_PORT}`);
    };

    return listen(createServer(sirv(FRAMES_FOLDER, { dev: true, setHeaders })), port);
}

function listen(server: Server, port: number): Promise<Server> {
    return new Promise((done, fail) => server.once('error', fail).listen(port, '127.0.0.1', () => done(server)));
}

/** Without other languages, and without what shows formulas and documents, it is half of the files. */
const KEPT_PARTS = {
    nothing: /^$/,
    screens: /^\/(?!assets\/(lib\/(mathjax|ogv|pdfjs)|lang\/(?!en\.)))/,
    everything: /^/,
};

export interface Servers {
    site: RunningSite;
    oldSite: RunningSite;
    /** They make Chromium find these servers under the usual addresses. */
    browserArguments: string[];
    /** They do the same in Firefox. */
    firefoxPreferences: Record<string, string>;
    /** What browsers may keep of the app for times without a connection. All of it takes them seconds, which most tests can save. */
    keptPart: keyof typeof KEPT_PARTS;
    stop(): Promise<void>;
}

/** Starts the app and the demo sites on free ports, so that several can run side by side, and beside a started app. */
export async function startServers(folder?: string): Promise<Servers> {
    const app = await serveApp(0, folder, file => KEPT_PARTS[servers.keptPart].test(file));
    const frames = await serveFrames(0);
    const site = await startSite(SITES.college);
    const oldSite = await startSite(SITES.school);
    const ports = {
        [APP_PORT]: (app.address() as AddressInfo).port,
        [SITE_PORT]: new URL(site.url).port,
        [OLD_SITE_PORT]: new URL(oldSite.url).port,
        [FRAMES_PORT]: (frames.address() as AddressInfo).port,
    };
    const rules = Object.entries(ports).map(([usual, real]) => `MAP localhost:${usual} 127.0.0.1:${real}`);

    site.url = `http://localhost:${SITE_PORT}`;
    oldSite.url = `http://localhost:${OLD_SITE_PORT}`;

    const servers: Servers = {
        site,
        oldSite,
        keptPart: 'everything',
        browserArguments: [`--host-resolver-rules=${rules.join()}`],
        firefoxPreferences: {
            'network.socket.forcePort': Object.entries(ports)
                .map(([usual, real]) => `${usual}=${real}`)
                .join(';'),
        },
        async stop() {
            for (const server of [app, frames]) {
                server.closeAllConnections();
                server.close();
            }
            await Promise.all([site.stop(), oldSite.stop()]);
        },
    };

    return servers;
}

import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import sirv from 'sirv';
import { APP_FOLDER } from './build';

/** Serves the built app to this machine. Port 0 takes a free one. Resolves with the port. */
export async function serveApp(port: number): Promise<{ port: number; server: Server }> {
    // Each address that is no file is a screen of the app.
    const server = createServer(sirv(APP_FOLDER, { dev: true, single: true }));

    await new Promise<void>((done, fail) => server.once('error', fail).listen(port, '127.0.0.1', done));

    return { port: (server.address() as AddressInfo).port, server };
}

import { spawn } from 'node:child_process';
import { watch } from 'node:fs';
import { join } from 'node:path';
import { SITES, startSite } from '../demo-site/server';
import { STUDENT_ID, TEACHER_ID } from '../demo-site/content/people';
import { build } from './build';
import { checkConfiguration } from './configuration';
import { ROOT } from './files';
import { generate } from './generate';
import { APP_PORT, FRAMES_PORT, OLD_SITE_PORT, serveApp, serveFrames, SITE_PORT } from './serve';

/**
 * Starts the app with a demo site beside it, and says where they are.
 *
 *     npm start          the built app, as its users get it
 *     npm run dev        builds again and reloads the page when a file changes
 */
const isWatching = process.argv.includes('--watch');

checkConfiguration();

try {
    const site = await startSite({ ...SITES.college, hasPlugins: true }, SITE_PORT);
    const oldSite = await startSite(SITES.school, OLD_SITE_PORT);
    await serveFrames(FRAMES_PORT);

    if (isWatching) {
        await generate();
        generateOnChange();
        spawn('npx', ['ng', 'serve', `--port=${APP_PORT}`], { stdio: 'inherit' }).on('exit', code =>
            process.exit(code),
        );
    } else {
        await build();
        await serveApp(APP_PORT);
    }

    const accounts = [STUDENT_ID, TEACHER_ID]
        .map(id => site.users.get(id))
        .map(({ username, password }) => `${username} (password: ${password})`);

    console.log(`
    Tavisk App   http://localhost:${APP_PORT}
    Sign in as   ${accounts.join(' or ')}
    Demo site    ${site.url}, and an older one at ${oldSite.url}

    Ctrl+C stops them.
`);
} catch (error) {
    const { code, port, message } = error as NodeJS.ErrnoException & { port?: number };
    console.error(code === 'EADDRINUSE' ? `Port ${port} is taken. Is the app running already?` : message);
    process.exit(1);
}

/** Texts, features and initializers reach the app through generated files. */
function generateOnChange(): void {
    watch(join(ROOT, 'src'), { recursive: true }, (_, path) => {
        if (path && /lang\.json$|\.(feature|start)\.ts$|core.initializers/.test(path)) {
            generate().catch((error: Error) => console.error(error.message));
        }
    });
}

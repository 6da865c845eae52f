import { createHash } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Where a phone keeps files, beside the web's own schemes, which "*" stands for. */
const ANYWHERE = '* data: blob: file: filesystem: cdvfile:';

/**
 * What the app's page may run and load. It is the wall behind the cleaning of texts: no script in the markup and no
 * "javascript:" address runs, but for those that the build itself writes.
 */
const POLICY = {
    'default-src': ["'self'"],
    'script-src': [
        "'self'",
        // The databases.
        "'wasm-unsafe-eval'",
        // Templates that sites send for their plug-ins are compiled on the device, and the typesetter needs it too.
        "'unsafe-eval'",
        // The check for robots.
        'https://www.google.com/recaptcha/',
        'https://www.gstatic.com/recaptcha/',
    ],
    'worker-src': ["'self' blob:"],
    // Texts have styles of their own. So have Ionic, the players and the typesetter.
    'style-src': ["'self' 'unsafe-inline'"],
    // Any site can be the account's, also one without https.
    'img-src': [ANYWHERE],
    'media-src': [ANYWHERE],
    'font-src': ["'self' data:"],
    'connect-src': [ANYWHERE],
    // What people embed, and the second address of the app. No page of a phone's own scheme.
    'frame-src': ['http: https: blob:'],
    'object-src': ["'none'"],
    'base-uri': ["'self'"],
    'form-action': ["'none'"],
};

/** Writes the policy into the built page. Nothing may add a script to the page afterwards. */
export function protectPage(folder: string): void {
    const path = join(folder, 'index.html');
    const html = readFileSync(path, 'utf8');
    const scripts = [...html.matchAll(/<script>([\s\S]*?)<\/script>/g)].map(([, code]) => digest(code));
    // The bundler has the style sheet switch itself on once it has loaded.
    const handlers = [...html.matchAll(/\son\w+="([^"]*)"/g)].map(([, code]) => digest(code));

    const policy = Object.entries({
        ...POLICY,
        'script-src': [
            ...POLICY['script-src'],
            ...scripts,
            ...(handlers.length ? ["'unsafe-hashes'", ...handlers] : []),
        ],
    })
        .map(([name, sources]) => [name, ...sources].join(' '))
        .join('; ');
    const meta = `<meta http-equiv="Content-Security-Policy" content="${policy}">`;

    writeFileSync(
        path,
        html.replace(/<meta charset=[^>]*>/, charset => charset + meta),
    );
}

/**
 * MathJax evaluates the configuration scripts of the document that loads it. A frame in the app's page could run any code that
 * way, although the policy forbids inline scripts. Only the app's own window needs the library.
 */
export function keepMathJaxOutOfFrames(folder: string): void {
    const path = join(folder, 'assets/lib/mathjax/MathJax.js');
    const guard = 'if (window !== top) throw new Error("MathJax must not run in a frame.");';

    writeFileSync(path, `${guard}\n${readFileSync(path, 'utf8')}`);
}

function digest(code: string): string {
    return `'sha256-${createHash('sha256').update(code).digest('base64')}'`;
}

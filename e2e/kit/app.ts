import { AxeBuilder } from '@axe-core/playwright';
import { type ElementHandle, expect, type Page } from '@playwright/test';
import type { Servers } from '../../tools/serve';
import { findDevice, writeDevice, type KnownUser } from './device';

/** The menu opens its first tab, and that its first page. Dialogs don't outlive either. */
const MENU = /\/main\/\w+\/\w/;

/** What a person does with the app, by the texts on the screen. */
export class App {
    /** Errors that reached nobody. A test fails when one is left at its end. */
    readonly faults: string[] = [];

    constructor(
        public page: Page,
        private servers: Servers,
    ) {
        this.watch();
    }

    /** Before the app opens: changes its configuration. Nobody is shown around, which would stand in the way. */
    async configure(config: object = {}): Promise<void> {
        await this.page.addInitScript(
            ({ json, isDefault }) => {
                const key = 'development_setting_Config';

                // Pages in frames have no storage, or one of their own, and the empty page before the first has none.
                if (window === top && origin !== 'null' && (!isDefault || !localStorage.getItem(key))) {
                    localStorage.setItem(key, json);
                }
            },
            {
                json: JSON.stringify({ disableUserTours: true, ...config }),
                isDefault: !Object.keys(config).length,
            },
        );
        // Playwright waits until a field is enabled, but would write into an inert part of the page, where words get lost.
        await this.page.addInitScript(() =>
            new MutationObserver(changes => {
                for (const { target } of changes) {
                    const part = target as HTMLElement;
                    part.ariaDisabled = part.inert ? 'true' : null;
                }
            }).observe(document, { subtree: true, attributeFilter: ['inert'] }),
        );
    }

    async open(path = '/'): Promise<void> {
        await this.page.goto(path);
    }

    /**
     * Opens a page in the running app, as the browser's way forward does: it takes the place of the one that is shown. To start
     * the app anew takes several times as long.
     */
    async go(path: string): Promise<void> {
        const below = await this.getShownPage();

        await this.page.evaluate(address => {
            history.pushState(null, '', address);
            dispatchEvent(new PopStateEvent('popstate'));
        }, path);
        await below.waitForElementState('hidden');
    }

    /** Opens a page like `go()`, and goes back from it. */
    async visit(path: string, look: () => Promise<void>): Promise<void> {
        await this.go(path);
        await look();

        const visited = await this.getShownPage();
        await this.page.goBack();
        await visited.waitForElementState('hidden');
    }

    /** Opens a link of a site as other apps do. */
    async openLink(address: string): Promise<void> {
        await this.page.evaluate(
            url => void (window as unknown as { handleOpenURL(url: string): unknown }).handleOpenURL(url),
            `rirarodazuzu://link=${address}`,
        );
    }

    /** Ends the app in the middle of whatever it does, as a phone that needs the memory does. Then `page` is a new one. */
    async kill(): Promise<void> {
        const context = this.page.context();
        const session = await context.newCDPSession(this.page);
        const end = this.page.waitForEvent('crash');

        void session.send('Page.crash').catch(() => undefined);
        await end;
        await this.page.close();

        this.page = await context.newPage();
        this.watch();
        await this.configure();
    }

    /** Starts the app as somebody who uses it for the first time, and signs in to the demo site. */
    async signIn(username = 'student'): Promise<void> {
        await this.open();
        await this.fillSignIn(username);
    }

    /**
     * Opens the app, or one of its pages, as somebody who has signed in before. That takes less time than `signIn()`. The app
     * knows the site's settings of that time.
     */
    async openAs(username: KnownUser, path = '/'): Promise<void> {
        await writeDevice(this.page, findDevice(username));
        await this.open(path);
        await this.page.waitForURL(MENU);
    }

    async fillSignIn(username: string): Promise<void> {
        const password = this.servers.site.users.first({ username })?.password ?? '';

        await this.page.getByRole('textbox', { name: 'Username' }).fill(username);
        await this.page.getByRole('textbox', { name: 'Password' }).fill(password);
        await this.page.getByRole('button', { name: 'Sign in' }).click();
        await this.page.waitForURL(MENU);
    }

    /**
     * Waits until this part of the app is on the device, and what it keeps of its first page holds the text. From now on it
     * also stores each new version.
     */
    async keep(part: Servers['keptPart'], text = ''): Promise<void> {
        const { page, servers } = this;
        // What shows films, formulas and contents comes after the page.
        const readPage = (): Promise<string | undefined> =>
            page.evaluate(async () => {
                const names = (await caches.keys()).filter(name => name.startsWith('app-'));
                // A newer one may be on its way.
                for (const name of names.reverse()) {
                    const build = await caches.open(name);
                    const files: string[] = (await (await build.match('/app-files.json'))?.json()) ?? [];
                    const stored = await Promise.all(
                        (await build.keys()).map(async request => {
                            const { pathname } = new URL(request.url);
                            const isPlaces = /^\/packs\/.+\.json$/.test(pathname);

                            return isPlaces ? Object.keys(await (await build.match(request))?.json()) : [pathname];
                        }),
                    );
                    const kept = new Set(stored.flat());
                    const page = await build.match('/index.html');

                    if (page && files.length && files.every(file => kept.has(file.split('?')[0]))) {
                        return page.text();
                    }
                }

                return undefined;
            });

        if (servers.keptPart !== part) {
            servers.keptPart = part;
            await page.evaluate(async () => (await navigator.serviceWorker.ready).active?.postMessage('store-app'));
        }
        await expect.poll(readPage, { timeout: 120_000 }).toContain(text);
    }

    /**
     * Gives the app time to store what was done, some of which it does a moment later. The time is the page's own: on a busy
     * machine it falls behind.
     */
    async untilStored(milliseconds: number): Promise<void> {
        const { page } = this;

        await page.evaluate(time => new Promise(done => setTimeout(done, time)), milliseconds);
        // Databases write in workers, which answer when that is done.
        await Promise.allSettled(page.workers().map(worker => worker.evaluate(() => undefined)));
    }

    /** Puts a file among those of the account that is signed in. Resolves with its address. */
    async storeFile(name: string, content: string): Promise<string> {
        return this.page.evaluate(
            async file => {
                const root = await (await navigator.storage.getDirectory()).getDirectoryHandle('files');
                const { value: account = '' } = await (await root.getDirectoryHandle('access')).keys().next();
                const sites = await root.getDirectoryHandle('sites', { create: true });
                const folder = await sites.getDirectoryHandle(account, { create: true });
                const writable = await (await folder.getFileHandle(file.name, { create: true })).createWritable();
                await writable.write(file.content);
                await writable.close();

                return `${location.origin}/_fs/files/sites/${account}/${file.name}`;
            },
            { name, content },
        );
    }

    /** Cuts the connection of the device, or gives it back. Whoever loses it has used the app before. */
    async setOffline(offline: boolean): Promise<void> {
        if (offline && this.servers.keptPart !== 'everything') {
            await this.keep('screens');
        }
        await this.page.context().setOffline(offline);
        if (!offline) {
            // Firefox tells nothing to pages that were loaded while it was made to have no connection.
            await this.page.evaluate(() => dispatchEvent(new Event('online')));
        }
    }

    /** Keeps a picture of the screen in `test-results/screens`, for people to look at. */
    async takeScreenshot(name: string): Promise<void> {
        await this.page.screenshot({ path: `test-results/screens/${name}.png` });
    }

    /** Fails when the screen shuts somebody out: unnamed controls, poor contrast, wrong roles. */
    async expectAccessible(): Promise<void> {
        // Half-faded texts of a page that leaves have little contrast.
        await this.page.waitForFunction(() => {
            // The document doesn't count what moves inside of Ionic's elements.
            const findAnimations = (root: Document | ShadowRoot): Animation[] => [
                ...root.getAnimations(),
                ...[...root.querySelectorAll('*')].flatMap(({ shadowRoot }) =>
                    shadowRoot ? findAnimations(shadowRoot) : [],
                ),
            ];

            return findAnimations(document).every(
                ({ playState, effect }) => playState !== 'running' || effect?.getComputedTiming().endTime === Infinity,
            );
        });
        const { violations } = await new AxeBuilder({ page: this.page })
            .options({ runOnly: ['wcag2a', 'wcag2aa'], resultTypes: ['violations'] })
            // It puts the results of frames together on a page of its own, which takes longer than finding them.
            .setLegacyMode(this.page.frames().length === 1)
            .analyze();
        const found = violations.map(({ help, nodes }) => `${help}: ${nodes.map(node => node.html).join('\n')}`);

        expect(found).toEqual([]);
    }

    /** That of the main menu's tab. Others may lie in it. */
    private async getShownPage(): Promise<ElementHandle> {
        const pages = this.page.locator('ion-tabs > .tabs-inner > ion-router-outlet > .ion-page:not(.ion-page-hidden)');
        // The one before may still be on its way out.
        await expect(pages).toHaveCount(1);

        return pages.elementHandle();
    }

    private watch(): void {
        this.page.on('pageerror', error => {
            // Firefox counts each request without a connection among them, and those that end with their page, without an address.
            if (!/Cross-Origin Request Blocked|Failed to load ‘’/.test(String(error))) {
                this.faults.push(String(error));
            }
        });
        this.page.on('console', message => {
            // Angular's own handler writes what nobody caught.
            if (message.type() === 'error' && message.text().startsWith('ERROR')) {
                this.faults.push(message.text());
            }
        });
    }
}

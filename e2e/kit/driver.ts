/*
 * Works the app from a Playwright test through the functions it puts on `window.behat`. Everything
 * but `prepare` and `init` ends in `expectAnswer`, which waits until the app is idle, calls one
 * hook and compares its answer. `prepare` has to run before the page loads, and `init` once the
 * page has its hooks.
 */
import { expect, type Page } from '@playwright/test';

type Hooks = Record<string, (...args: unknown[]) => unknown>;
type DrivenWindow = typeof window & {
    automatedApp?: boolean;
    behat?: Hooks;
    Q?: { util?: { pending_js?: string[] } };
};

/** Works the app through its own hooks for test drivers, which find things by the words on the screen. */
export class Driver {
    constructor(private readonly page: Page) {}

    /** Before the app starts. */
    async prepare(): Promise<void> {
        // An init script runs in each new document before the page's own scripts, so the flag is
        // there again after a reload.
        await this.page.addInitScript(() => {
            (window as DrivenWindow).automatedApp = true;
        });
    }

    /** Again after each reload. */
    async init(): Promise<void> {
        await this.page.waitForFunction(() => !!(window as DrivenWindow).behat);
        await this.page.evaluate(() => void (window as DrivenWindow).behat?.['init']());
    }

    async press(text: string, nearText?: string): Promise<void> {
        await this.call('press', text, nearText);
    }

    async pressStandard(button: string): Promise<void> {
        await this.call('pressStandard', button);
    }

    async setField(field: string, value: string): Promise<void> {
        await this.call('setField', field, value);
    }

    async see(text: string): Promise<void> {
        await this.call('find', { text });
    }

    async expectHeader(title: string): Promise<void> {
        await this.expectAnswer(`OK:${title}`, 'getHeader');
    }

    /** Waits until the app is idle and can do it. */
    async call(hook: string, ...args: unknown[]): Promise<void> {
        await this.expectAnswer('OK', hook, ...args);
    }

    /**
     * Any other answer makes the poll call the hook again, for up to 20 seconds.
     * `expectHeader('Grades')` thus goes on until the answer is exactly `OK:Grades`.
     */
    private async expectAnswer(answer: string, hook: string, ...args: unknown[]): Promise<void> {
        await expect
            .poll(
                async () => {
                    // Within the poll, so that each try waits anew. A missing or empty
                    // `pending_js` counts as idle.
                    await this.page.waitForFunction(
                        () => !!(window as DrivenWindow).behat && !(window as DrivenWindow).Q?.util?.pending_js?.length,
                    );

                    return this.page.evaluate(({ hook, args }) => (window as DrivenWindow).behat?.[hook](...args), {
                        hook,
                        args,
                    });
                },
                { message: `${hook} ${JSON.stringify(args)}`, timeout: 20_000 },
            )
            .toBe(answer);
    }
}

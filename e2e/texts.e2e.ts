import type { Page } from '@playwright/test';
import { labels } from '../demo-site/content/activities/label';
import { COURSES } from '../demo-site/content/courses';
import { getModuleId } from '../demo-site/kit/activities';
import { ATTACKS, findForeignParts, ORDINARY_TEXTS } from '../src/testing/site-texts';
import { expect, TABLET, test } from './kit/test';

/** Notes each text that runs. */
declare const hits: string[];

async function watch(page: Page): Promise<void> {
    await page.addInitScript(() => Object.assign(window, { hits: [], hit: () => hits.push('ran') }));
    await page.context().route(/\.example\//, route => route.fulfill({ contentType: 'text/html', body: 'Elsewhere' }));
}

test.describe('Without the policy of the page, which would stop what gets through the cleaning,', () => {
    test.use({ bypassCSP: true });

    test('texts of the site run nothing, lead nowhere, cover and change nothing, and keep all that teachers write', async ({
        app,
        site,
    }) => {
        const { page } = app;
        const add = (name: string, intro: string): string => {
            const { id } = site.rows(labels).add({ course: COURSES.statistics, section: 0, name, intro });

            return `#core-course-module-${getModuleId('label', id)} .core-module-text core-format-text`;
        };
        const attacks = Object.entries(ATTACKS).map(([name, text]) => ({ name, text: page.locator(add(name, text)) }));
        const ordinary = Object.entries(ORDINARY_TEXTS).map(([name, { text, stays }]) => ({
            name,
            text: page.locator(add(name, text)),
            stays,
        }));
        await watch(page);
        await app.openAs('student', `/main/home/course/${COURSES.statistics}/contents`);
        await expect(ordinary.at(-1)!.text).toContainText('a <b and c> d', { timeout: 60_000 });
        await expect(page.locator('core-format-text.core-loading')).toHaveCount(0);

        for (const { name, text } of attacks) {
            expect.soft(await text.evaluate(findForeignParts), name).toEqual([]);
        }
        for (const { name, text, stays } of ordinary) {
            expect.soft(await text.evaluate(findMissing, stays), name).toEqual([]);
        }

        expect(await page.evaluate(findCovered), 'covered parts of the app').toEqual([]);
        // Beside a course, the menu is on the screen of tablets only.
        const phone = page.viewportSize()!;
        await page.setViewportSize(TABLET.viewport);
        await expect(page.getByRole('tab', { name: 'More' })).toBeVisible();
        expect(await page.evaluate(findCovered), 'covered parts of the app on a tablet').toEqual([]);
        await page.setViewportSize(phone);
        expect(await page.evaluate(findRestyled), 'parts of the app with other looks').toEqual([]);
        await page.locator('core-format-text [data-toggle="tooltip"]').first().dispatchEvent('click');
        await expect(page.locator('ion-popover').getByText('Sign in:')).toBeVisible();
        await expect(page.locator('ion-popover :is(iframe, video)')).toHaveCount(0);
        expect(await page.evaluate(touchEverything), 'links that the app leaves to the browser').toEqual([]);
        await page.waitForTimeout(1000);
        expect(await page.evaluate(() => hits)).toEqual([]);
        expect(new URL(page.url()).origin).toBe('http://localhost:8100');
    });
});

test('The policy of the page stops scripts in markup by itself', async ({ app }) => {
    const { page } = app;
    await watch(page);
    await app.open();
    await expect(page.getByRole('button', { name: 'Sign in' })).toBeVisible();

    await page.evaluate(
        texts => {
            for (const text of texts) {
                const box = document.body.appendChild(document.createElement('div'));
                box.innerHTML = text;
                box.querySelectorAll<HTMLElement>('a, area, summary, input').forEach(element => {
                    element.focus();
                    element.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
                });
            }
        },
        Object.values(ATTACKS).filter(text => text.includes('hit()')),
    );
    await page.waitForTimeout(1000);

    expect(await page.evaluate(() => hits)).toEqual([]);
});

test('Neither MathJax in a frame nor a stored file gets a script past the policy of the page', async ({ app }) => {
    const { page } = app;
    await watch(page);
    await app.openAs('student');
    await page.waitForFunction(() => navigator.serviceWorker.controller);

    const stored = await page.evaluate(
        async src => {
            const script = Object.assign(document.createElement('script'), { src });
            const frame = Object.assign(document.createElement('iframe'), {
                srcdoc: '<script type="text/x-mathjax-config">top.hit()</script><script src="/assets/lib/mathjax/MathJax.js"></script>',
            });
            for (const element of [script, frame]) {
                await new Promise(done => (document.body.appendChild(element).onload = element.onerror = done));
            }

            return (await fetch(script.src)).text();
        },
        await app.storeFile('a.js', 'hit()'),
    );

    expect(stored).toBe('hit()');
    expect(await page.evaluate(() => hits)).toEqual([]);
    expect(app.faults.splice(0)).toEqual(['Error: MathJax must not run in a frame.']);
});

test('The style sheet of a text learns no token and no sign-in key', { tag: '@firefox' }, async ({ app, site }) => {
    const { page } = app;
    const digits = [...'0123456789abcdef'];
    const rules = digits.map(
        digit =>
            `a[href*="${digit}"] .a${digit} { background: url(https://evil.example/link/${digit}) } ` +
            `iframe[src*="key=${digit}"] ~ .a${digit} { background: url(https://evil.example/frame/${digit}) }`,
    );
    const dots = digits.map(digit => `<i class="a${digit}">.</i>`).join('');
    const frame = (path: string): string => `<p><iframe src="${site.url}${path}"></iframe>${dots}</p>`;
    const intro = `<style>${rules.join('')}</style><a href="${site.url}/pluginfile.php/1/a.pdf">${dots}</a>`;
    const { id } = site
        .rows(labels)
        .add({ course: COURSES.statistics, section: 0, name: 'Notes', intro: intro + frame('/my/') + frame('/a.php') });
    const told: string[] = [];
    await page.context().route(/\.example\//, route => {
        told.push(route.request().url());

        return route.abort();
    });
    await app.openAs('teacher', `/main/home/course/${COURSES.statistics}/contents`);

    const text = page.locator(`#core-course-module-${getModuleId('label', id)} .core-module-text core-format-text`);
    await expect(text.locator('iframe')).toHaveCount(2);
    for (const shown of await text.locator('iframe').all()) {
        await expect(shown.contentFrame().getByText('Daniel Lindqvist')).toBeVisible();
    }
    await expect(text.locator('a')).toHaveAttribute('data-original-href');
    expect(told).toEqual([]);
    expect(await text.innerHTML()).not.toMatch(/token|key=/);
});

test("A stranger's page that poses as an interactive content can't replace the app", async ({ app, site }) => {
    const { page } = app;
    const address = 'https://evil.example/';
    const texts = [
        `<div class="core-h5p-tmp-placeholder" data-player-src="${address}">a</div>`,
        `<iframe class="h5p-iframe" src="${address}"></iframe>`,
    ];
    const { id } = site
        .rows(labels)
        .add({ course: COURSES.statistics, section: 0, name: 'H5P', intro: texts.join('') });
    const players = page.locator(`#core-course-module-${getModuleId('label', id)} core-h5p-player`);
    const body = `<button onclick="try { top.location = '/away' } catch { this.textContent = 'Refused' }">Go</button>`;
    await page.context().route(`${address}**`, route => route.fulfill({ contentType: 'text/html', body }));
    await app.openAs('student', `/main/home/course/${COURSES.statistics}/contents`);
    await expect(players).toHaveCount(texts.length);

    for (const player of await players.all()) {
        const button = player.frameLocator('iframe').getByRole('button');
        await player.getByRole('button').click();
        await button.click();
        await expect(button).toHaveText('Refused');
    }
});

function findMissing(text: Element, parts: string[]): string[] {
    return parts.filter(part =>
        part.startsWith('text:') ? !text.textContent.includes(part.slice(5)) : !text.querySelector(part),
    );
}

function findCovered(): string[] {
    const frame = [...document.querySelectorAll('ion-header, ion-tab-bar')].filter(part =>
        part.checkVisibility({ visibilityProperty: true }),
    );

    return [...document.querySelectorAll('core-course-module')].flatMap(module => {
        module.scrollIntoView({ block: 'center' });

        return [...frame, module]
            .filter(part => {
                const { x, y, width, height } = part.getBoundingClientRect();

                return height && !part.contains(document.elementFromPoint(x + width / 2, y + height / 2));
            })
            .map(part => `${part.tagName} by ${module.textContent}`);
    });
}

function findRestyled(): string[] {
    return [...document.querySelectorAll('ion-app, ion-header, h1, h2, ion-tab-bar, ion-tab-button')]
        .filter(part => {
            const { color, position, fontFamily } = getComputedStyle(part);

            return color === 'rgb(1, 2, 3)' || position === 'fixed' || !fontFamily.includes('Inter');
        })
        .map(({ tagName }) => tagName);
}

function touchEverything(): string[] {
    return [...document.querySelectorAll<HTMLElement>('core-format-text *')]
        .filter(element => {
            const click = new MouseEvent('click', { bubbles: true, cancelable: true });
            element.focus?.();
            element.dispatchEvent(new MouseEvent('mouseover', { bubbles: true }));

            return element.closest(':is(a, area)[*|href]') && element.dispatchEvent(click);
        })
        .map(({ outerHTML }) => outerHTML);
}

import type { Locator, Page } from '@playwright/test';
import { fullName } from '../demo-site/content/people';
import type { Fault } from '../demo-site/kit/faults';
import type { RunningSite } from '../demo-site/server';
import type { App } from './kit/app';
import { DEEDS, type Hands, type Kind, type Preparation } from './kit/deeds';
import { expect, test } from './kit/test';

/**
 * By hand, for as long as one likes: SEED=7 STEPS=500 npm run e2e -- work. Each repetition takes the next seed, and with
 * DEEDS=page,word there is nothing else to do.
 *
 * By itself it takes a short walk on which much goes wrong: receipts get lost, the app ends as something is sent, and a teacher
 * closes what is on its way. With other kinds of work this seed leads elsewhere: look for one anew.
 */
const SEED = Number(process.env['SEED'] ?? 3_315_166);
const STEPS = Number(process.env['STEPS'] ?? 6);
const KINDS = (process.env['DEEDS']?.split(',') ?? Object.keys(DEEDS)) as Kind[];

/** On a slow site, the questions of a quiz come one after the other. */
const PATIENCE = 120_000;

/** The page of all that the site has refused. */
const REFUSED_WORK = '/main/more/refused-work';

/** By how many hours the device's clock can be wrong. */
const CLOCKS = [-25, -1, 0, 1, 3];

const FAULTS: Fault[] = [
    ...[403, 404, 429, 500, 503, 522].map(status => ({ status })),
    { cut: 'before' },
    { cut: 'within' },
    { delay: 2_000 },
    { errorcode: 'dmlreadexception' },
    { errorcode: 'locked' },
];

/** What has to arrive, and once. */
interface Written {
    kind: Kind;
    /** As it was at first, and changed. The site may have one of them. */
    versions: string[];
    /** Of which one has to be there. None when it is doubtful, or was deleted. */
    expected: string[];
    isDeleted?: boolean;
}

class Person {
    /** Where they have been, so that it is on the device. */
    readonly known = new Set<Kind>();

    /** What they did last, where that replaces what was there. Two things, if the app died in the moment of the second. */
    readonly states = new Map<Kind, string[]>();

    /** What they wrote, where each counts. */
    readonly texts: Written[] = [];

    /** What they wrote on their laptop, until the phone has shown it to them. */
    readonly unseen = new Map<Kind, string>();

    /** How many refusals they have read since they did the last of a kind. */
    readonly refusals = new Map<Kind, number>();

    hasSession = true;

    constructor(
        readonly username: string,
        readonly id: number,
    ) {}
}

/** Somebody with two accounts works at random, while the connection, the site and the app fail. */
class Walk implements Hands {
    readonly log: string[] = [];
    text = '';
    private readonly people: Person[];
    private person: Person;

    /** Whether an alert is just leading to what was refused. */
    private isLed = false;
    private random = this.seed;
    private faults = new Map<string, Fault>();
    /** By how many hours the device's clock is ahead. */
    private lead = 0;

    private readonly acts: [weight: number, act: () => Promise<void>][] = [
        [16, () => this.work(this.pickKind())],
        [2, () => this.workTooLate(this.pickKind())],
        [2, () => this.useLaptop()],
        [3, () => this.spoilSite()],
        [2, () => this.cutConnection()],
        [2, () => this.restart()],
        [2, () => this.changeClock()],
        [1, () => this.changeAccount()],
        [1, () => this.endSession()],
    ];

    constructor(
        private readonly app: App,
        private readonly site: RunningSite,
        private readonly seed: number,
    ) {
        this.people = ['student', 'tomas'].map(username => new Person(username, site.users.first({ username })!.id));
        this.person = this.people[0];
    }

    get page(): Page {
        return this.app.page;
    }

    async begin(): Promise<void> {
        // People only read that something unexpected went wrong.
        this.page.context().on('console', message => {
            if (message.text().includes('Something went wrong')) {
                this.note(message.text());
            }
        });
        for (const { allow } of Object.values(DEEDS)) {
            this.people.forEach(({ id }) => allow?.(this.site, id));
        }
        await this.app.openAs('student');
        await this.openMenu('Add account');
        await this.app.fillSignIn('tomas');
        this.person = this.people[1];
    }

    async step(): Promise<void> {
        const acts = this.acts.flatMap(([weight, act]) => Array<typeof act>(weight).fill(act));

        await this.pick(acts)();
    }

    /** Everything works again, and the person does nothing but open the app. */
    async end(): Promise<void> {
        await this.repair();
        await this.expectAllSent();
        await this.changeAccount();
        await this.expectAllSent();
    }

    // What happens.

    private async work(kind: Kind): Promise<void> {
        const isNew = !this.person.known.has(kind);
        const isOnline = await this.isOnline();
        const { faults } = this;

        if (isNew) {
            await this.repair();
        }
        const preparation = await this.prepare(kind);
        if (isNew) {
            await this.app.untilStored(500);
            this.setFaults(faults);
            await this.app.setOffline(!isOnline);
        }
        if (preparation) {
            const isDying = this.roll() < 0.2;
            await this.finish(kind, preparation, isDying);
            if (!isDying && this.roll() < 0.4) {
                await this.revise(kind);
            }
        }
    }

    /** Changes or deletes what was written a moment ago, and may be on its way. */
    private async revise(kind: Kind): Promise<void> {
        const { page, person } = this;
        const isDying = this.roll() < 0.2;
        const written = person.texts.at(-1);
        const [old] = written?.versions ?? [];
        this.text = this.createText();
        const preparation = written?.kind === kind && (await DEEDS[kind].revise?.(this, old));
        if (!preparation) {
            return;
        }

        const { result, button } = preparation;
        this.note(`${kind}: ${old}, then ${result || 'deleted'}`);
        written.versions.push(result);
        await this.press(button, isDying);
        if (result) {
            // Without the site some can't be changed: then the form is still there.
            written.expected = isDying || (await button.isVisible()) ? [old, result] : [result];
        } else {
            written.expected = [];
            // It may have been on its way, and is shown as the site has it.
            written.isDeleted =
                !isDying &&
                (!(await page.getByText(old).filter({ visible: true }).count()) ||
                    (await page.getByText('Is deleted as soon as').filter({ visible: true }).count()) > 0);
        }
    }

    /** On the way, while the teacher closes it. */
    private async workTooLate(kind: Kind): Promise<void> {
        await this.repair();
        const preparation = await this.prepare(kind);
        if (!preparation) {
            return;
        }

        await this.app.setOffline(true);
        await this.finish(kind, preparation);
        const steps = this.log.length;
        this.lock(kind);
        await this.app.setOffline(false);
        await this.until('a refusal', async () => {
            // Who is still in a field only sees a toast. The alert comes when they leave the field.
            await this.page.evaluate(() => (document.activeElement as HTMLElement | null)?.blur());

            return (
                this.log.slice(steps).some(event => event.startsWith('read: ')) ||
                // It was there already.
                this.findOnSite(kind).at(-1) === preparation.result
            );
        });
        this.setFaults();
    }

    /** The phone may still have something older, which has not been sent. */
    private async useLaptop(): Promise<void> {
        const { id, states, unseen } = this.person;
        const kind = this.pick(KINDS.filter(name => DEEDS[name].replace && this.findOnSite(name).length));
        if (!kind) {
            return;
        }

        const text = `${this.createText()}, on the laptop`;
        this.note(`${kind}: ${text}`);
        if (states.get(kind)?.includes(this.findOnSite(kind).at(-1)!)) {
            states.set(kind, [text]);
        }
        unseen.set(kind, text);
        DEEDS[kind].replace!(this.site, id, `<p>${text}</p>`);
    }

    private async spoilSite(): Promise<void> {
        const fault = this.pick(FAULTS);
        const kind = this.pick(KINDS);
        const names = this.roll() < 0.7 ? DEEDS[kind].calls : ['*'];

        if (fault.errorcode === 'locked') {
            this.lock(kind);
        } else {
            this.note(`${names.join()}: ${JSON.stringify(fault)}`);
            this.setFaults(new Map(names.map(name => [name, fault])));
        }
    }

    private async cutConnection(): Promise<void> {
        const isOnline = await this.isOnline();

        this.note(isOnline ? 'offline' : 'online');
        await this.app.setOffline(isOnline);
    }

    private async changeClock(): Promise<void> {
        const { page } = this;
        const hours = this.pick(CLOCKS);
        const change = (hours - this.lead) * 3_600_000;

        this.note(`clock: ${hours} h`);
        this.lead = hours;
        await page.evaluate(shiftClock, change);
        await page.context().addInitScript(shiftClock, change);
    }

    /** The app dies, and the person finds it where it was. */
    private async restart(): Promise<void> {
        const isOnline = await this.isOnline();
        const { pathname, search } = new URL(this.page.url());

        this.note('restart');
        // Without a connection, the browser's tools wait for ever for the page that died, and for the next one.
        await this.page.context().setOffline(false);
        await this.app.kill();
        await this.app.open(pathname + search);
        await this.find(this.page.locator('ion-content'));
        await this.page.context().setOffline(!isOnline);
    }

    private async changeAccount(): Promise<void> {
        this.person = this.people.find(person => person !== this.person)!;
        this.note(`account of ${this.person.username}`);

        await this.page.context().setOffline(false);
        await this.app.open('/main/more');
        await this.openMenu('Switch account');
        await this.tap(this.page.locator('core-login-sites').getByText(fullName(this.site.users.get(this.person.id))));
        if (this.person.hasSession) {
            await this.until('the first page', async () => this.page.url().includes('/main/home'));
            // The app goes on to the first tab of that page, which would cancel the next load.
            await this.find(this.page.getByRole('tab', { name: 'Home' }));
            await this.app.untilStored(1000);
        } else {
            await this.signInAgain();
        }
    }

    private async endSession(): Promise<void> {
        this.note('the session ends');
        this.site.sessions.expireTokens();
        this.people.forEach(person => (person.hasSession = false));
        await this.repair();
        await this.page.reload();
        await this.signInAgain();
    }

    // How.

    async tap(target: Locator): Promise<void> {
        let isDone = false;
        const tap = target.click({ timeout: PATIENCE }).then(() => (isDone = true));

        await Promise.all([tap, this.until(`a tap on ${target}`, async () => isDone)]);
    }

    async find(target: Locator, other = target): Promise<boolean> {
        await this.until(String(target), () => target.or(other).first().isVisible());

        return target.first().isVisible();
    }

    async write(field: Locator): Promise<void> {
        // What stands there may be replaced.
        this.read(await this.page.locator('body').innerText());
        const old = await field.evaluate(element => (element as HTMLInputElement).value ?? element.textContent);
        // After a refusal it is there again. Who writes over it gives it up.
        this.person.texts
            .filter(({ versions }) => versions.includes(old.trim()))
            .forEach(written => (written.expected = []));
        // What the app has to say may come between.
        await this.until(`a text in ${field}`, () =>
            field.fill(this.text, { timeout: 1_000 }).then(
                () => true,
                () => false,
            ),
        );
    }

    pick<T>(list: readonly T[]): T {
        return list[Math.floor(this.roll() * list.length)];
    }

    /** People come back to what they know. */
    private pickKind(): Kind {
        const known = [...this.person.known];

        return this.pick(known.length && this.roll() < 0.5 ? known : KINDS);
    }

    private async open(path: string): Promise<void> {
        // If the app is just leading to another page, that cancels the first attempt.
        await this.app.open(path).catch(() => this.app.open(path));
    }

    private async prepare(kind: Kind): Promise<Preparation | undefined> {
        this.text = this.createText();
        const { path } = DEEDS[kind];
        await this.open(typeof path === 'string' ? path : path(this.person.id));
        const preparation = await DEEDS[kind].prepare(this);
        this.person.known.add(kind);

        return preparation;
    }

    private async finish(kind: Kind, { result, button }: Preparation, isDying = false): Promise<void> {
        const { refusals, states, texts } = this.person;

        this.note(`${kind}: ${result}`);
        if (DEEDS[kind].isState) {
            const last = states.get(kind) ?? [this.findOnSite(kind).at(-1) ?? ''];
            states.set(kind, isDying ? [...last, result] : [result]);
            refusals.set(kind, isDying ? (refusals.get(kind) ?? 0) : 0);
        } else {
            texts.push({ kind, versions: [result], expected: isDying ? [] : [result] });
        }
        await this.press(button, isDying);
    }

    private async press(button: Locator, isDying: boolean): Promise<void> {
        await this.tap(button);
        if (isDying) {
            return this.restart();
        }

        await this.until('the answer to a press', async () => !(await this.page.locator('.core-busy').count()));
        await this.app.untilStored(200);
    }

    private async expectAllSent(): Promise<void> {
        const { texts, unseen, username } = this.person;
        const refused = this.page.locator('page-core-refused-work');

        await this.open(REFUSED_WORK);
        await this.find(refused.locator('core-refused-work, core-empty-box'));
        const findLost = async (): Promise<string[]> => this.findLost((await refused.innerText()).split('\n'));
        await this.until(
            `all work of ${username}`,
            async () => !(await findLost()).length,
            async () => (await findLost()).join(),
        );
        this.note(`refused: ${await refused.innerText()}`);

        for (const [kind, text] of unseen) {
            expect(this.findOnSite(kind).at(-1), `the ${kind}, replaced by something older, unseen`).toBe(text);
        }
        for (const kind of KINDS) {
            const own = this.findOnSite(kind).filter(text => text.startsWith('Text '));
            expect(own, `${kind}, sent twice`).toEqual([...new Set(own)]);
        }
        for (const { kind, versions } of texts) {
            const own = this.findOnSite(kind).filter(text => versions.includes(text));
            expect(own.length, `${kind}, there before and after it was changed: ${own.join()}`).toBeLessThan(2);
        }
    }

    /** What is neither on the site nor among the refused work on the device. */
    private findLost(refused: string[]): string[] {
        const { refusals, states, texts } = this.person;
        const isRefused = (text: string): boolean => refused.some(line => line.trim() === text);
        const lostStates = [...states].filter(
            ([kind, results]) =>
                !results.includes(this.findOnSite(kind).at(-1) ?? '') &&
                !results.some(isRefused) &&
                // Choices may say nothing without their question.
                !refused.some(line => line.includes(`locked this ${kind}.`)) &&
                !refusals.get(kind),
        );
        const isOnSite = (kind: Kind, text: string): boolean =>
            this.findOnSite(kind).includes(text) && DEEDS[kind].isWhole?.(this.site, text) !== false;
        const lostTexts = KINDS.flatMap(kind => {
            const lost = texts.filter(
                ({ expected, ...other }) =>
                    other.kind === kind &&
                    expected.length &&
                    !expected.some(text => isOnSite(kind, text) || isRefused(text)),
            );

            return lost.slice(DEEDS[kind].hasDraft ? (refusals.get(kind) ?? 0) : 0);
        });

        return [
            ...lostStates.map(([kind, results]) => `${kind}: ${results.join(' or ')}`),
            ...lostTexts.map(({ kind, expected }) => `${kind}: ${expected.join(' or ')}`),
            ...texts
                .filter(
                    ({ kind, versions, isDeleted }) => isDeleted && isOnSite(kind, versions[0]) && !refusals.get(kind),
                )
                .map(({ kind, versions }) => `${kind}: ${versions[0]}, which was deleted`),
        ];
    }

    private findOnSite(kind: Kind): string[] {
        return DEEDS[kind].find(this.site, this.person.id).map(html => html.replace(/<[^>]*>/g, ''));
    }

    /** Waits, and reads what the app has to say meanwhile. */
    private async until(
        what: string,
        isTrue: () => Promise<boolean>,
        describe: () => Promise<string> = async () => 'false',
    ): Promise<void> {
        await expect
            .poll(
                async () => {
                    await this.readAlert();

                    return (await isTrue()) || describe();
                },
                { message: what, timeout: PATIENCE, intervals: [100] },
            )
            .toBe(true);
    }

    private async readAlert(): Promise<void> {
        const top = this.page.getByRole('alertdialog').last();
        const replace = this.page.getByRole('button', { name: 'Replace what is on the site' });
        if (await replace.isVisible()) {
            this.read(await this.page.locator('body').innerText());
            this.note('replace');
            await replace.click();
            await expect(replace).toBeHidden();
        }
        if (!(await top.isVisible())) {
            return;
        }

        // Another one may come up above it at any moment.
        const alert = this.page.locator(`#${await top.evaluate(element => element.closest('ion-alert')!.id)}`);
        const path = new URL(this.page.url()).pathname;
        const text = await alert.innerText();
        const buttons = alert.getByRole('button');
        if (this.isLed && text.includes('Leave this page?')) {
            // Who is writing looks at it later.
            this.isLed = false;
            await buttons.first().click();

            return;
        }

        // On that page it is listed already.
        const answer = path === REFUSED_WORK ? buttons.filter({ hasNotText: 'Show' }).last() : buttons.last();
        const leads = (await answer.innerText()) === 'Show';
        const isPressed = await answer.click({ timeout: 2_000 }).then(
            () => true,
            () => false,
        );
        if (!isPressed) {
            return;
        }

        this.note(`read: ${text}`);
        this.read(text);
        // The rest is found among the refused work.
        if (!text.includes('still on this device')) {
            const { refusals } = this.person;
            KINDS.forEach(kind =>
                refusals.set(kind, (refusals.get(kind) ?? 0) + text.split(`locked this ${kind}.`).length - 1),
            );
        }

        await expect(alert).toBeHidden();
        if (leads) {
            await this.leaveRefused(path);
        }
    }

    /** Looks at what was refused, and goes on where they were. */
    private async leaveRefused(path: string): Promise<void> {
        this.isLed = true;
        await this.until(
            'what was refused',
            async () =>
                !this.isLed ||
                this.page
                    .locator('ion-router-outlet')
                    .getByText('Not accepted by the site')
                    .filter({ visible: true })
                    .first()
                    .isVisible(),
        );
        this.isLed = false;
        // It may have been the same page, or the one below.
        if (new URL(this.page.url()).pathname !== path) {
            await this.page.goBack();
            await this.until(`${path} again`, async () => new URL(this.page.url()).pathname === path);
        }
    }

    private read(text: string): void {
        const { unseen } = this.person;

        unseen.forEach((newer, kind) => text.includes(newer) && unseen.delete(kind));
    }

    /** The app asks for it as soon as the site has refused something. */
    private async signInAgain(): Promise<void> {
        const { page, person, site } = this;
        const password = page.getByRole('textbox', { name: 'Password' });

        await this.repair();
        await this.find(password);
        await password.fill(site.users.get(person.id).password);
        await this.tap(page.getByRole('button', { name: 'Sign in', exact: true }));
        await page.waitForURL(url => !url.pathname.startsWith('/login/'));
        person.hasSession = true;
    }

    private async openMenu(entry: string): Promise<void> {
        await this.tap(this.page.getByRole('button', { name: 'User account' }));
        await this.tap(this.page.getByText(entry));
    }

    /** Everything works. */
    private async repair(): Promise<void> {
        this.setFaults();
        await this.page.context().setOffline(false);
    }

    private setFaults(faults = new Map<string, Fault>()): void {
        this.faults = faults;
        this.site.faults.clear();
        faults.forEach((fault, name) => this.site.faults.set(name, fault));
    }

    private lock(kind: Kind): void {
        const fault = { errorcode: 'locked', message: `The teacher has locked this ${kind}.` };

        this.note(`${kind}: locked`);
        this.setFaults(new Map(DEEDS[kind].calls.map(name => [name, fault])));
    }

    private isOnline(): Promise<boolean> {
        return this.page.evaluate(() => navigator.onLine);
    }

    private createText(): string {
        return `Text ${this.log.length} of ${this.person.username}`;
    }

    private roll(): number {
        this.random = (this.random * 48_271) % 2_147_483_647;

        return this.random / 2_147_483_647;
    }

    private note(event: string): void {
        this.log.push(event);
        if (process.env['SEED']) {
            console.log(this.seed, new Date().toISOString().slice(14, 19), event);
        }
    }
}

/** Only what time it is. The page's timers and the time since its start go on. */
function shiftClock(milliseconds: number): void {
    const { now } = Date;

    Date.now = () => now() + milliseconds;
    globalThis.Date = new Proxy(Date, {
        construct: (date, given, target) => Reflect.construct(date, given.length ? given : [Date.now()], target),
    });
}

test('Nothing that people do is lost, whatever fails @long', async ({ app, site }, { repeatEachIndex }) => {
    test.setTimeout(120_000 + STEPS * 15_000);
    const seed = SEED + repeatEachIndex;
    const walk = new Walk(app, site, seed);

    await walk.begin();
    try {
        for (let step = 0; step < STEPS; step++) {
            await walk.step();
        }
        await walk.end();
    } catch (error) {
        throw new Error(`${seed}: ${String(error)}\n\nAfter ${walk.log.join(', ')}`, { cause: error });
    }
});

import type { Locator } from '@playwright/test';
import { submissions } from '../demo-site/content/activities/assign';
import { choiceAnswers } from '../demo-site/content/activities/choice';
import { databaseEntries } from '../demo-site/content/activities/data';
import { posts } from '../demo-site/content/activities/forum';
import { lessonAttempts, lessons } from '../demo-site/content/activities/lesson';
import { CONVERSATIONS, messages } from '../demo-site/content/conversations';
import { COURSES, enrolments } from '../demo-site/content/courses';
import { fullName } from '../demo-site/content/people';
import { getModule, getModuleId } from '../demo-site/kit/activities';
import { comments } from '../demo-site/kit/comments';
import { attempts } from '../demo-site/kit/quizzes/attempts';
import { getCompletionState } from '../demo-site/kit/completion';
import type { Fault } from '../demo-site/kit/faults';
import type { RunningSite } from '../demo-site/server';
import type { App } from './kit/app';
import { expect, test } from './kit/test';

/** By hand, for as long as one likes: SEED=7 STEPS=500 npm run e2e -- work */
const SEED = Number(process.env['SEED'] ?? 5);
const STEPS = Number(process.env['STEPS'] ?? 12);

const SECTION = '/main/home/course/2/contents?sectionNumber=1';
const CHOICE = 'Which day suits you for the field day?';
const DAYS = ['Friday', 'Saturday', 'Sunday, by boat'];
const READING = getModuleId('page', 2);

/** A quiz that is made on the device, and its question. */
const WALK = 15;
const SKY = ['Nothing', 'Less than half', 'More than half', 'All of it'];

/** Homework that both write. */
const POSTCARD = 21;

/** A lesson. Here it has a single question. */
const SENTENCE = 1;

/** By how many hours the device's clock can be wrong. */
const CLOCKS = [-25, -1, 0, 1, 3];

const FUNCTIONS = {
    choice: 'mod_choice_submit_choice_response',
    tick: 'core_completion_update_activity_completion_status_manually',
    quiz: 'mod_quiz_process_attempt',
    homework: 'mod_assign_save_submission',
    reply: 'mod_forum_add_discussion_post',
    comment: 'core_comment_add_comments',
    entry: 'mod_data_add_entry',
    essay: 'mod_lesson_process_page',
    message: 'core_message_send_messages_to_conversation',
};
const KINDS = Object.keys(FUNCTIONS) as Kind[];
const FAULTS: Fault[] = [
    ...[403, 404, 429, 500, 503, 522].map(status => ({ status })),
    { cut: 'before' },
    { cut: 'within' },
    { delay: 2_000 },
    { errorcode: 'dmlreadexception' },
    { errorcode: 'locked', times: 1 },
];

type Kind = keyof typeof FUNCTIONS;

/** What replaces itself when it is done again. */
type State = 'choice' | 'tick' | 'quiz' | 'homework';

/** What people write: each has to arrive, and once. */
type Writing = Exclude<Kind, State>;

/** Where it is written, in which field, behind which button if any, and what is there already. */
const DESKS: Record<
    Exclude<Writing, 'reply'>,
    { path: string; button?: RegExp; field: string; seen: RegExp | string }
> = {
    comment: {
        path: '/main/home/comments/course/2/block_comments/0?area=page_comments&courseId=2',
        field: 'Add a comment',
        seen: 'see you at the gate',
    },
    entry: {
        path: '/main/home/mod_data/2/6001',
        button: /^Add an entry$/,
        field: 'Name',
        seen: 'Tree frog',
    },
    essay: {
        path: `/main/home/mod_lesson/${COURSES.german}/${getModuleId('lesson', SENTENCE)}`,
        button: /^(Start|Go on with) the lesson$/,
        field: 'Your answer',
        // Or it waits for a connection with the last answer, and there is no next one so far.
        seen: /(Start|Go on with) the lesson|Your attempt is on this device/,
    },
    message: {
        path: `/main/messages/discussion/${CONVERSATIONS.reedBed}`,
        field: 'New message',
        seen: 'three seats are free',
    },
};

interface Text {
    kind: Writing;
    text: string;
    /** The app died in the moment in which it was sent. */
    isDoubtful: boolean;
}

/** Somebody with two accounts works at random, while the connection, the site and the app fail. */
class Walk {
    readonly log: string[] = [];
    private readonly people = ['student', 'tomas'].map(username => ({
        username,
        /** What they did last. Two things, if the app died in the moment of the second. */
        work: {} as Record<State, string[]>,
        texts: [] as Text[],
        /** Homework that they wrote on their laptop, until the phone has shown it to them. */
        unseen: '',
        /** Where they have been, so that it is on the device. */
        desks: new Set<keyof typeof DESKS>(),
        /** How many refusals they have read since. */
        refusals: { choice: 0, tick: 0, quiz: 0, homework: 0, reply: 0, comment: 0, entry: 0, essay: 0, message: 0 },
    }));
    private readonly discussion: string;
    private person = this.people[0];
    private state = SEED;
    /** Since somebody last looked at what was refused. */
    private isTold = false;

    private readonly acts: [weight: number, act: () => Promise<void>][] = [
        [3, () => this.choose()],
        [3, () => this.tick()],
        [3, () => this.answerQuiz()],
        [3, () => this.writeHomework()],
        [1, () => this.useLaptop()],
        [2, () => this.reply()],
        [2, () => this.commentTooLate()],
        [1, () => this.write('comment')],
        [2, () => this.write('entry')],
        [2, () => this.write('essay')],
        [1, () => this.write('message')],
        [3, () => this.spoilSite()],
        [2, () => this.cutConnection()],
        [2, () => this.restart()],
        [2, () => this.changeClock()],
        [1, () => this.changeAccount()],
    ];

    constructor(
        private readonly app: App,
        private readonly site: RunningSite,
    ) {
        const post = site.rows(posts).all.find(({ message }) => message.includes('blink'))!;
        this.discussion = `/main/home/mod_forum/2/9002/${post.discussion}`;
    }

    async begin(): Promise<void> {
        await this.app.page.context().clock.install({ time: Date.now() });
        const { id: user } = this.site.users.first({ username: 'tomas' })!;
        const { id: _, ...enrolment } = this.site.rows(enrolments).first({ course: COURSES.german, role: 'student' })!;
        this.site.rows(enrolments).add({ ...enrolment, user });
        const lesson = this.site.rows(lessons).get(SENTENCE);
        lesson.pages = lesson.pages.slice(-1);

        await this.app.signIn();
        await this.readHomework();
        await this.startQuiz();
        await this.readAll();
        await this.app.open('/main/more');
        await this.openMenu('Add account');
        await this.app.fillSignIn('tomas');
        this.person = this.people[1];
        await this.readHomework();
        await this.startQuiz();
        await this.readAll();
    }

    async step(): Promise<void> {
        const acts = this.acts.flatMap(([weight, act]) => Array<typeof act>(weight).fill(act));

        await this.pick(acts)();
    }

    /** Everything works again, and the person looks at the work of both accounts. */
    async end(): Promise<void> {
        this.site.faults.clear();
        await this.app.page.context().setOffline(false);
        await this.restart();

        for (let account = 0; account < this.people.length; account++) {
            await this.readAll();
            await this.expectAllSent();
            await this.changeAccount();
        }
    }

    // What happens.

    private async choose(): Promise<void> {
        const { page } = this.app;
        const day = this.pick(DAYS);

        await this.click(page.getByText(CHOICE).first());
        await this.click(page.getByRole('radio', { name: day }));
        await this.do('choice', day, page.getByRole('button', { name: 'Save my choice' }));
        if (page === this.app.page) {
            await this.click(page.getByRole('button', { name: 'Back', exact: true }));
        }
    }

    private async tick(): Promise<void> {
        const { page } = this.app;
        const name = /Three tests.* done/;

        // What the device has stands there first, and then what the site says.
        await page.waitForLoadState('networkidle');
        const pressed = (await page.getByRole('button', { name }).getAttribute('aria-pressed')) === 'true';
        await this.do('tick', String(!pressed), page.getByRole('button', { name, pressed }));
    }

    private async answerQuiz(): Promise<void> {
        const { page } = this.app;
        const answer = this.pick(SKY);

        await this.openQuiz('Continue your attempt');
        await this.click(page.getByRole('radio', { name: answer }));
        await this.do('quiz', answer, page.getByRole('button', { name: 'Back', exact: true }));
        if (page === this.app.page) {
            await this.openSection();
        }
    }

    private async writeHomework(): Promise<void> {
        const form = this.app.page.locator('page-addon-mod-assign-edit');
        const text = `Text ${this.log.length} of ${this.person.username}`;

        await this.openHomework();
        this.read(await form.innerText());
        await form.getByRole('textbox').first().fill(text);
        await this.do('homework', text, form.getByRole('button', { name: 'Save' }).last());
        if (form.page() === this.app.page) {
            await this.openSection();
        }
    }

    /** The phone may still have something older, which has not been sent. */
    private async useLaptop(): Promise<void> {
        const { id: user, username } = this.site.users.first({ username: this.person.username })!;
        const homework = this.site.rows(submissions).first({ assignment: POSTCARD, user });
        const text = `Text ${this.log.length} of ${username}, on the laptop`;
        if (!homework) {
            return;
        }

        this.note(`homework: ${text}`);
        if (this.person.work.homework?.includes(this.getFromSite('homework'))) {
            this.person.work.homework = [text];
        }
        this.person.unseen = text;
        Object.assign(homework, { text: `<p>${text}</p>`, timemodified: Math.floor(Date.now() / 1000) });
    }

    private async reply(): Promise<void> {
        const { page } = this.app;
        await this.openDiscussion();

        const buttons = page.getByRole('button', { name: /^Reply: / });
        if (await buttons.count()) {
            await this.click(buttons.last());
            await this.fill('reply', 'Write something');
        }
        if (page === this.app.page) {
            await this.openSection();
        }
    }

    /** On the way, while the teacher closes the comments. */
    private async commentTooLate(): Promise<void> {
        const { texts } = this.person;
        const { length } = texts;

        this.site.faults.clear();
        await this.app.page.context().setOffline(false);
        await this.openDesk('comment');
        this.person.desks.add('comment');
        await this.app.setOffline(true);
        await this.write('comment');

        const steps = this.log.length;
        this.site.faults.set(FUNCTIONS.comment, {
            errorcode: 'locked',
            message: 'The teacher has locked this comment.',
        });
        await this.app.setOffline(false);
        if (texts.length > length && !texts[length].isDoubtful) {
            await this.until('a refusal', async () => this.log.slice(steps).some(event => event.startsWith('read: ')));
        }
        this.site.faults.clear();
    }

    private async write(kind: keyof typeof DESKS): Promise<void> {
        const { page } = this.app;

        if (!this.person.desks.has(kind)) {
            this.site.faults.clear();
            await page.context().setOffline(false);
        }
        await this.openDesk(kind);
        this.person.desks.add(kind);
        const { button, field } = DESKS[kind];
        const first = page.getByRole('button', { name: button });
        const canBegin = !button || (await first.isVisible());
        if (button && canBegin) {
            await this.click(first);
        }
        if (canBegin) {
            await this.fill(kind, field);
        }
        if (page === this.app.page) {
            await this.openSection();
        }
    }

    private async spoilSite(): Promise<void> {
        const fault = this.pick(FAULTS);
        const kind = this.pick(KINDS);
        const name = fault.errorcode === 'locked' || this.random() < 0.7 ? FUNCTIONS[kind] : '*';

        this.note(`${name}: ${JSON.stringify(fault)}`);
        this.site.faults.clear();
        this.site.faults.set(name, { ...fault, message: `The teacher has locked this ${kind}.` });
    }

    private async cutConnection(): Promise<void> {
        const isOnline = await this.isOnline();

        this.note(isOnline ? 'offline' : 'online');
        await this.app.setOffline(isOnline);
    }

    private async changeClock(): Promise<void> {
        const hours = this.pick(CLOCKS);

        this.note(`clock: ${hours} h`);
        await this.app.page.context().clock.setSystemTime(Date.now() + hours * 3_600_000);
    }

    /** The app dies, and the person finds it where it was. */
    private async restart(): Promise<void> {
        const isOnline = await this.isOnline();

        this.note('restart');
        // Without a connection, the browser's tools wait for ever for the page that died, and for the next one.
        await this.app.page.context().setOffline(false);
        await this.app.kill();
        await this.openSection();
        await this.app.page.context().setOffline(!isOnline);
    }

    private async changeAccount(): Promise<void> {
        this.person = this.people.find(person => person !== this.person)!;
        this.note(`account of ${this.person.username}`);

        const { page } = this.app;
        const name = fullName(this.site.users.first({ username: this.person.username })!);

        await page.context().setOffline(false);
        await this.app.open('/main/more');
        await this.openMenu('Switch account');
        await this.click(page.locator('core-login-sites').getByText(name));
        await this.until('the first page', async () => page.url().includes('/main/home'));
        await this.openSection();
    }

    // How.

    private async fill(kind: Writing, field: string): Promise<void> {
        const text = `Text ${this.log.length} of ${this.person.username}`;

        const input = this.app.page
            .getByRole('textbox', { name: field, exact: true })
            // Editors come a moment later.
            .and(this.app.page.locator(':not([contenteditable="false"])'));
        // An attempt whose last answer is on the way has nothing but its end.
        const end = this.app.page.getByText('You have reached the end of the lesson');

        await this.until(`the field of a ${kind}`, () => input.or(end).first().isVisible());
        if (await end.isVisible()) {
            return;
        }
        await input.fill(text);
        await this.do(kind, text, this.app.page.getByRole('button', { name: /^(Save|Send|Submit)$/ }));
    }

    private async do(kind: Kind, result: string, button: Locator): Promise<void> {
        const { person } = this;
        const mayDie = this.random() < 0.2;

        this.note(`${kind}: ${result}`);
        await this.click(button);
        if (kind === 'choice' || kind === 'tick' || kind === 'quiz' || kind === 'homework') {
            person.work[kind] = mayDie ? [...(person.work[kind] ?? [this.getFromSite(kind)]), result] : [result];
            person.refusals[kind] = mayDie ? person.refusals[kind] : 0;
        } else {
            person.texts.push({ kind, text: result, isDoubtful: mayDie });
        }
        if (mayDie) {
            return this.restart();
        }

        await this.until('the answer to a press', async () => !(await this.app.page.locator('.core-busy').count()));
    }

    /** What stands on the screen may be replaced. */
    private read(text: string): void {
        if (text.includes(this.person.unseen)) {
            this.person.unseen = '';
        }
    }

    private async expectAllSent(): Promise<void> {
        const { username, work, texts, refusals } = this.person;
        let refused = await this.readRefused();

        if (this.person.unseen) {
            expect(this.getFromSite('homework'), 'replaced by something older, unseen').toBe(this.person.unseen);
        }

        for (const kind of ['choice', 'tick', 'quiz', 'homework'] as const) {
            const expected = `the ${kind} of ${username}: ${work[kind]?.join(' or ')}`;

            this.note(`${expected}, is ${this.getFromSite(kind)}`);
            this.isTold = false;
            await this.until(expected, async () => {
                if (this.isTold) {
                    refused = await this.readRefused();
                    this.isTold = false;
                }

                return (
                    !!refusals[kind] ||
                    refused.includes(`locked this ${kind}`) ||
                    work[kind]?.includes(this.getFromSite(kind)) !== false ||
                    // Their laptop was faster.
                    (kind === 'homework' && hasText(refused, work[kind].at(-1)!))
                );
            });
        }

        const getMissing = (kind: Writing): Text[] =>
            texts.filter(
                text =>
                    text.kind === kind && !text.isDoubtful && !this.countOnSite(text) && !hasText(refused, text.text),
            );
        for (const kind of ['reply', 'comment', 'entry', 'essay', 'message'] as const) {
            await this.until(
                `each ${kind} of ${username}`,
                // What was refused at once is back in its field, where the person has written the next one over it.
                async () => getMissing(kind).length <= (kind === 'reply' || kind === 'entry' ? 0 : refusals[kind]),
                () => JSON.stringify(getMissing(kind)),
            );
        }
        expect(
            texts.filter(text => this.countOnSite(text) > 1),
            'sent twice',
        ).toEqual([]);
    }

    /** What the site has refused is on the device, whole. */
    private async readRefused(): Promise<string> {
        const { page } = this.app;
        const content = page.locator('page-core-refused-work');

        await this.app.open('/main/more/refused-work');
        await this.until('the refused work', () =>
            content.locator('core-refused-work, core-empty-box').first().isVisible(),
        );
        const text = await content.innerText();
        this.note(`refused: ${text}`);
        await this.openSection();

        return text;
    }

    private countOnSite({ kind, text }: Text): number {
        const onSite = {
            reply: () => this.site.rows(posts).all.map(({ message }) => message),
            comment: () => this.site.rows(comments).all.map(({ content }) => content),
            entry: () => this.site.rows(databaseEntries).all.map(({ values }) => values[1]?.[0]),
            essay: () => this.site.rows(lessonAttempts).all.map(({ useranswer }) => useranswer),
            message: () => this.site.rows(messages).all.map(row => row.text),
        };

        return onSite[kind]().filter(html => `${html}<`.includes(`${text}<`)).length;
    }

    private getFromSite(kind: State): string {
        const user = this.site.users.first({ username: this.person.username })!;

        if (kind === 'tick') {
            return String(!!getCompletionState(this.site, user, getModule(this.site, READING)));
        }

        if (kind === 'quiz') {
            const attempt = this.site.rows(attempts).first({ quiz: WALK, user: user.id });

            return SKY[Number(attempt?.slots[1].steps.at(-1)?.response['answer'] ?? -1)] ?? '';
        }

        if (kind === 'homework') {
            const homework = this.site.rows(submissions).first({ assignment: POSTCARD, user: user.id });

            return homework?.text.replace(/<[^>]*>/g, '') ?? '';
        }

        const answer = this.site.rows(choiceAnswers).first({ user: user.id });

        return answer ? DAYS[(answer.option % 100) - 1] : '';
    }

    /** Waits, and reads what the app has to say meanwhile. */
    private async until(what: string, isTrue: () => Promise<boolean>, describe = () => 'false'): Promise<void> {
        await expect
            .poll(async () => {
                await this.readAlert();

                return (await isTrue()) || describe();
            }, what)
            .toBe(true);
    }

    private async click(target: Locator): Promise<void> {
        let isDone = false;
        const tap = target.click().then(() => (isDone = true));

        await Promise.all([tap, this.until(`a tap on ${target}`, async () => isDone)]);
    }

    private async readAlert(): Promise<void> {
        const alert = this.app.page.getByRole('alertdialog');
        if (!(await alert.isVisible())) {
            return;
        }

        const text = await alert.innerText();
        this.note(`read: ${text}`);
        this.read(text);
        this.isTold = true;
        // The rest is found among the refused work.
        if (!text.includes('still on this device')) {
            KINDS.forEach(kind => (this.person.refusals[kind] += text.split(`locked this ${kind}`).length - 1));
        }

        const show = alert.getByRole('button', { name: 'Show' });
        if (await show.isVisible()) {
            return this.showRefused(show);
        }
        await alert.getByRole('button').last().click();
        await expect(alert).toBeHidden();
    }

    /** Looks at what was refused, and goes on where they were. */
    private async showRefused(button: Locator): Promise<void> {
        const { page } = this.app;
        const path = new URL(page.url()).pathname;

        await button.click();
        await this.until('what was refused', () =>
            page
                .locator('ion-router-outlet')
                .getByText('Not accepted by the site')
                .filter({ visible: true })
                .first()
                .isVisible(),
        );
        await this.click(page.getByRole('button', { name: 'Back', exact: true }));
        await this.until(`${path} again`, async () => new URL(page.url()).pathname === path);
    }

    private async openMenu(entry: string): Promise<void> {
        await this.click(this.app.page.getByRole('button', { name: 'User account' }));
        await this.click(this.app.page.getByText(entry));
    }

    private async openSection(): Promise<void> {
        await this.app.open(SECTION);
        await this.until('the section', () => this.app.page.getByText(CHOICE).first().isVisible());
    }

    private async startQuiz(): Promise<void> {
        await this.openQuiz('Start the quiz');
        await this.click(this.app.page.getByRole('button', { name: 'Back', exact: true }));
    }

    private async openHomework(): Promise<void> {
        const { page } = this.app;

        await this.app.open(`/main/home/mod_assign/${COURSES.german}/${getModuleId('assign', POSTCARD)}`);
        await this.click(page.getByRole('button', { name: /^(Begin|Edit) your submission$/ }));
        await this.until('the form', () =>
            page.locator('page-addon-mod-assign-edit').getByRole('textbox').first().isVisible(),
        );
    }

    /** From now on it can be written without a connection. */
    private async readHomework(): Promise<void> {
        await this.openHomework();
        await this.click(this.app.page.getByRole('button', { name: 'Back', exact: true }).last());
    }

    private async openQuiz(button: string): Promise<void> {
        const { page } = this.app;

        await this.app.open(`/main/home/mod_quiz/3/${getModuleId('quiz', WALK)}`);
        await this.click(page.getByRole('button', { name: button }));
        await this.until('the question', () => page.getByRole('radio', { name: SKY[0] }).isVisible());
    }

    private async openDiscussion(): Promise<void> {
        await this.app.open(this.discussion);
        await this.until('the discussion', () => this.app.page.getByText('Reeds don’t blink.').isVisible());
        await this.app.untilStored(500);
    }

    private async openDesk(kind: keyof typeof DESKS): Promise<void> {
        await this.app.open(DESKS[kind].path);
        await this.until(`the page of a ${kind}`, () => this.app.page.getByText(DESKS[kind].seen).first().isVisible());
        await this.app.untilStored(500);
    }

    /** From now on everything is on the device, and whatever the app has to tell was told. */
    private async readAll(): Promise<void> {
        await this.openDiscussion();
        for (const kind of this.person.desks) {
            await this.openDesk(kind);
        }
        await this.openSection();
        await this.click(this.app.page.getByText(CHOICE).first());
        await this.until('the choice', () => this.app.page.getByRole('radio', { name: DAYS[0] }).isVisible());
        await this.click(this.app.page.getByRole('button', { name: 'Back', exact: true }));
    }

    private isOnline(): Promise<boolean> {
        return this.app.page.evaluate(() => navigator.onLine);
    }

    private random(): number {
        this.state = (this.state * 48_271) % 2_147_483_647;

        return this.state / 2_147_483_647;
    }

    private pick<T>(list: T[]): T {
        return list[Math.floor(this.random() * list.length)];
    }

    private note(event: string): void {
        this.log.push(event);
        if (process.env['SEED']) {
            console.log(new Date().toISOString().slice(14, 19), event);
        }
    }
}

/** "Text 1" isn't "Text 10". */
const hasText = (page: string, text: string): boolean => page.split('\n').some(line => line.trim() === text);

test('Nothing that people do is lost, whatever fails @long', async ({ app, site }) => {
    test.setTimeout(120_000 + STEPS * 15_000);
    const walk = new Walk(app, site);

    await walk.begin();
    try {
        for (let step = 0; step < STEPS; step++) {
            await walk.step();
        }
        await walk.end();
    } catch (error) {
        throw new Error(`After ${walk.log.join(', ')}`, { cause: error });
    }
});

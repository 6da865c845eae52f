/*
 * Runs a page with a paged list and a secondary part through loading, failing, refreshing and
 * leaving, while the test plays the site. Each question of the page waits in `Site` until the test
 * takes it with `next` and gives or fails it, so the test decides the order of the answers.
 * Between the answers it compares the whole visible text, where a spinner, a notice or older
 * content shows up too. Whatever is asked but not taken stays in `questions`, which is how the
 * tests show that nothing was asked.
 */
import { Component, type ComponentRef, NgZone } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { CoreError } from '@core/classes/errors/error';
import { CoreLoader } from '@core/classes/loader/loader';
import { CorePages } from '@core/classes/loader/pages';
import { CoreNetwork } from '@core/services/network';
import { CorePlatform } from '@core/services/platform';
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { CoreLoadedComponent } from './loaded';

interface Answer {
    /** What was asked for, such as "maths 0" for the first page. */
    question: string;
    give(...items: string[]): void;
    /**
     * With a reason, the page shows that reason. Without one it fails like a mistake in the code,
     * and the page shows its general text instead.
     */
    fail(reason?: string): void;
}

/** The answers of the site, given by hand. */
class Site {
    private readonly waiting: Answer[] = [];

    readonly ask = (question: string): Promise<string[]> =>
        new Promise((resolve, reject) =>
            this.waiting.push({
                question,
                give: (...items) => resolve(items),
                fail: reason => reject(reason ? new CoreError(reason) : new TypeError('In the code')),
            }),
        );

    /** Those without an answer. */
    get questions(): string[] {
        return this.waiting.map(({ question }) => question);
    }

    /**
     * Waits until the page has asked, then takes the question out, so that a repeated question is
     * found as a new one. When the same question waits twice, the older one is taken.
     */
    async next(question: string): Promise<Answer> {
        await vi.waitFor(() => expect(this.questions).toContain(question));

        return this.waiting.splice(this.questions.indexOf(question), 1)[0];
    }
}

/**
 * The choice stands outside `core-loaded`, so it can be read while the rest loads or has failed.
 * The authors have a `core-loaded` of their own inside the list's, with their own spinner and
 * notice.
 */
@Component({
    imports: [CoreLoadedComponent, IonContent],
    template: `
        <ion-content style="display: block; height: 400px; --offset-bottom: 0px">
            <p class="chosen">{{ loader.choice.subject }}</p>
            <core-loaded [by]="loader" emptyText="Nothing here">
                @for (note of notes.items; track $index) {
                    <p>{{ note }}</p>
                }
                <core-loaded [by]="authors">by {{ names.join() }}</core-loaded>
            </core-loaded>
        </ion-content>
    `,
})
class NotesPage {
    /**
     * Read at each question, so it has to be set before the page is rendered.
     */
    static site: Site;
    names: string[] = [];

    readonly notes = new CorePages<string, { subject: string }>(async (page, { subject }) => {
        const items = await NotesPage.site.ask(`${subject} ${page}`);

        // An item "…" stands for "there is another page": a page with "1 + 1" and "…" makes the
        // list go on, one with "2 + 2" ends it.
        return { items, hasMoreItems: items.includes('…') };
    });
    /**
     * Fields are set from top to bottom: this needs `notes`, and `authors` needs this.
     */
    readonly loader = new CoreLoader({ list: this.notes, choice: { subject: 'maths' } });
    readonly authors = this.loader.addPart({
        read: async ({ subject }) => {
            const names = await NotesPage.site.ask(`authors of ${subject}`);

            // The names change when this function is called, not already when the answer comes.
            return () => (this.names = names);
        },
    });
}

describe('a loaded page', () => {
    const app = useApp();
    let page: ComponentRef<NotesPage>;
    let site: Site;

    const seen = (): string => (page.location.nativeElement as HTMLElement).innerText.replaceAll(/\s+/g, ' ').trim();
    const expectSeen = (text: string): Promise<void> => vi.waitFor(() => expect(seen()).toBe(text));
    // Takes the first button that is really visible, and throws when there is none.
    const tryAgain = (): void =>
        [...page.location.nativeElement.querySelectorAll('ion-button')]
            .find((button: HTMLElement) => button.checkVisibility() && button.innerText === 'Try again')
            .click();

    const inApp = <T>(act: () => T): T => app.injector.get(NgZone).run(act);
    // Doesn't wait for the loader, as the answers come from the test's next lines.
    const choose = (subject: string): void => void inApp(() => page.instance.loader.choose({ subject }));

    beforeEach(() => {
        site = NotesPage.site = new Site();
        page = inApp(() => render(app, NotesPage));
    });

    afterEach(() => {
        page.destroy();
        // Comes before the check below, so that a failed check leaves no mocks to the next test.
        vi.restoreAllMocks();
        expect(document.querySelector('ion-alert'), 'a dialog for what stands on the page').toBeNull();
    });

    it('says that there is nothing only when the site has said so', async () => {
        (await site.next('maths 0')).fail('The site <em>rests</em>.');
        await expectSeen('maths The site rests. Try again');

        tryAgain();
        // No arguments make an empty list, which is an answer: only now may the page say that
        // there is nothing.
        (await site.next('maths 0')).give();
        (await site.next('authors of maths')).give('Ana');
        await expectSeen('maths by Ana Nothing here');
    });

    it('tries again by itself once there is a connection', async () => {
        (await site.next('maths 0')).fail();
        await expectSeen('maths The content could not be loaded. Try again');

        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(false);
        CoreNetwork.instance['changes'].next();
        // The authors would be here too if they were asked for after the list's first load has
        // failed.
        expect(site.questions).toEqual([]);

        vi.spyOn(CoreNetwork.instance, 'isOnline').mockReturnValue(true);
        CoreNetwork.instance['changes'].next();
        (await site.next('maths 0')).fail();
        await expectSeen('maths The content could not be loaded. Try again');

        // `isOnline` still gives true, so this counts as another new connection and is worth one
        // more try.
        CoreNetwork.instance['changes'].next();
        (await site.next('maths 0')).give('1 + 1');
        (await site.next('authors of maths')).give('Ana');
        await expectSeen('maths 1 + 1 by Ana');

        // The notice went away with the success and ended its subscription, so nobody listens.
        CoreNetwork.instance['changes'].next();
        expect(site.questions).toEqual([]);
    });

    it('changes the choice together with what is shown, or not at all', async () => {
        (await site.next('maths 0')).give('1 + 1');
        (await site.next('authors of maths')).give('Ana');
        await expectSeen('maths 1 + 1 by Ana');

        choose('music');
        await expectSeen('music Loading');
        (await site.next('music 0')).fail();
        // The failed choice is taken back: "maths" returns together with its old content, and the
        // notice stands above it.
        await expectSeen('maths The content could not be loaded. Try again 1 + 1 by Ana');

        // Asks for music again, although the page says "maths" at this moment.
        tryAgain();
        (await site.next('music 0')).give('la la');
        // The list doesn't wait for the secondary part, which shows its own spinner.
        await expectSeen('music la la Loading');
        (await site.next('authors of music')).give('Ben');
        await expectSeen('music la la by Ben');
    });

    it('shows the newest question only', async () => {
        // Taken but left open, so that its failure can come after the newer choice is complete.
        const old = await site.next('maths 0');
        choose('music');
        (await site.next('music 0')).give('la la');
        (await site.next('authors of music')).give('Ben');
        await expectSeen('music la la by Ben');

        old.fail();
        await expectSeen('music la la by Ben');
    });

    it('keeps the page when something secondary fails', async () => {
        (await site.next('maths 0')).give('1 + 1');
        (await site.next('authors of maths')).fail();
        await expectSeen('maths 1 + 1 The content could not be loaded. Try again');

        tryAgain();
        (await site.next('authors of maths')).give('Ana');
        await expectSeen('maths 1 + 1 by Ana');
    });

    it('loads more by itself, and after a failure when it is asked to', async () => {
        (await site.next('maths 0')).give('1 + 1', '…');
        (await site.next('authors of maths')).give('Ana');
        // Nobody scrolls here: the short list leaves its end in view, and that alone asks for the
        // second page.
        (await site.next('maths 1')).fail();
        await expectSeen('maths 1 + 1 … by Ana The content could not be loaded. Try again');

        tryAgain();
        (await site.next('maths 1')).give('2 + 2');
        await expectSeen('maths 1 + 1 … 2 + 2 by Ana');
    });

    it('is refreshed by pulling, and reads again what is out of date when somebody looks', async () => {
        (await site.next('maths 0')).give('1 + 1');
        (await site.next('authors of maths')).give('Ana');
        await expectSeen('maths 1 + 1 by Ana');

        const refresher = page.location.nativeElement.querySelector('ion-content > ion-refresher');
        // Stands for the pull, since the event is all that the page gets from the refresher.
        refresher.dispatchEvent(new CustomEvent('ionRefresh'));
        (await site.next('maths 0')).give('1 + 2');
        (await site.next('authors of maths')).fail();
        // The list is new and the authors are old, so the notice stands between them, above what
        // is from before.
        await expectSeen('maths 1 + 2 The content could not be loaded. Try again by Ana');

        page.instance.loader.setSeen(false);
        // Out of sight this only leaves a mark and ends without a question. The reading begins
        // with `setSeen(true)`.
        await page.instance.loader.setOutdated();
        expect(site.questions).toEqual([]);
        inApp(() => page.instance.loader.setSeen(true));
        (await site.next('maths 0')).give('1 + 3');
        (await site.next('authors of maths')).give('Eve');
        await expectSeen('maths 1 + 3 by Eve');
    });

    it('keeps the pages of whoever has scrolled down when it is out of date', async () => {
        (await site.next('maths 0')).give('1 + 1', '…');
        (await site.next('authors of maths')).give('Ana');
        (await site.next('maths 1')).give('2 + 2');
        await expectSeen('maths 1 + 1 … 2 + 2 by Ana');

        void inApp(() => page.instance.loader.setOutdated());
        (await site.next('maths 0')).give('0 + 0', '1 + 1', '…');
        // The first page has come anew, but nothing changes until the second one is there too, or
        // the reader would lose the place.
        await expectSeen('maths 1 + 1 … 2 + 2 by Ana');
        // A new item in front has pushed "1 + 1" onto the second page as well. It is in both
        // answers and is shown once.
        (await site.next('maths 1')).give('1 + 1', '2 + 2');
        (await site.next('authors of maths')).give('Ana');
        await expectSeen('maths 0 + 0 1 + 1 … 2 + 2 by Ana');
    });

    it('follows the time while somebody looks, and stays as it is when that fails', async () => {
        const { loader } = page.instance;
        loader.followTime();
        (await site.next('maths 0')).give('due in 2 minutes', '…');
        (await site.next('authors of maths')).give('Ana');
        (await site.next('maths 1')).give('due tomorrow');
        await expectSeen('maths due in 2 minutes … due tomorrow by Ana');

        CorePlatform.minutes.next();
        expect(site.questions, 'right after a load').toEqual([]);

        // The clock now stands still one minute ahead, which makes the load old enough for the
        // next minute to count.
        const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000);
        inApp(() => CorePlatform.minutes.next());
        (await site.next('maths 0')).give('due in 1 minute', '…');
        (await site.next('maths 1')).give('due tomorrow');
        (await site.next('authors of maths')).give('Ana');
        await expectSeen('maths due in 1 minute … due tomorrow by Ana');

        // `Date.now()` gives the mocked time here, so this is two minutes after the start.
        clock.mockReturnValue(Date.now() + 60_000);
        loader.setSeen(false);
        CorePlatform.minutes.next();
        expect(site.questions, 'out of sight').toEqual([]);
        inApp(() => loader.setSeen(true));
        (await site.next('maths 0')).fail();
        // Unlike after a failed first load, the authors are asked for although the list has
        // failed, and no notice appears.
        (await site.next('authors of maths')).give('Ana');
        await expectSeen('maths due in 1 minute … due tomorrow by Ana');
    });

    it('is silent after it was left', async () => {
        const answer = await site.next('maths 0');
        page.destroy();
        answer.fail();
        // Has to end without asking: no one would answer, and the test would hang here.
        await page.instance.loader.begin();
        expect(page.instance.loader.hasFailed).toBe(false);
        expect(site.questions).toEqual([]);
    });
});

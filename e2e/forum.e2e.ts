/*
 * Writes, corrects and removes forum posts through the app, and compares what it shows with what
 * the demo site has stored. `site.rows` is shared between test and site: reading it tells what has
 * arrived, and changing a row plays the part of somebody else who locks, rewrites or deletes
 * something meanwhile. Most of the tests put a disturbance between writing and sending, such as a
 * lost connection, a cut answer, a closed app or a turned tablet, and then check that the text is
 * neither lost nor sent twice. When the disturbance comes is therefore part of each test, and
 * moving it by one step would test something else.
 */
import { discussions, type Post, posts } from '../demo-site/content/activities/forum';
import { CorePromisedValue } from '../src/core/utils/promised-value';
import { expect, test } from './kit/test';

test('People read a forum on the bus and answer, and the answer is there when the bus is back in town', async ({
    app,
    site,
}) => {
    const { page } = app;
    const discussion = page.locator('page-addon-mod-forum-discussion');
    const newDiscussion = page.locator('page-addon-mod-forum-new-discussion');
    // Lists what was added since the test began, as parent and message. `count` is set further
    // down, but before the first call. A post that starts a discussion has the parent 0.
    const getNewPosts = (): string[] =>
        site
            .rows(posts)
            .all.slice(count)
            .map(({ parent, message }) => `${parent}: ${message}`);
    // Has to be read before anything is written, because later posts are recognised by standing
    // behind this position.
    const count = site.rows(posts).all.length;
    const { id: postId } = site.rows(posts).all.find(({ message }) => message.includes('blink'))!;

    await app.openAs('student', '/main/home/mod_forum/2/9002');
    await expect(page.getByText('Is this a bittern?')).toBeVisible();
    await app.expectAccessible();
    await page.getByRole('button', { name: 'Information' }).click();
    // The discussion itself is opened only when the connection is gone, so its posts and ratings
    // have to come from this download. Waiting for "Last downloaded" makes sure that it has ended
    // before.
    await page.getByText('Download', { exact: true }).click();
    await expect(page.getByText('Last downloaded')).toBeVisible();
    await page.getByRole('button', { name: 'Close' }).click();

    await app.setOffline(true);
    // An order that the device doesn't know is no dead end.
    for (const order of ['Fewest replies', 'Newest post first']) {
        await page.getByRole('button', { name: 'Order of discussions' }).press('Enter');
        await page.getByRole('radio', { name: order }).click();
        // It opens again only once it has closed.
        await expect(page.getByRole('radio')).toHaveCount(0);
        // Nothing was stored for 'Fewest replies', so the list stays empty, but the order can
        // still be changed. The known order comes last in the loop because the next step needs the
        // discussion in the list.
        await expect(page.getByText('Is this a bittern?')).toHaveCount(order === 'Fewest replies' ? 0 : 1);
    }
    await page.getByText('Is this a bittern?').click();
    await expect(discussion.getByText('Reeds don’t blink.')).toBeVisible();
    // Who has rated is also shown without a connection.
    await discussion.getByRole('button', { name: 'Show who has rated' }).first().click();
    await expect(page.locator('core-rating-ratings ion-item').first()).toContainText('Daniel Lindqvist');
    await page.getByRole('button', { name: 'Close' }).click();
    await discussion.getByRole('button', { name: 'Order of posts' }).press('Enter');
    await page.getByRole('radio', { name: 'By thread' }).click();
    // `nth` counts from 0, so this is the fourth post once the replies stand below what they
    // answer.
    await expect(discussion.locator('addon-mod-forum-post').nth(3)).toContainText('Thank you, Liam.');
    await app.expectAccessible();

    await discussion.getByRole('button', { name: 'Reply: Liam O’Connor' }).click();
    // The text is typed on the keyboard and goes wherever the focus is, so the field must have it
    // first.
    await expect(discussion.getByRole('textbox', { name: 'Write something' })).toBeFocused();
    await page.keyboard.type('Only when nobody looks.');
    await app.takeScreenshot('forum-reply');
    await discussion.getByRole('button', { name: 'Send' }).click();
    await expect(discussion.getByText('Only when nobody looks.')).toBeVisible();
    await expect(discussion.getByText('Not sent yet')).toBeVisible();
    // While the reply waits, the same post offers no second one.
    await expect(discussion.getByRole('button', { name: 'Reply: Liam O’Connor' })).toHaveCount(0);

    await page.getByRole('button', { name: 'Back' }).click();
    await page.getByRole('button', { name: 'Start a discussion' }).click();
    await newDiscussion.getByRole('textbox', { name: 'Subject' }).fill('A kingfisher!');
    await newDiscussion.getByRole('textbox', { name: 'Write something' }).fill('Blue, and gone.');
    await newDiscussion.getByRole('button', { name: 'Send' }).click();
    await expect(page.getByText('Not sent yet')).toBeVisible();
    // Both texts are marked as waiting, and the site must not have any of them yet. Otherwise
    // their arrival below wouldn't show that the app sends them when the connection returns.
    expect(getNewPosts()).toEqual([]);

    await app.setOffline(false);
    // Nobody presses a button here, the app sends by itself. The two may arrive in either order,
    // so they are sorted: the new discussion with parent 0 comes before the reply, which starts
    // with the number of its post.
    await expect
        .poll(() => getNewPosts().sort(), { timeout: 60_000 })
        .toEqual(['0: <p>Blue, and gone.</p>', `${postId}: <p>Only when nobody looks.</p>`]);
    await expect(page.getByText('Not sent yet')).toHaveCount(0);
    await expect(page.getByText('A kingfisher!')).toBeVisible();
});

test('A teacher with a tablet corrects, answers and removes posts beside the list, and starts a discussion', async ({
    app,
    site,
}) => {
    const { page } = app;
    const discussion = page.locator('page-addon-mod-forum-discussion');
    const form = discussion.locator('addon-mod-forum-post-form');
    // Searches the rows anew at each call, so it sees corrections, and gives undefined once a post
    // is gone.
    const getPost = (text: string): Post | undefined =>
        site.rows(posts).all.find(({ message }) => message.includes(text));

    const newDiscussion = page.locator('page-addon-mod-forum-new-discussion');

    // Set before the app opens, as the width decides whether list and discussion stand side by
    // side.
    await page.setViewportSize({ width: 1024, height: 768 });
    await app.openAs('teacher', '/main/home/mod_forum/2/9002');
    // The first one opens by itself.
    await expect(page.locator('[aria-current=page]', { hasText: 'Is this a bittern?' })).toBeVisible();

    await discussion.getByRole('button', { name: 'Display options: Liam O’Connor' }).click();
    await page.getByRole('button', { name: 'Edit', exact: true }).click();
    await form.getByRole('textbox', { name: 'Write something' }).fill('Reeds blink.');
    // Applies to one call only. The site takes the correction but its answer is cut off, so the
    // app reports an error although the row already has the new text, as the check after the
    // message shows.
    site.faults.set('mod_forum_update_discussion_post', { cut: 'within', times: 1 });
    await form.getByRole('button', { name: 'Save' }).click();
    await page.getByRole('alertdialog').getByRole('button').click();
    expect(getPost('Reeds blink.')).toBeDefined();
    // The version on the site is one's own, although its receipt was lost.
    await form.getByRole('textbox', { name: 'Write something' }).fill('Reeds <never> blink.');
    // The text on the site is no longer the one that the form began with. The form still has to
    // close without asking whether to replace it, since the difference comes from the first
    // attempt.
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(form).toHaveCount(0);
    await expect(discussion.getByText('Reeds <never> blink.')).toBeVisible();
    // What looks like a tag was typed as text, so the site must have it escaped, while the
    // discussion shows it as typed. The markup in the subject, which nobody touched, has to
    // survive the correction.
    expect(getPost('Reeds &lt;never&gt;')?.subject).toBe('Re: Is this a <em>bittern</em>?');

    await discussion.getByRole('button', { name: 'Reply: Liam O’Connor' }).click();
    await form.getByRole('textbox', { name: 'Write something' }).fill('Well said.');
    await form.getByText('Only its author sees this reply').click();
    await form.getByRole('button', { name: 'Send' }).click();
    await expect(form).toHaveCount(0);
    // The row is checked because the page alone wouldn't tell that the site knows the reply as
    // private.
    expect(getPost('Well said.')?.isPrivate).toBe(true);

    await discussion.getByRole('button', { name: 'Display options: Maya Okafor' }).click();
    await page.getByRole('button', { name: 'Delete', exact: true }).click();
    // The first "Delete" is in the menu, this one confirms it.
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
    await expect(discussion.getByText('I walked right past it')).toHaveCount(0);
    // The focus was in the post that is now gone. It has to move on to another post, or whoever
    // uses a keyboard would have to start again at the top.
    await expect(discussion.locator('addon-mod-forum-post:focus-within')).toBeVisible();
    expect(getPost('I walked right past it')).toBeUndefined();

    // `exact` matters here: each post has a button whose name begins with the same words, followed
    // by its author.
    await discussion.getByRole('button', { name: 'Display options', exact: true }).click();
    await page.getByRole('button', { name: 'Pin this discussion' }).click();
    await expect(page.getByText('The pin was updated.')).toBeVisible();
    await expect(page.getByRole('img', { name: 'Pinned' })).toBeVisible();

    await page.getByRole('button', { name: 'Start a discussion' }).click();
    await newDiscussion.getByRole('textbox', { name: 'Subject' }).fill('Boots');
    await newDiscussion.getByRole('textbox', { name: 'Write something' }).fill('Who has mine?');
    // Choosing another discussion would throw away the text, so the app asks first. After "Cancel"
    // the form must still have everything, as it is sent right away without being filled in again.
    await page.getByText('Footprints at the weir').click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click();
    await newDiscussion.getByRole('button', { name: 'Send' }).click();
    await expect(discussion.getByText('Who has mine?')).toBeVisible();
    // The new discussion opens beside the list and is marked there as the current one.
    await expect(page.locator('[aria-current=page]', { hasText: 'Boots' })).toBeVisible();
    await app.takeScreenshot('forum-tablet');

    // Upright, the tablet has room for one of both.
    await page.setViewportSize({ width: 600, height: 960 });
    await expect(discussion.getByText('Who has mine?')).toBeVisible();
    await page.getByRole('button', { name: 'Back' }).click();
    // The name of an entry in the list contains more than the subject, hence the pattern.
    await page.getByRole('button', { name: /Boots/ }).first().click();
    await expect(discussion.last().getByText('Who has mine?')).toBeVisible();

    // Who turns it while writing finds the list afterwards.
    await page.getByRole('button', { name: 'Back' }).last().click();
    await page.setViewportSize({ width: 1024, height: 768 });
    await page.getByRole('button', { name: 'Start a discussion' }).click();
    await newDiscussion.getByRole('textbox', { name: 'Subject' }).fill('Gloves');
    await newDiscussion.getByRole('textbox', { name: 'Write something' }).fill('Mine are wet.');
    // The form was opened beside the list and is sent when there is room for only one of them.
    // Afterwards the list has to be there, with the new discussion in it.
    await page.setViewportSize({ width: 600, height: 960 });
    await newDiscussion.getByRole('button', { name: 'Send' }).click();
    await expect(page.getByRole('button', { name: /Gloves/ }).first()).toBeVisible();
});

test('A discussion for all groups waits as one, and its correction reaches each of them', async ({ app, site }) => {
    const { page } = app;
    const form = page.locator('page-addon-mod-forum-new-discussion');
    const allGroups = form.getByRole('checkbox', { name: 'Start it in each of my groups' });
    // Subject, mark and both groups have to be in the name of a single button, so two entries with
    // one group each wouldn't match.
    const waiting = page.getByRole('button', { name: /Boots.*Not sent yet.*Herons, Otters/ });

    await app.openAs('teacher', '/main/home/mod_forum/2/9002');
    await page.getByRole('button', { name: 'Start a discussion' }).click();
    await form.getByRole('textbox', { name: 'Subject' }).fill('Boots');
    await form.getByRole('textbox', { name: 'Write something' }).fill('Who has mine?');
    await form.getByText('More options').click();
    await allGroups.click();
    await app.setOffline(true);

    const phone = page.viewportSize()!;
    // No real keyboard opens in this browser. The class on the body and a lower window take its
    // place, and the second call removes the class again.
    const toggleKeyboard = (): Promise<boolean> =>
        page.evaluate(() => document.body.classList.toggle('keyboard-is-open'));
    await toggleKeyboard();
    await page.setViewportSize({ ...phone, height: 480 });
    await form.getByRole('textbox', { name: 'Subject' }).click();
    // A ratio of 1 asks for the whole button, so it fails if even its edge is hidden by the lower
    // window.
    await expect(form.getByRole('button', { name: 'Send' })).toBeInViewport({ ratio: 1 });
    await toggleKeyboard();
    // The full height returns before sending, so that the rest of the test runs as on a phone with
    // its keyboard closed.
    await page.setViewportSize(phone);
    await form.getByRole('button', { name: 'Send' }).click();

    await waiting.click();
    // The waiting discussion opens in the same form, and the choice of all groups has to come back
    // with it. If it were lost, the correction would reach one group only.
    await expect(allGroups).toBeChecked();
    await form.getByRole('textbox', { name: 'Write something' }).fill('Who has my boots?');
    await form.getByRole('button', { name: 'Send' }).click();
    // A locator that matches two elements fails here, so this also shows that the correction has
    // replaced the waiting entry and not added another.
    await expect(waiting).toBeVisible();

    await app.setOffline(false);
    // One discussion for each of the two groups, Herons and Otters. Both have the corrected text,
    // and the first version must not have been sent beside it.
    await expect
        .poll(() =>
            site
                .rows(posts)
                .where({ subject: 'Boots' })
                .map(({ message }) => message),
        )
        .toEqual(['<p>Who has my boots?</p>', '<p>Who has my boots?</p>']);
});

test('A reply that comes too late stays with who wrote it, and a draft keeps who may read it', async ({
    app,
    site,
}) => {
    const { page } = app;
    const discussion = page.locator('page-addon-mod-forum-discussion');
    const post = site.rows(posts).all.find(({ message }) => message.includes('blink'))!;
    // This is the row that the site itself works with, so setting `locked` on it takes effect at
    // once, without any request.
    const record = site.rows(discussions).first({ id: post.discussion })!;
    const address = `/main/home/mod_forum/2/9002/${post.discussion}`;

    await app.openAs('student', address);
    await expect(discussion.getByText('Reeds don’t blink.')).toBeVisible();
    await app.setOffline(true);
    await discussion.getByRole('button', { name: 'Reply: Liam O’Connor' }).click();
    await discussion.getByRole('textbox', { name: 'Write something' }).fill('Only when nobody looks.');
    await discussion.getByRole('button', { name: 'Send' }).click();
    await expect(discussion.getByText('Not sent yet')).toBeVisible();

    // Locked while the app is still offline. The other way round, the reply could be sent before
    // the lock and would be accepted.
    record.locked = true;
    await app.setOffline(false);
    // The app sends the reply by itself as soon as it can, and the site refuses it. The text has
    // to stay visible after the message is closed.
    await expect(page.getByRole('alertdialog')).toContainText('not allowed to post', { timeout: 30_000 });
    await page.getByRole('button', { name: 'Close' }).click();
    await expect(discussion.getByText('Only when nobody looks.')).toBeVisible();

    // It is found from the settings of the account as well, and goes when the discussion is open again.
    await app.open('/main/more/preferences');
    await page.getByText('Not accepted by the site').click();
    await expect(page.getByText('Only when nobody looks.')).toBeVisible();
    await app.expectAccessible();
    // The discussion has to be open before "Send again", or the site would refuse the reply a
    // second time.
    record.locked = false;
    await page.getByRole('button', { name: 'Send again' }).click();
    await expect(page.getByText('The site has accepted everything that you sent.')).toBeVisible();
    // Exactly one: the refused attempt has left nothing on the site, and the repeated one has
    // arrived once.
    expect(site.rows(posts).all.filter(({ message }) => message.includes('Only when nobody looks.'))).toHaveLength(1);
});

test('A private reply is still private when the app was closed meanwhile, and no newer text is replaced without a question', async ({
    app,
    site,
}) => {
    const post = site.rows(posts).all.find(({ message }) => message.includes('blink'))!;
    const address = `/main/home/mod_forum/2/9002/${post.discussion}`;
    // Reads `app.page` at each call, because the page from before `kill` needn't be the one that
    // is there after `open`.
    const getForm = () => app.page.locator('addon-mod-forum-post-form');

    await app.openAs('teacher', address);
    // What is written is a reply from the start, also for who has looked at the form that changes the post.
    await app.page.getByRole('button', { name: 'Display options: Liam O’Connor' }).click();
    await app.page.getByRole('button', { name: 'Edit', exact: true }).click();
    // Waits until the form for changes is really there, so that "Reply" has to turn it into one
    // for an answer.
    await expect(getForm().getByRole('button', { name: 'Save' })).toBeVisible();
    await app.page.getByRole('button', { name: 'Reply: Liam O’Connor' }).click();
    await getForm().getByRole('textbox', { name: 'Write something' }).fill('Between you and me.');
    await getForm().getByText('Only its author sees this reply').click();
    // What is typed is stored a moment later.
    await app.untilStored(1_500);
    // Nothing was sent and no form was closed, so what comes back below can only come from the
    // stored draft.
    await app.kill();
    await app.open(address);
    await app.page.getByRole('button', { name: 'Reply: Liam O’Connor' }).click();
    await expect(getForm().getByText('Between you and me.')).toBeVisible();
    // The text alone isn't enough. If the mark were lost with the closed app, a reply meant for
    // one person would go to everybody.
    await expect(getForm().getByRole('checkbox', { name: 'Only its author sees this reply' })).toBeChecked();
    await getForm().getByRole('button', { name: 'Send' }).click();
    await expect(getForm()).toHaveCount(0);
    // New rows are added at the end, so the last one is the reply just sent.
    expect(site.rows(posts).all.at(-1)).toMatchObject({ message: '<p>Between you and me.</p>', isPrivate: true });

    const { page } = app;
    // The page moves to the new reply a moment later.
    await expect(page.getByText('Between you and me.')).toBeInViewport();
    // The pause lets this movement end before the next menu is opened.
    await page.waitForTimeout(1_500);
    await page.getByRole('button', { name: 'Display options: Liam O’Connor' }).click();
    await page.getByRole('button', { name: 'Edit', exact: true }).click();
    await getForm().getByRole('textbox', { name: 'Write something' }).fill('Reeds never blink.');
    // Somebody else changes the post while its form is already open. Done before the form opened,
    // this would simply be the text that it starts with.
    post.message = '<p>Reeds blink on Sundays.</p>';
    await getForm().getByRole('button', { name: 'Save' }).click();
    // Saving has to show the newer text first and must not write anything yet.
    await expect(page.getByText('Reeds blink on Sundays.')).toBeVisible();
    await app.takeScreenshot('newer-version');
    await app.expectAccessible();
    // Leaves both texts as they are: the site keeps the newer one, which the next check reads, and
    // the form keeps what was typed, so it can be saved again without filling it in. The question
    // then comes a second time.
    await page.getByRole('button', { name: 'Go on editing' }).click();
    expect(post.message).toContain('Sundays');
    await getForm().getByRole('button', { name: 'Save' }).click();
    await page.getByRole('button', { name: 'Replace what is on the site' }).click();
    await expect(getForm()).toHaveCount(0);
    // The post is looked up by its number, so the check also holds if the site has put a new
    // object in place of `post`.
    expect(site.rows(posts).first({ id: post.id })!.message).toBe('<p>Reeds never blink.</p>');
    // The page reads the posts again. It must not find out yet that one is gone.
    await expect(page.getByText('Reeds never blink.')).toBeVisible();

    // What is written for a post that somebody deletes meanwhile can still be sent.
    await page.getByRole('button', { name: 'Reply: Liam O’Connor' }).click();
    await getForm().getByRole('textbox', { name: 'Write something' }).fill('Then who did?');
    // Removed only after the reply was written, so the app still offers the post and learns from
    // the refusal that it is gone.
    site.rows(posts).remove({ id: post.id });
    await getForm().getByRole('button', { name: 'Send' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    // The post has disappeared from the page, but the form with the reply must not go with it, as
    // it is sent from there once more.
    await expect(page.getByText('Reeds never blink.')).toHaveCount(0);
    await getForm().getByRole('button', { name: 'Send' }).click();
    await expect(getForm()).toHaveCount(0);
    // Only the message is compared. Which post the reply now belongs to is left open.
    expect(site.rows(posts).all.at(-1)).toMatchObject({ message: '<p>Then who did?</p>' });
});

test('A discussion that is on its way to a slow site waits in the list after a reload, and arrives once', async ({
    app,
    site,
}) => {
    const { page } = app;
    // A promise that the test resolves itself. Until then it holds back the call that starts the
    // discussion.
    const isTaken = new CorePromisedValue<void>();
    const countSent = (): number => site.calls.filter(({ name }) => name === 'mod_forum_add_discussion').length;

    await app.openAs('student', '/main/home/mod_forum/2/9002');
    await page.getByRole('button', { name: 'Start a discussion' }).click();
    await page.getByRole('textbox', { name: 'Subject' }).fill('Boots');
    await page.getByRole('textbox', { name: 'Write something' }).fill('Who has mine?');
    site.faults.set('mod_forum_add_discussion', { until: isTaken });
    await page.getByRole('button', { name: 'Send' }).click();
    // The request has to be at the site before the reload. Otherwise the app would reload with a
    // discussion that was never sent, which is a different case.
    await expect.poll(countSent).toBe(1);
    // The page that waited for the answer is gone, so the app can't know from it whether the
    // discussion was accepted.
    await page.reload();
    await expect(page.getByRole('button', { name: /Boots.*Not sent yet/ })).toBeVisible();
    // The app has looked for it in vain.
    await app.untilStored(10_000);

    // Only now does the site go on with the call from before the reload. The app has to find the
    // discussion there and take it for its own, so that the mark goes.
    isTaken.resolve();
    await expect(page.getByText('Not sent yet')).toHaveCount(0, { timeout: 60_000 });
    await expect(page.getByText('Boots', { exact: true })).toHaveCount(1);
    // One call and one row. Had the app sent the waiting discussion again, there would be two
    // calls, even if the site had somehow kept a single post.
    expect([countSent(), site.rows(posts).where({ subject: 'Boots' }).length]).toEqual([1, 1]);
});

/*
 * Checks how the post form brings back and stores the subject and the choices, which are kept
 * beside the editor's text. The table of cases saves a draft first and then opens the form on it,
 * while the last test types into an open form and reads the stored draft afterwards. Both find the
 * draft by the key that the form builds in ngOnInit.
 */
import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { TextDraft } from '@core/features/editor/classes/text-draft';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import type { ForumRecord } from '../../services/types';
import { AddonModForumPostFormComponent } from './post-form';

const { app, signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA] }]);

// In the last case the stored subject equals its knownSubject, "Boots", so the user has changed
// nothing and the site's "Boots, size 42" wins the merge.
it.each([
    { title: 'comes back', editorId: 'new', stored: { subject: 'Otters' }, subject: 'Otters' },
    {
        title: 'stays away if another one has been typed since',
        editorId: 'new',
        stored: { subject: 'Otters' },
        typed: 'Herons',
        subject: 'Herons',
    },
    {
        title: 'stays away if only somebody else has changed it since',
        editorId: 'message_edit_7',
        stored: { subject: 'Boots', knownSubject: 'Boots' },
        onSite: 'Boots, size 42',
        subject: 'Boots, size 42',
    },
])('The subject of a draft $title', async ({ editorId, stored, onSite = '', typed, subject }) => {
    const siteId = (await signIn()).getId();
    const getDraft = (): TextDraft => new TextDraft(['module', 5, `${editorId}_subject`, undefined], siteId);
    const former = getDraft();
    former.change(JSON.stringify({ ...stored, choices: { isPrivate: true } }));
    former.save();
    // The form loads its draft once, so it may open only after a fresh TextDraft can read the
    // stored one.
    await vi.waitFor(async () => {
        const again = getDraft();
        await again.load();
        expect(again.text).toContain(stored.subject);
    });

    const draft = { subject: onSite, message: null, files: [] };
    const restored = vi.fn();
    const page = render(app, AddonModForumPostFormComponent, {
        draft,
        forum: { id: 1, cmid: 5, course: 2 } as ForumRecord,
        editorId,
        send: async () => true,
    });
    page.instance.choicesRestored.subscribe(restored);
    // This has to come while restore() is still loading: it has noted '' as the shown subject,
    // finds "Herons" afterwards and passes over "Otters".
    if (typed) {
        page.instance['changeSubject'](typed);
    }

    // The choices are emitted after the subject is settled, and also where the stored subject is
    // dropped.
    await vi.waitFor(() => expect(restored).toHaveBeenCalledWith({ isPrivate: true }));
    expect(draft.subject).toBe(subject);
    page.destroy();
});

it('A text is kept with its subject and choices, also when nobody has changed these', async () => {
    const siteId = (await signIn()).getId();
    const page = render(app, AddonModForumPostFormComponent, {
        draft: { subject: 'Boots', message: '<p>Who has mine?</p>', files: [] },
        forum: { id: 1, cmid: 5, course: 2 } as ForumRecord,
        editorId: 'waiting',
        choices: { groupId: 11 },
        send: async () => true,
    });
    const text: HTMLElement = page.location.nativeElement.querySelector('[role="textbox"]');
    // Inserting text needs a focused element that can already be edited.
    await vi.waitFor(() => expect(text.isContentEditable).toBe(true));
    text.focus();
    document.execCommand('insertText', false, 'Hi! ');

    // Only the message changes, but changeMessage() stores the subject and choices along with it.
    await vi.waitFor(async () => {
        const again = new TextDraft(['module', 5, 'waiting_subject', undefined], siteId);
        await again.load();
        expect(again.getValues()).toEqual({ subject: 'Boots', choices: { groupId: 11 } });
    });
    page.destroy();
});

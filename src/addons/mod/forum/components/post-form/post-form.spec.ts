import { SITE_SCHEMA } from '@core/features/editor/services/database/editor';
import { TextDraft } from '@core/features/editor/classes/text-draft';
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../../testing/unit/account';
import { render } from '../../../../../testing/unit/render';
import type { ForumRecord } from '../../services/types';
import { AddonModForumPostFormComponent } from './post-form';

const { app, signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, multi: true, useValue: [SITE_SCHEMA] }]);

it.each([
    { typed: undefined, subject: 'Otters' },
    { typed: 'Herons', subject: 'Herons' },
])('A subject is there again, unless "$typed" has been typed since', async ({ typed, subject }) => {
    const stored = new TextDraft(['module', 5, 'new_subject', undefined], (await signIn()).getId());
    stored.change(JSON.stringify({ subject: 'Otters', choices: { isPrivate: true } }));
    stored.save();
    await vi.waitFor(async () => {
        const again = new TextDraft(['module', 5, 'new_subject', undefined], (await signIn()).getId());
        await again.load();
        expect(again.text).toContain('Otters');
    });

    const draft = { subject: '', message: null, files: [] };
    const restored = vi.fn();
    const page = render(app, AddonModForumPostFormComponent, {
        draft,
        forum: { id: 1, cmid: 5, course: 2 } as ForumRecord,
        editorId: 'new',
        send: async () => true,
    });
    page.instance.choicesRestored.subscribe(restored);
    if (typed) {
        page.instance['changeSubject'](typed);
    }

    await vi.waitFor(() => expect(restored).toHaveBeenCalledWith({ isPrivate: true }));
    expect(draft.subject).toBe(subject);
    page.destroy();
});

it('A subject that only somebody else has changed since is the new one', async () => {
    const siteId = (await signIn()).getId();
    const stored = new TextDraft(['module', 5, 'message_edit_7_subject', undefined], siteId);
    stored.change(JSON.stringify({ subject: 'Boots', knownSubject: 'Boots', choices: { isPrivate: true } }));
    stored.save();
    await vi.waitFor(async () => {
        const again = new TextDraft(['module', 5, 'message_edit_7_subject', undefined], siteId);
        await again.load();
        expect(again.text).toContain('Boots');
    });

    const draft = { subject: 'Boots, size 42', message: '<p>Who has mine?</p>', files: [] };
    const restored = vi.fn();
    const page = render(app, AddonModForumPostFormComponent, {
        draft,
        forum: { id: 1, cmid: 5, course: 2 } as ForumRecord,
        editorId: 'message_edit_7',
        send: async () => true,
    });
    page.instance.choicesRestored.subscribe(restored);

    await vi.waitFor(() => expect(restored).toHaveBeenCalled());
    expect(draft.subject).toBe('Boots, size 42');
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
    await vi.waitFor(() => expect(text.isContentEditable).toBe(true));
    text.focus();
    document.execCommand('insertText', false, 'Hi! ');

    await vi.waitFor(async () => {
        const again = new TextDraft(['module', 5, 'waiting_subject', undefined], siteId);
        await again.load();
        expect(again.getValues()).toEqual({ subject: 'Boots', choices: { groupId: 11 } });
    });
    page.destroy();
});

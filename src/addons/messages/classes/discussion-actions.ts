/*
 * Carries out what a user can do with a discussion: star it, mute it, delete it, or change the
 * contact with the other person. Star and mute share one function that shows the new state, tells
 * the conversation lists by an event, and takes both back if the request fails. Deleting asks
 * first and clears the messages once the request has succeeded, then sends the same kind of event.
 * Contact changes come from a table of questions and requests. Failed requests reject, so callers
 * have to handle them.
 */
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { AddonMessages, AddonMessagesProvider } from '../services/messages';
import type { AddonMessagesDiscussion } from './discussion';

// A star and a muted bell show at once, and go back when the site refuses them.

export function changeFavourite(discussion: AddonMessagesDiscussion): Promise<void> {
    return change(discussion, 'favourite', 'isfavourite', (id, value) =>
        AddonMessages.setFavouriteConversation(id, value),
    );
}

export function changeMute(discussion: AddonMessagesDiscussion): Promise<void> {
    return change(discussion, 'mute', 'ismuted', (id, value) => AddonMessages.muteConversation(id, value));
}

export async function deleteConversation(discussion: AddonMessagesDiscussion): Promise<void> {
    const { conversation, list, siteId } = discussion;

    if (!conversation) {
        return;
    }

    // The result isn't looked at, so nothing but a rejection of the question keeps the deletion
    // from going ahead.
    await CoreDomUtils.showDeleteConfirm(
        discussion.isSelf ? 'addon.messages.deleteallselfconfirm' : 'addon.messages.deleteallconfirm',
    );
    // What is written meanwhile would go as well.
    await CoreDomUtils.whileLoading(
        () => discussion.change(() => AddonMessages.deleteConversation(conversation.id)),
        'core.deleting',
    );
    // Reached after the site has deleted the conversation. If that fails, the messages stay and
    // the lists hear nothing.
    list.clear();
    discussion.canLoadMore = false;
    tellLists(discussion, 'delete');
    // The deletion is done by now, so trouble with the cache mustn't make it look failed.
    await ignoreErrors(AddonMessages.invalidateConversationMessages(conversation.id, siteId));
}

export type ContactAction =
    | 'blockUser'
    | 'unblockUser'
    | 'createContactRequest'
    | 'confirmContactRequest'
    | 'declineContactRequest'
    | 'removeContact';

interface ContactChange {
    /** Language keys. Without them nobody is asked. */
    question?: string;
    /**
     * Needed wherever there is a question: `changeContact` passes it on with a `!`, so the
     * compiler won't notice when it is left out.
     */
    button?: string;
    run(userId: number): Promise<void>;
}

/**
 * Being a `Record`, it doesn't compile when an action has no entry. Accepting or declining a
 * request has no question and is sent at once.
 */
const CONTACT_CHANGES: Record<ContactAction, ContactChange> = {
    blockUser: {
        question: 'addon.messages.blockuserconfirm',
        button: 'addon.messages.blockuser',
        run: userId => AddonMessages.blockContact(userId),
    },
    unblockUser: {
        question: 'addon.messages.unblockuserconfirm',
        button: 'addon.messages.unblockuser',
        run: userId => AddonMessages.unblockContact(userId),
    },
    createContactRequest: {
        question: 'addon.messages.addcontactconfirm',
        button: 'core.add',
        run: userId => AddonMessages.createContactRequest(userId),
    },
    confirmContactRequest: { run: userId => AddonMessages.confirmContactRequest(userId) },
    declineContactRequest: { run: userId => AddonMessages.declineContactRequest(userId) },
    removeContact: {
        question: 'addon.messages.removecontactconfirm',
        button: 'core.remove',
        run: userId => AddonMessages.removeContact(userId),
    },
};

/** Changes what the user has to do with the other person. The screens hear of it by an event. */
export async function changeContact(
    { otherMember, groupMessagingEnabled }: AddonMessagesDiscussion,
    action: ContactAction,
): Promise<void> {
    if (!otherMember) {
        return;
    }

    const { question, button, run } = CONTACT_CHANGES[action];
    const args = { $a: CoreTextUtils.escapeHTML(otherMember.fullname) };

    // Ends without a rejection and without a request, so a caller can't tell this from a block
    // that was carried out.
    if (action === 'blockUser' && otherMember.canmessageevenifblocked) {
        await CoreDomUtils.showErrorModal(Translate.instant('addon.messages.cantblockuser', args));

        return;
    }
    // Older sites have the contact at once, and ask nobody.
    if (question && (groupMessagingEnabled || action !== 'createContactRequest')) {
        // As with deleting, only a rejection stops what follows. Without group messaging,
        // `createContactRequest` skips its question, while `blockUser` still asks.
        await CoreDomUtils.showConfirm(Translate.instant(question, args), undefined, Translate.instant(button!));
    }

    await CoreDomUtils.whileLoading(() => run(otherMember.id), 'core.sending');
}

async function change(
    discussion: AddonMessagesDiscussion,
    action: 'favourite' | 'mute',
    field: 'isfavourite' | 'ismuted',
    send: (conversationId: number, value: boolean) => Promise<void>,
): Promise<void> {
    // Kept for the whole change, so that a failure resets the field on the same object that was
    // changed.
    const { conversation } = discussion;

    if (!conversation) {
        return;
    }

    // Field and event go together, both for the change and for taking it back, so that the lists
    // follow the discussion.
    const show = (value: boolean): void => {
        conversation[field] = value;
        tellLists(discussion, action, value);
    };
    // A field that isn't set counts as off, so the first change sends true.
    const value = !conversation[field];

    show(value);
    try {
        await send(conversation.id, value);
        // So that it is known without a connection.
        void ignoreErrors(AddonMessages.getConversation(conversation.id, discussion.conversationOptions));
    } catch (error) {
        // Puts back the opposite of what was sent, so a field that was undefined ends up as false.
        // The error goes on to the caller after that.
        show(!value);

        throw error;
    }
}

function tellLists(
    { conversation, siteId }: AddonMessagesDiscussion,
    action: 'favourite' | 'mute' | 'delete',
    value?: boolean,
): void {
    // A deletion has no `value`. The event carries the discussion's own site, so that lists of
    // another site can be told apart.
    CoreEvents.trigger(
        AddonMessagesProvider.UPDATE_CONVERSATION_LIST_EVENT,
        { conversationId: conversation!.id, action, value },
        siteId,
    );
}

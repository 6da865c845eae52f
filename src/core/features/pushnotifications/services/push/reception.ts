/*
 * Turns the raw message of the phone's push service into data that the app can use, and that data
 * into a notification the phone can show. `readPush` comes first: it unpacks the texts and
 * replaces whatever the site sent as account by the id of an account on this device.
 * `toLocalNotification` then works on its result and adds the richer look for Android. No state is
 * kept between pushes.
 */
import { CoreError } from '@core/classes/errors/error';
import type { CoreSite } from '@core/classes/site/site';
import type { LocalNotification } from '@core/native/local-notifications';
import type { PushMessage } from '@core/native/push';
import { CorePlatform } from '@core/services/platform';
import { CoreSites } from '@core/services/sites';
import { isSameAddress } from '@core/services/sites/addresses';
import { CoreTextUtils } from '@core/services/utils/text';
import { ignoreErrors } from '@core/utils/promises';
import { isFalseOrZero, isTrueOrOne } from '@core/utils/values';
import type { PushNotificationData } from '../push-delegate';

export const PUSH_CHANNEL = 'PushPluginChannel';
const GROUP_CONVERSATION = '2';

/** Finds the account of a push. Rejects when the push is for one that isn't there. */
export async function readPush({
    title = '',
    message = '',
    additionalData,
}: PushMessage): Promise<PushNotificationData> {
    // Writes into the message's own `additionalData` when there is one; the title and message of
    // the push win over fields of the same name in it.
    const data = Object.assign(additionalData ?? {}, { title, message }) as PushNotificationData;
    const siteUrl = data['siteurl'];

    // Text that is no valid JSON becomes an empty object, so the push itself is still delivered.
    if (typeof data.customdata === 'string') {
        data.customdata = CoreTextUtils.parseJSON<Record<string, unknown>>(data.customdata, {});
    }

    if (data.id) {
        // Phones hand over nothing but texts.
        data.id = Number(data.id);
    }

    // A name of an account goes before address and user. With neither, the push is let through
    // without an account.
    const site = data.site
        ? await findNamedAccount(data.site)
        : typeof siteUrl === 'string' && siteUrl
          ? await findAccount(siteUrl, Number(data['usertoid']))
          : undefined;
    // The id on this device can differ from the name that was sent, for instance after the site
    // has moved.
    data.site = site?.getId();

    return data;
}

/** The site makes the name of its address. It may have moved since the account was added. */
async function findNamedAccount(name: string): Promise<CoreSite> {
    // Compares by the present address and user name, not by the id under which the account was
    // stored.
    const isNamed = (site: CoreSite): boolean =>
        CoreSites.createSiteID(site.getURL(), site.getInfo()?.username ?? '') === name;
    const site = await ignoreErrors(CoreSites.getSite(name));

    // The account with this id comes first if the name still fits it, then another one that the
    // name fits. Failing both, the one with this id is taken although its address has changed.
    return site && isNamed(site) ? site : existing((await CoreSites.getSitesInstances()).find(isNamed) ?? site);
}

/** Elsewhere, the same ids belong to other people and things. */
async function findAccount(siteUrl: string, userId: number): Promise<CoreSite> {
    const sites = (await CoreSites.getSitesInstances()).filter(site => isSameAddress(site.getURL(), siteUrl));
    // With a user id only that user will do. Without one, or when it is no number, the current
    // account is preferred to the first at this address.
    const site = userId
        ? sites.find(site => site.getUserId() === userId)
        : (sites.find(site => CoreSites.isCurrentSite(site.getId())) ?? sites.at(0));

    return existing(site);
}

function existing(site?: CoreSite): CoreSite {
    if (!site) {
        throw new CoreError('The account of the notification is not on this device.');
    }

    return site;
}

/** What the phone shows of a push that comes while the app is open. */
export function toLocalNotification(data: PushNotificationData, { image }: PushMessage): LocalNotification {
    // A missing, zero or unreadable `notId` gives 1, so such notifications share one id.
    const notification: LocalNotification = {
        id: Number(data['notId']) || 1,
        data,
        title: data.title,
        text: data.message,
        channel: PUSH_CHANNEL,
    };

    if (!CorePlatform.isAndroid() || !isTrueOrOne(data['extrafeatures'])) {
        return notification;
    }

    // Empty values become undefined, which lets the `??` chains below pass on to the next choice.
    const getText = (name: string): string | undefined => (data[name] ? String(data[name]) : undefined);
    const picture = getText('picture');

    if (isFalseOrZero(data.notif)) {
        const isGroup = getText('conversationtype') === GROUP_CONVERSATION;
        // Outside group conversations a message without `sender` gets an empty name, even if the
        // full name was sent.
        const person = getText('sender') ?? (isGroup ? getText('userfromfullname') : undefined) ?? '';

        notification.text = [{ message: data.message, person, personIcon: getText('senderImage') }];
    }

    return {
        ...notification,
        icon: image,
        iconType: getText('image-type'),
        summary: getText('summaryText'),
        attachments: picture ? [picture] : undefined,
    };
}

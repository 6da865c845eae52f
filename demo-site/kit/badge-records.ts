/*
 * Turns a badge that was issued to somebody into the answer that the app receives. describeBadge
 * joins the issue (hash, dates, recipient) with the badge's own row, its course, its image and the
 * site's details, and issuedBadgeRecord declares the shape of the result.
 */
import { badges, type IssuedBadge } from '../content/badges';
import { courses, SITE_HOME_ID } from '../content/courses';
import { fullName } from '../content/people';
import type { Call } from './call';
import { contextId } from './contexts';
import { int, list, record, text } from './types';

/** A badge that somebody has got. */
export const issuedBadgeRecord = record({
    id: int(),
    name: text(),
    description: text(),
    badgeurl: text(),
    uniquehash: text(),
    courseid: int().nullable(),
    coursefullname: text().optional(),
    dateissued: int(),
    dateexpire: int().nullable(),
    issuername: text(),
    issuerurl: text(),
    issuercontact: text().nullable(),
    recipientid: int().optional(),
    recipientfullname: text().optional(),
    version: text(),
    language: text(),
    imageauthorname: text(),
    imageauthoremail: text(),
    imageauthorurl: text(),
    imagecaption: text(),
    endorsement: record({
        issuername: text(),
        issuerurl: text(),
        issueremail: text(),
        claimid: text(),
        claimcomment: text(),
        dateissued: int(),
    }).optional(),
    alignment: list({ id: int(), targetname: text(), targeturl: text() }),
    relatedbadges: list({ id: int(), name: text() }),
});

/**
 * Texts that pass through call.html follow the language and filter settings of the call, so the
 * same badge can read differently for two callers.
 */
export function describeBadge(call: Call, issued: IssuedBadge) {
    const { site } = call;
    const badge = site.rows(badges).get(issued.badge);
    // A badge without a course belongs to the system context, and its image is looked up there.
    const context = contextId(badge.course ? 'course' : 'system', badge.course);
    const image = site.files.first({ contextid: context, component: 'badges', itemid: badge.id });

    // Spreading a missing course or endorsement adds no key, so `coursefullname` and `endorsement`
    // are then absent, while `courseid` is null. An endorsement takes its date from the issue, not
    // from the badge. Alignments are numbered from 1 by their position. Related badges that are
    // not found are dropped, because flatMap flattens the empty array that stands in for them.
    return {
        id: badge.id,
        name: call.html(badge.name),
        description: call.html(badge.description),
        badgeurl: image ? call.fileUrl(image) : '',
        uniquehash: issued.uniquehash,
        courseid: badge.course ?? null,
        ...(badge.course && { coursefullname: call.html(site.rows(courses).get(badge.course).fullname) }),
        dateissued: issued.dateissued,
        dateexpire: issued.dateexpire,
        issuername: call.html(site.rows(courses).get(SITE_HOME_ID).fullname),
        issuerurl: site.url,
        issuercontact: 'badges@riverside.example',
        recipientid: issued.user,
        recipientfullname: fullName(site.users.get(issued.user)),
        version: '1.0',
        language: 'en',
        imageauthorname: 'The art room',
        imageauthoremail: '',
        imageauthorurl: '',
        imagecaption: badge.imagecaption,
        ...(badge.endorsement && { endorsement: { ...badge.endorsement, claimid: '', dateissued: issued.dateissued } }),
        alignment: badge.alignment.map((target, index) => ({ id: index + 1, ...target })),
        relatedbadges: badge.related
            .flatMap(id => site.rows(badges).find(id) ?? [])
            .map(({ id, name }) => ({ id, name: call.html(name) })),
    };
}

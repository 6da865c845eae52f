/*
 * Turns an activity of the demo site into the record that course pages receive, as one caller may
 * see it. describeModule first settles whether the activity is open to that caller, and the
 * address, the contents and their summary hang on the answer. Completion comes from
 * getCompletionRecord, to which describeCompletion adds the single rules. Contents come from the
 * activity type or from stored files, and summarize adds them up. describeModule doesn't ask
 * isListed, so a caller that must leave out unlisted activities has to ask it first.
 */
import { COMPLETION_TRACKING } from '../../src/core/site-protocol/completion';
import { getMimeType, getFileSize, type StoredFile } from '../content/files';
import type { User } from '../content/people';
import { getRole, isTeacher } from './access';
import { type Module, type ModuleContent, opensOthers } from './activities';
import { getRestrictions, isOpen } from './availability';
import type { Call, GuestCall } from './call';
import { daysAgo } from './clock';
import { getCompletionState, getOverrider, getRuleDetails, getTimeCompleted, getTracking } from './completion';
import { contextId } from './contexts';
import { tagRecord } from './tags';
import { bool, int, list, record, text } from './types';

/** An activity as course pages get it. */
export const moduleRecord = record({
    id: int(),
    url: text().optional(),
    name: text(),
    instance: int(),
    contextid: int(),
    description: text().optional(),
    visible: int(),
    uservisible: bool(),
    availabilityinfo: text().optional(),
    visibleoncoursepage: int(),
    modicon: text(),
    modname: text(),
    modplural: text(),
    indent: int(),
    onclick: text(),
    afterlink: text().nullable(),
    customdata: text(),
    noviewlink: bool(),
    completion: int(),
    completiondata: record({
        state: int(),
        timecompleted: int(),
        overrideby: int().nullable(),
        valueused: bool(),
        hascompletion: bool(),
        isautomatic: bool(),
        istrackeduser: bool(),
        uservisible: bool(),
        details: list({ rulename: text(), rulevalue: record({ status: int(), description: text() }) }),
    }).optional(),
    downloadcontent: int(),
    dates: list({ label: text(), timestamp: int(), dataid: text() }),
    groupmode: int(),
    contents: list({
        type: text(),
        filename: text(),
        filepath: text().nullable(),
        filesize: int(),
        fileurl: text().optional(),
        content: text().optional(),
        timecreated: int().nullable(),
        timemodified: int().nullable(),
        sortorder: int().nullable(),
        mimetype: text().optional(),
        isexternalfile: bool().optional(),
        userid: int().nullable(),
        author: text().nullable(),
        license: text().nullable(),
        tags: list(tagRecord).optional(),
    }).optional(),
    contentsinfo: record({
        filescount: int(),
        filessize: int(),
        lastmodified: int(),
        mimetypes: list(text()),
        repositorytype: text(),
    }).optional(),
});

/** Whether somebody sees an activity on the course page at all. It may still be closed. */
export function isListed({ site, user }: Call, module: Module): boolean {
    const { activity } = module;

    // Comes before the checks below, so that teachers of the course find hidden and restricted
    // activities too.
    if (isTeacher(site, user, activity.course)) {
        return true;
    }

    // Only an explicit false hides, so a missing `visible` counts as visible. A restriction marked
    // `hidden` takes the activity off the list only while getRestrictions returns entries for this
    // user. Without that mark it stays listed, and describeModule gives the reasons in
    // `availabilityinfo`.
    return activity.visible !== false && !(activity.restriction?.hidden && getRestrictions(site, user, module).length);
}

/**
 * Parts that don't apply are left out instead of being null: spreading false, 0 or undefined adds
 * no key, which suits the optional fields of moduleRecord. With `withContents` false the contents
 * are gathered all the same, because `contentsinfo` is computed from them.
 */
export function describeModule(call: Call, module: Module, withContents: boolean) {
    const { site, user } = call;
    const { id, type, activity } = module;
    const teacher = isTeacher(site, user, activity.course);
    const restrictions = getRestrictions(site, user, module);
    const intro = call.html(activity.intro ?? '', `${contextId('module', id)}/mod_${type.name}/intro`);
    // A teacher gets in whatever isOpen says. The url, `uservisible` and the contents all follow
    // this one value, so they can't disagree.
    const open = teacher || isOpen(site, user, module);
    // Undefined, for a closed activity or one with nothing to list, drops both `contents` and
    // `contentsinfo`. An empty array is truthy and still gives a `contentsinfo`, with a
    // `filescount` of 0.
    const contents = open ? getContents(call, module) : undefined;
    // A label has no page to open: it gets no url, `noviewlink` is true, and its intro is sent as
    // the description even without `showdescription`.
    const hasPage = type.name !== 'label';

    // The order of the spreads counts. What `moduleData` of the type returns replaces fields of
    // the same name above it, such as `customdata`, while `contents` and `contentsinfo` come last
    // and win over it.
    return {
        id,
        ...(hasPage && open && { url: `${site.url}/mod/${type.name}/view.php?id=${id}` }),
        name: call.html(activity.name),
        instance: activity.id,
        contextid: contextId('module', id),
        ...((activity.showdescription || !hasPage) && intro && { description: intro }),
        visible: Number(activity.visible !== false),
        uservisible: open,
        ...(restrictions.length && {
            availabilityinfo: `Not available unless: <ul><li>${restrictions.join('</li><li>')}</li></ul>`,
        }),
        visibleoncoursepage: Number(!activity.stealth),
        modicon: `${site.url}/theme/image.php/tavisk/${type.name}/1/monologo`,
        modname: type.name,
        modplural: type.plural,
        indent: activity.indent ?? 0,
        onclick: '',
        afterlink: null,
        customdata: '""',
        noviewlink: !hasPage,
        ...describeCompletion(call, module),
        downloadcontent: 1,
        dates: type.dates?.(activity) ?? [],
        groupmode: activity.groupmode ?? 0,
        ...type.moduleData?.(activity, call),
        ...(contents && { ...(withContents && { contents }), contentsinfo: summarize(contents) }),
    };
}

function describeCompletion({ site, user }: Call, module: Module) {
    // `tracking` is split off because it travels as `completion`, beside the record and not inside
    // it.
    const { tracking, ...completiondata } = getCompletionRecord(site, user, module);

    if (tracking === COMPLETION_TRACKING.NONE) {
        return { completion: tracking };
    }

    // A failed rule gives status 3 even when it is also done. Otherwise `done` turns into 1 or 0.
    return {
        completion: tracking,
        completiondata: {
            ...completiondata,
            details: getRuleDetails(site, user, module).map(({ rulename, done, failed, description }) => ({
                rulename,
                rulevalue: { status: failed ? 3 : Number(done), description },
            })),
        },
    };
}

/** How far somebody is, without the rules one by one. */
export function getCompletionRecord(site: Call['site'], user: User, module: Module) {
    const tracking = getTracking(site, module);

    // The two flags come from `tracking`: NONE gives false for both, AUTOMATIC true for both, and
    // another value true for `hascompletion` alone. `tracking` itself is returned as well, for
    // callers that need the number.
    return {
        state: getCompletionState(site, user, module) as number,
        timecompleted: getTimeCompleted(site, user, module),
        overrideby: getOverrider(site, user, module),
        valueused: opensOthers(site, module.id),
        hascompletion: tracking !== COMPLETION_TRACKING.NONE,
        isautomatic: tracking === COMPLETION_TRACKING.AUTOMATIC,
        istrackeduser: getRole(site, user, module.activity.course) === 'student',
        uservisible: isOpen(site, user, module),
        tracking,
    };
}

/**
 * The type's own `contents` has the last word, even if it returns nothing; stored files are looked
 * up only for types without that function.
 */
function getContents(call: GuestCall, { id, type, activity }: Module): ModuleContent[] | undefined {
    if (type.contents) {
        return type.contents(activity, call);
    }

    const files = call.site.files.where({ contextid: contextId('module', id), filearea: 'content' });

    // No files means undefined, not an empty list, so that describeModule leaves out the summary
    // too.
    return files.length ? files.map(file => describeContent(call, file)) : undefined;
}

/** A file as the list of an activity's contents names it. */
export function describeContent(call: GuestCall, file: StoredFile): ModuleContent {
    // The one time of the stored file serves as both creation and change. Missing owners, authors
    // and licenses become null, since moduleRecord wants those keys present.
    return {
        type: 'file',
        filename: file.filename,
        filepath: file.filepath,
        filesize: getFileSize(file),
        fileurl: call.fileUrl(file, 'forcedownload=1'),
        timecreated: file.timemodified,
        timemodified: file.timemodified,
        sortorder: 0,
        mimetype: getMimeType(file.filename),
        isexternalfile: false,
        userid: file.userid ?? null,
        author: file.author ?? null,
        license: file.license ?? null,
    };
}

/**
 * Two PDF files of 100 and 50 bytes give `filescount` 2, `filessize` 150 and one entry in
 * `mimetypes`; contents without a type add none. The time from daysAgo(400) is the lower limit of
 * `lastmodified`, which also keeps Math.max from returning -Infinity for an empty list.
 */
function summarize(contents: ModuleContent[]) {
    return {
        filescount: contents.length,
        filessize: contents.reduce((size, { filesize }) => size + filesize, 0),
        lastmodified: Math.max(daysAgo(400), ...contents.map(({ timemodified }) => timemodified ?? 0)),
        mimetypes: [...new Set(contents.flatMap(({ mimetype }) => mimetype ?? []))],
        repositorytype: '',
    };
}

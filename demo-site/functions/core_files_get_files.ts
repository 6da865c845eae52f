/*
 * Lets a client browse stored files from the top down: categories, then courses, then the folders
 * and files of an area. The context id decides the level, and each entry answers the context and
 * place to send for the next step. Categories and courses are listed only when they lead to a
 * course that the caller can access and that has files. Access to a file area is checked before
 * its folder is read.
 */
import { categories, type Course, courses } from '../content/courses';
import { files, getFileSize, getMimeType, type StoredFile } from '../content/files';
import { canAccessCourse } from '../kit/access';
import type { Call } from '../kit/call';
import { contextId, readContextId } from '../kit/contexts';
import { noPermission } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { bool, int, list, text } from '../kit/types';

const place = {
    contextid: int(),
    component: text(),
    filearea: text(),
    itemid: int(),
    filepath: text(),
    filename: text(),
};

/** Places that aren't part of a file area have only a context. */
const answeredPlace = {
    contextid: int(),
    component: text().nullable(),
    filearea: text().nullable(),
    itemid: int().nullable(),
    filepath: text().nullable(),
    filename: text(),
};

export default defineFunction({
    parameters: { ...place, modified: int().optional(), contextlevel: text().optional(), instanceid: int().optional() },
    answer: {
        parents: list(answeredPlace),
        files: list({
            ...answeredPlace,
            isdir: bool(),
            url: text(),
            timemodified: int(),
            timecreated: int().optional(),
            filesize: int().optional(),
            mimetype: text().optional(),
            author: text().optional(),
            license: text().optional(),
        }),
    },
    run({ contextid, component, filearea, itemid, filepath, contextlevel, instanceid }, call) {
        // Own files can be asked for by user id instead of context id; other context levels are
        // ignored in favour of contextid.
        const id = contextlevel === 'user' ? contextId('user', instanceid) : contextid;
        const context = readContextId(id);
        // No context is the top of the tree.
        if (!id) {
            return { parents: [], files: listCategories(call) };
        }
        if (context?.level === 'coursecat') {
            return { parents: [], files: listCourses(call, context.instanceId) };
        }
        // Reached only for file areas, since the two levels above have returned with lists that
        // are filtered by access.
        if (!mayBrowse(call, id)) {
            throw noPermission('Browse these files');
        }

        return {
            parents: [],
            files: listFolder(call, { contextid: id, component, filearea, itemid }, filepath || '/'),
        };
    },
});

function mayBrowse({ site, user }: Call, id: number): boolean {
    const context = readContextId(id);

    // A user's files are open to that user alone and a course's to those who can access it. Any
    // other level, or an id that can't be read as a context, is refused.
    return context?.level === 'user'
        ? context.instanceId === user.id
        : context?.level === 'course' && canAccessCourse(site, user, context.instanceId);
}

/** The courses that show files of their own. */
function findCourses({ site, user }: Call): Course[] {
    // A course counts as soon as one file is found in its area, whatever folder that file is in.
    return site
        .rows(courses)
        .all.filter(({ id }) => canAccessCourse(site, user, id) && site.files.first(getCourseArea(id)));
}

function listCategories(call: Call) {
    // The set gives a category once, however many of its courses have files. Only the context is
    // filled in, because a category has no file area of its own.
    return [...new Set(findCourses(call).map(({ category }) => category))].map(id => ({
        ...{ contextid: contextId('coursecat', id), component: null, filearea: null, itemid: null, filepath: null },
        ...{ filename: call.site.rows(categories).get(id).name, isdir: true, url: '', timemodified: 0 },
    }));
}

/**
 * The entries carry the whole area of the course and the root path, so sending one back opens that
 * course's top folder.
 */
function listCourses(call: Call, categoryId: number) {
    return findCourses(call)
        .filter(({ category }) => category === categoryId)
        .map(({ id, fullname }) => ({
            ...getCourseArea(id),
            ...{ filepath: '/', filename: fullname, isdir: true, url: '', timemodified: 0 },
        }));
}

/**
 * Used both to look for a course's files and to answer its place, so a listed course opens the
 * very area that was found to hold files.
 */
function getCourseArea(id: number) {
    return { contextid: contextId('course', id), component: 'course', filearea: 'legacy', itemid: 0 };
}

/** Folders first, and of deeper ones only what is in this one. */
function listFolder(
    call: Call,
    area: Required<Pick<StoredFile, 'contextid' | 'component' | 'filearea' | 'itemid'>>,
    path: string,
) {
    // Takes in the files of all deeper folders too, as folders are known only from the paths of
    // files. The path must end with a slash, or '/a' would also match '/ab/'.
    const below = call.site
        .rows(files)
        .where(area)
        .filter(({ filepath }) => filepath.startsWith(path));
    // For path '/a/' a file in '/a/b/c/' leaves 'b/c/' and so the folder 'b'. Files directly in
    // '/a/' leave an empty name, which is dropped.
    const folders = [
        ...new Set(below.map(({ filepath }) => filepath.slice(path.length).split('/')[0]).filter(Boolean)),
    ];

    // A folder's path gets its own name and a closing slash, ready to be sent as the next
    // filepath. Files of deeper folders are left out here, having served only to name the folders.
    return [
        ...folders.sort().map(filename => ({
            ...area,
            ...{ filepath: `${path}${filename}/`, filename, isdir: true, url: '', timemodified: 0 },
        })),
        ...below
            .filter(({ filepath }) => filepath === path)
            .map(file => ({
                ...area,
                filepath: path,
                filename: file.filename,
                isdir: false,
                url: call.fileUrl(file, 'forcedownload=1'),
                timemodified: file.timemodified,
                timecreated: file.timemodified,
                filesize: getFileSize(file),
                mimetype: getMimeType(file.filename),
                author: file.author,
                license: file.license,
            })),
    ];
}

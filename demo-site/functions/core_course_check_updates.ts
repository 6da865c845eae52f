/*
 * Tells a client what has changed in a course's modules since the times it names. Each entry is
 * handled by itself: an unknown module becomes a warning, a known one an instance listing changed
 * settings, files and whatever its type adds.
 */
import { getCourseFor } from '../kit/access';
import { findModule, getModules } from '../kit/activities';
import { contextId } from '../kit/contexts';
import { defineFunction } from '../kit/function';
import { int, list, oneOf, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        courseid: int(),
        tocheck: list({ contextlevel: oneOf('module'), id: int(), since: int() }),
        filter: list(text()).default([]),
    },
    answer: {
        instances: list({
            contextlevel: text(),
            id: int(),
            updates: list({ name: text(), timeupdated: int().optional(), itemids: list(int()).optional() }),
        }),
        warnings: warnings(),
    },
    run({ courseid, tocheck }, { site, user }) {
        getCourseFor(site, user, courseid);

        // Ids are held against this course, so a module of another course ends up as a warning
        // even though it exists.
        const known = new Set(getModules(site, courseid).map(({ id }) => id));
        const answer = { instances: [] as Instance[], warnings: [] as Warning[] };

        for (const { id, since } of tocheck) {
            const module = known.has(id) && findModule(site, id);

            if (!module) {
                answer.warnings.push({
                    item: 'module',
                    itemid: id,
                    warningcode: 'cmidnotincourse',
                    message: 'Not in this course',
                });
                // One bad id must not cost the client the answers for the rest of the list.
                continue;
            }

            // The comparison is strict, so a change at 100 is not news for a since of 100. A
            // missing time counts as 0.
            const changed = (time = 0): boolean => time > since;
            const files = site.files.where({ contextid: contextId('module', id) });
            const updates = [
                ...(changed(module.activity.timemodified)
                    ? [{ name: 'configuration', timeupdated: module.activity.timemodified }]
                    : []),
                ...['intro', 'content', 'package'].flatMap(area => {
                    // Only the files that changed are named, and an area without any gives no
                    // entry; changes in intro appear as introfiles.
                    const fresh = files.filter(file => file.filearea === area && changed(file.timemodified));

                    return fresh.length ? [{ name: `${area}files`, itemids: fresh.map(file => file.id) }] : [];
                }),
                ...(module.type.updates?.(module.activity, user, since, site) ?? []),
            ];

            // Pushed even when updates is empty, which tells the client that the module was
            // checked and is unchanged.
            answer.instances.push({ contextlevel: 'module', id, updates });
        }

        return answer;
    },
});

/**
 * Settings changes carry a time and file changes carry ids, hence both fields are optional.
 */
interface Instance {
    contextlevel: string;
    id: number;
    updates: { name: string; timeupdated?: number; itemids?: number[] }[];
}

interface Warning {
    item: string;
    itemid: number;
    warningcode: string;
    message: string;
}

/*
 * Lists the activities that the current user viewed last, newest first. It starts from the rows of
 * lastViews, and looks up the module and course of each to complete the record.
 */
import { courses } from '../content/courses';
import { findModule } from '../kit/activities';
import { lastViews } from '../kit/completion';
import { defineFunction } from '../kit/function';
import { int, list, record, text } from '../kit/types';

export default defineFunction({
    parameters: { limit: int().default(0) },
    answer: list(
        record({
            id: int(),
            courseid: int(),
            cmid: int(),
            userid: int(),
            modname: text(),
            name: text(),
            coursename: text(),
            timeaccess: int(),
            viewurl: text(),
        }),
    ),
    run({ limit }, call) {
        const { site, user } = call;

        // Views at the same time are ordered by id, the higher one first, which keeps the order
        // stable. A limit of 0 becomes undefined, so slice returns everything.
        return site
            .rows(lastViews)
            .where({ user: user.id })
            .sort((a, b) => b.time - a.time || b.id - a.id)
            .slice(0, limit || undefined)
            .flatMap(({ id, cmid, time }) => {
                const module = findModule(site, cmid);

                // A view whose module no longer exists yields an empty list, which flatMap drops.
                // This happens after the limit, so the answer can be shorter than the limit.
                return module
                    ? {
                          id,
                          courseid: module.activity.course,
                          cmid,
                          userid: user.id,
                          modname: module.type.name,
                          name: call.html(module.activity.name),
                          coursename: call.html(site.rows(courses).get(module.activity.course).fullname),
                          timeaccess: time,
                          viewurl: `${site.url}/mod/${module.type.name}/view.php?id=${cmid}&amp;forceview=1`,
                      }
                    : [];
            });
    },
});

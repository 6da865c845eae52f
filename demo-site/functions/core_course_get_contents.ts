/*
 * Returns a course's sections with their modules, narrowed by the client's options. Teachers also
 * see hidden sections, sections that are not open yet and stealth modules, all in their usual
 * places. For others a section not yet open is listed without modules, and stealth modules come in
 * an extra section when asked for.
 */
import { CoreTextFormat } from '../../src/core/site-protocol/text-format';
import { sections } from '../content/courses';
import { getCourseFor, isTeacher } from '../kit/access';
import { getModules, type Module } from '../kit/activities';
import { now } from '../kit/clock';
import { contextId } from '../kit/contexts';
import { defineFunction } from '../kit/function';
import { describeModule, isListed, moduleRecord } from '../kit/modules';
import { bool, int, list, text } from '../kit/types';

export default defineFunction({
    parameters: {
        courseid: int(),
        options: list({
            name: text(
                /excludemodules|excludecontents|includestealthmodules|sectionid|sectionnumber|cmid|modname|modid/,
            ),
            value: text(),
        }).default([]),
    },
    answer: list({
        id: int(),
        name: text(),
        visible: int(),
        summary: text(),
        summaryformat: int(),
        section: int(),
        hiddenbynumsections: int(),
        uservisible: bool(),
        availabilityinfo: text().optional(),
        modules: list(moduleRecord),
    }),
    run({ courseid, options }, call) {
        const { site, user } = call;
        const course = getCourseFor(site, user, courseid);
        const teacher = isTeacher(site, user, courseid);
        // When an option is given twice, the last value wins.
        const wanted = Object.fromEntries(options.map(({ name, value }) => [name, value]));
        // An option that was not sent lets everything through. Values arrive as text, so section
        // number 0 is matched by '0'.
        const is = (name: string, value: string | number): boolean =>
            wanted[name] === undefined || wanted[name] === String(value);
        // Shared by ordinary sections and the extra one, so the module options narrow both alike.
        const describe = (modules: Module[]) =>
            modules
                .filter(module => isListed(call, module))
                .filter(({ id, type, activity }) => {
                    // Compares the activity's own id, which differs from the module id that cmid
                    // is held against.
                    const instance = wanted.modid === undefined || wanted.modid === String(activity.id);

                    return is('cmid', id) && is('modname', type.name) && instance;
                })
                .map(module => describeModule(call, module, wanted.excludecontents !== '1'));

        const listed = site
            .rows(sections)
            .where({ course: course.id })
            .filter(section => (section.visible || teacher) && is('sectionid', section.id))
            .filter(section => is('sectionnumber', section.number))
            .map(section => {
                // A section without a from time counts as 0 and is open. The time is in seconds,
                // like now().
                const closed = !teacher && (section.from ?? 0) > now();
                // Nothing is loaded for a closed section, so its activities cannot show up in the
                // answer.
                const modules =
                    closed || wanted.excludemodules === '1' ? [] : getModules(site, courseid, section.number);
                // Date expects milliseconds. The first 16 characters of the UTC string are the
                // date without the time, as in 'Thu, 01 Jan 1970'.
                const opens = new Date((section.from ?? 0) * 1000).toUTCString().slice(0, 16);

                return {
                    id: section.id,
                    name: call.html(section.name),
                    visible: Number(section.visible),
                    summary: call.html(
                        section.summary,
                        `${contextId('course', courseid)}/course/section/${section.id}`,
                    ),
                    summaryformat: CoreTextFormat.FORMAT_HTML,
                    section: section.number,
                    hiddenbynumsections: 0,
                    uservisible: !closed,
                    ...(closed && { availabilityinfo: `Available from <strong>${opens}</strong>` }),
                    modules: describe(modules.filter(({ activity }) => teacher || !activity.stealth)),
                };
            });

        // Teachers already have the stealth modules in their sections, so adding them again would
        // list them twice.
        if (teacher || wanted.includestealthmodules !== '1' || wanted.excludemodules === '1') {
            return listed;
        }

        // What can be opened but stands on no page has a section of its own.
        const others = describe(getModules(site, courseid).filter(({ activity }) => activity.stealth));

        // Left out when the filters leave no module. The id and number of -1 keep it apart from
        // the sections stored for the course.
        return others.length
            ? [
                  ...listed,
                  {
                      id: -1,
                      name: '',
                      visible: 1,
                      summary: '',
                      summaryformat: CoreTextFormat.FORMAT_HTML,
                      section: -1,
                      hiddenbynumsections: 0,
                      uservisible: true,
                      modules: others,
                  },
              ]
            : listed;
    },
});

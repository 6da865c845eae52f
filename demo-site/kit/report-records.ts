/*
 * Declares the record of a custom report and fills it from the site's content, with the settings
 * packed into a JSON string.
 */
import type { Report } from '../content/reports';
import { fullName, TEACHER_ID } from '../content/people';
import type { Call } from './call';
import { int, record, text } from './types';

export const reportRecord = record({
    id: int(),
    name: text(),
    source: text(),
    sourcename: text(),
    settingsdata: text(),
    timecreated: int(),
    timemodified: int(),
    modifiedby: record({ id: int(), fullname: text() }),
});

/**
 * The content has a single time for a report, which serves as both creation and change. The
 * teacher counts as the last editor, whoever calls.
 */
export function describeReport(call: Call, { id, name, source, sourcename, settings, timemodified }: Report) {
    return {
        id,
        name: call.html(name),
        source,
        sourcename,
        settingsdata: JSON.stringify(settings),
        timecreated: timemodified,
        timemodified,
        modifiedby: { id: TEACHER_ID, fullname: fullName(call.site.users.get(TEACHER_ID)) },
    };
}

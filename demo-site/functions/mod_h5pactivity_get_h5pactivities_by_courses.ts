/*
 * Lists the H5P activities of the requested courses, each with its package files and the deployed
 * copy. The shared instances function does the listing, and the export wraps it to add settings
 * that hold for the whole site.
 */
import { getGradeMethod, getPackageName, h5pActivities } from '../content/activities/h5pactivity';
import { getFileSize } from '../content/files';
import { getModuleId } from '../kit/activities';
import { contextId } from '../kit/contexts';
import type { SiteFunction } from '../kit/function';
import { defineInstancesFunction } from '../kit/instances-function';
import { bool, type Fields, file, int, list, record } from '../kit/types';

const instances = defineInstancesFunction(
    h5pActivities,
    'h5pactivities',
    {
        introfiles: list(file).optional(),
        timecreated: int().optional(),
        timemodified: int().optional(),
        grade: int().optional(),
        displayoptions: int(),
        enabletracking: bool(),
        grademethod: int(),
        contenthash: int().optional(),
        context: int(),
        package: list(file),
        deployedfile: record(file).optional(),
    },
    (activity, { site, fileUrl, ...call }) => {
        // Package files are stored under the module's context, not under the activity's id.
        const context = contextId('module', getModuleId('h5pactivity', activity.id));
        // Destructuring takes fileUrl off its object, so it gets a new this made of site and the
        // remaining call fields.
        const describe = (stored: (typeof site.files.all)[number]) => ({
            filename: stored.filename,
            filepath: stored.filepath,
            filesize: getFileSize(stored),
            fileurl: fileUrl.call({ site, ...call }, stored),
            timemodified: stored.timemodified,
            mimetype: 'application/zip.h5p',
        });

        // Each activity needs a core_h5p file named like its package, because describe reads the
        // fields of whatever first returns.
        return {
            displayoptions: activity.displayoptions ?? 0,
            enabletracking: activity.enabletracking ?? true,
            grademethod: getGradeMethod(activity),
            context,
            package: site.files.where({ contextid: context, filearea: 'package' }).map(describe),
            deployedfile: describe(site.files.first({ component: 'core_h5p', filename: getPackageName(activity) })!),
        };
    },
);

/**
 * The answer has to declare the added field next to the inherited ones, to match what run returns.
 */
export default {
    ...instances,
    answer: {
        ...(instances.answer as Fields),
        h5pglobalsettings: record({ enablesavestate: bool(), savestatefreq: int().optional() }).optional(),
    },
    // The inner result is awaited before it is spread, since spreading a promise would copy none
    // of its fields.
    run: async (parameters, call) => ({
        ...((await instances.run(parameters, call)) as object),
        h5pglobalsettings: { enablesavestate: true, savestatefreq: 2 },
    }),
} satisfies SiteFunction;

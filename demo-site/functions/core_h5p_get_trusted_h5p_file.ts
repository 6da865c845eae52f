/*
 * Finds the stored package that belongs to an H5P activity from the address of a file in that
 * activity. It goes from the address to the activity, and from the activity's package name to the
 * stored file.
 */
import { getPackageName, h5pActivities } from '../content/activities/h5pactivity';
import { getFileSize } from '../content/files';
import { getModuleId } from '../kit/activities';
import { contextId } from '../kit/contexts';
import { defineFunction } from '../kit/function';
import { bool, file, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        url: text(),
        frame: bool().default(false),
        export: bool().default(false),
        embed: bool().default(false),
        copyright: bool().default(false),
    },
    answer: { files: list(file), warnings: warnings() },
    run({ url }, call) {
        const { site } = call;
        // Compares only the start of the address, up to the module's context id. The closing slash
        // matters: without it, context 12 would also match an address with 123.
        const activity = site
            .rows(h5pActivities)
            .all.find(({ id }) =>
                url.startsWith(`${site.url}/pluginfile.php/${contextId('module', getModuleId('h5pactivity', id))}/`),
            );
        const stored = activity && site.files.first({ component: 'core_h5p', filename: getPackageName(activity) });

        // An address of no known activity and a package that isn't stored end alike, in an empty
        // list with a warning instead of an error.
        return stored
            ? {
                  files: [
                      {
                          filename: stored.filename,
                          filepath: stored.filepath,
                          filesize: getFileSize(stored),
                          fileurl: call.fileUrl(stored),
                          timemodified: stored.timemodified,
                          mimetype: 'application/zip.h5p',
                      },
                  ],
                  warnings: [],
              }
            : { files: [], warnings: [{ warningcode: 'filenotfound', message: 'The package is not on this site.' }] };
    },
});

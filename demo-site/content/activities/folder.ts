import { defineActivityType, getModuleId } from '../../kit/activities';
import { contextId } from '../../kit/contexts';
import { describeContent } from '../../kit/modules';

/** Files in folders: its `files`, each with a `filepath`. */
export const folders = defineActivityType('folder', {
    plural: 'Folders',
    // Also when it is empty.
    contents: ({ id }, call) =>
        call.site.files
            .where({ contextid: contextId('module', getModuleId('folder', id)), filearea: 'content' })
            .map(file => describeContent(call, file)),
});

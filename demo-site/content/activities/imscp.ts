import { type Activity, defineActivityType, getModuleId } from '../../kit/activities';
import { contextId } from '../../kit/contexts';
import { describeContent } from '../../kit/modules';

/** An entry of a package's table of contents. */
export interface PackageItem {
    title: string;
    /** Path inside of the package. Without one it is a heading. */
    href?: string;
    subitems?: PackageItem[];
}

/** Web pages that belong together: its `files`, in the order of its `items`. */
export interface ContentPackage extends Activity {
    items: PackageItem[];
}

export const packages = defineActivityType<ContentPackage>('imscp', {
    plural: 'IMS content packages',
    contents: ({ id, items }, call) => [
        {
            type: 'content',
            filename: 'structure',
            filepath: '/',
            filesize: 0,
            content: JSON.stringify(describeItems(items)),
            timecreated: 0,
            timemodified: 0,
            sortorder: 0,
            userid: null,
            author: null,
            license: null,
        },
        ...call.site.files
            .where({ contextid: contextId('module', getModuleId('imscp', id)), filearea: 'content' })
            .map(file => describeContent(call, file)),
    ],
});

function describeItems(items: PackageItem[], level = 0): object[] {
    return items.map(({ title, href = '', subitems = [] }) => ({
        href,
        title,
        level,
        subitems: describeItems(subitems, level + 1),
    }));
}

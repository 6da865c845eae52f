/*
 * Runs one method of a plug-in and brings what it returns into the shape of the answer. A method
 * may return only the fields that it needs, as the rest is filled in here.
 */
import { missingRecord } from '../kit/errors';
import { defineFunction } from '../kit/function';
import { plugins } from '../kit/plug-ins';
import { bool, file, int, list, record, text } from '../kit/types';

export default defineFunction({
    parameters: {
        component: text(/[a-z0-9_]+/),
        method: text(/[a-z0-9_]+/),
        args: list({ name: text(), value: text() }).default([]),
    },
    answer: {
        templates: list({ id: text(), html: text() }),
        javascript: text(),
        otherdata: list({ name: text(), value: text() }),
        files: list(file),
        restrict: record({ users: list(int()).optional(), courses: list(int()).optional() }),
        disabled: bool().optional(),
    },
    run({ component, method, args }, call) {
        // This is falsy if the site has no plug-ins, if none has this component or if it lacks the
        // method; all three are refused alike.
        const run = call.site.hasPlugins && plugins.find(plugin => plugin.component === component)?.methods[method];
        if (!run) {
            throw missingRecord(`${component} ${method}`);
        }

        // Of two arguments with the same name, the later one wins.
        const given = Object.fromEntries(args.map(({ name, value }) => [name, value]));
        const {
            templates = [],
            javascript = '',
            otherdata = {},
            files = [],
            restrict = {},
            disabled,
        } = run(given, call);

        // A plain string of HTML becomes one template with the id 'main'. Other data has to be
        // text: 3 goes out as '3', while a string stays as it is, without quotes around it.
        return {
            templates: typeof templates === 'string' ? [{ id: 'main', html: templates }] : templates,
            javascript,
            otherdata: Object.entries(otherdata).map(([name, value]) => ({
                name,
                value: typeof value === 'string' ? value : JSON.stringify(value),
            })),
            files,
            restrict,
            disabled,
        };
    },
});

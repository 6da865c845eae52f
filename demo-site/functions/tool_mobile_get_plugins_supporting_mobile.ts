/*
 * Lists the plug-ins for the app, or none on a site without them. Handlers and texts travel as
 * JSON inside text fields, so the reader has to parse those once more.
 */
import { defineFunction } from '../kit/function';
import { plugins } from '../kit/plug-ins';
import { list, text } from '../kit/types';

export default defineFunction({
    parameters: {},
    answer: {
        plugins: list({
            component: text(),
            version: text(),
            addon: text(),
            dependencies: list(text()),
            fileurl: text(),
            filehash: text(),
            filesize: text(),
            handlers: text().optional(),
            lang: text().optional(),
        }),
    },
    run(_, { site }) {
        // The translations are spread after `en`, so one with that key would replace the plug-in's
        // own texts.
        return {
            plugins: (site.hasPlugins ? plugins : []).map(({ component, addon, handlers, texts, translations }) => ({
                component,
                version: '2024010100',
                addon,
                dependencies: [],
                fileurl: '',
                filehash: '',
                filesize: '0',
                handlers: JSON.stringify(handlers),
                lang: JSON.stringify({ en: texts, ...translations }),
            })),
        };
    },
});

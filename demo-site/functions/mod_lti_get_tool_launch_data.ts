/*
 * Gives the caller what is needed to launch an external tool: the address to send to and the
 * parameters to send along. The parameters are built for this user and turned from an object into
 * name and value pairs.
 */
import { getLaunchParameters, tools } from '../content/activities/lti';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { toolid: int() },
    answer: { endpoint: text(), parameters: list({ name: text(), value: text() }), warnings: warnings() },
    run({ toolid }, { site, user }) {
        // Called only for its check; it has to come before the tool is read.
        getModuleFor(site, user, getModuleId('lti', toolid));

        const tool = site.rows(tools).get(toolid);
        const parameters = Object.entries(getLaunchParameters(site, user, tool));

        return {
            endpoint: tool.toolurl,
            parameters: parameters.map(([name, value]) => ({ name, value })),
            warnings: [],
        };
    },
});

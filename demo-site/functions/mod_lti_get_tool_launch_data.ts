import { tools } from '../content/activities/lti';
import { fullName } from '../content/people';
import { getModuleFor } from '../kit/access';
import { getModuleId } from '../kit/activities';
import { now } from '../kit/clock';
import { defineFunction } from '../kit/function';
import { int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { toolid: int() },
    answer: { endpoint: text(), parameters: list({ name: text(), value: text() }), warnings: warnings() },
    run({ toolid }, { site, user }) {
        getModuleFor(site, user, getModuleId('lti', toolid));

        const parameters = {
            lti_message_type: 'basic-lti-launch-request',
            user_id: String(user.id),
            lis_person_name_full: fullName(user),
            oauth_timestamp: String(now()),
            ext_submit: 'Open the tool',
        };

        return {
            endpoint: site.rows(tools).get(toolid).toolurl,
            parameters: Object.entries(parameters).map(([name, value]) => ({ name, value })),
            warnings: [],
        };
    },
});

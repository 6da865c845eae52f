/*
 * Defines external tools and builds the fields that are sent along when a user opens one, from the
 * user, the tool and the site's settings.
 */
import { type Activity, defineActivityType, getModuleId } from '../../kit/activities';
import { now } from '../../kit/clock';
import type { Site } from '../../site';
import { fullName, type User } from '../people';

export interface ExternalTool extends Activity {
    /** Address of the tool. */
    toolurl: string;
}

export const tools = defineActivityType<ExternalTool>('lti', { plural: 'External tools' });

/** What the tool gets to know of the user, by name. */
export function getLaunchParameters(site: Site, user: User, tool: ExternalTool): Record<string, string> {
    // Every value is a string, so numbers are converted. The link is identified by the id of the
    // course module, not by `tool.id`, and the time is taken anew at each call.
    return {
        lti_message_type: 'basic-lti-launch-request',
        resource_link_id: String(getModuleId('lti', tool.id)),
        user_id: String(user.id),
        lis_person_name_full: fullName(user),
        tool_consumer_instance_name: site.settings.name,
        oauth_timestamp: String(now()),
        ext_submit: 'Open the tool',
    };
}

/** Two people, a group, or somebody's notes to themselves. */
export const CONVERSATION_TYPES = { INDIVIDUAL: 1, GROUP: 2, SELF: 3 } as const;

/** From whom somebody takes messages: values of the preference below. */
export const MESSAGE_PRIVACY = { COURSEMEMBER: 0, ONLYCONTACTS: 1, SITE: 2 } as const;

export const MESSAGE_PRIVACY_PREFERENCE = 'message_blocknoncontacts';

/** Begins the names of the preferences that say how people hear of new messages. */
export const MESSAGES_PREFERENCE_KEY = 'message_provider_orvela_instantmessage';

/** In place of the id of a message that the site has refused. */
export const REFUSED_MESSAGE_ID = -1;

/** The site's answer to a question for messages since a time, when there are none. */
export const NO_MESSAGES_ERROR_CODE = 'invalidresponse';

/** Kind of the pushes that tell of a contact request. */
export const CONTACT_REQUEST_PUSH = 'messagecontactrequests';

/** The site's page with all messages. Its parameters name a person or a view. */
export const MESSAGES_PAGE = '/message/index.php';

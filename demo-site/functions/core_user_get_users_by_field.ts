/*
 * Finds users by id, username or email. Values arrive as text, so the field is turned into a
 * string first: id 7 matches '7'. Values that match nobody are passed over.
 */
import { defineFunction } from '../kit/function';
import { list, oneOf, text } from '../kit/types';
import { describeUser, userRecord } from '../kit/user-records';

export default defineFunction({
    parameters: { field: oneOf('id', 'username', 'email'), values: list(text()) },
    answer: list(userRecord),
    run({ field, values }, call) {
        return call.site.users.all
            .filter(user => values.includes(String(user[field])))
            .map(user => describeUser(call, user));
    },
});

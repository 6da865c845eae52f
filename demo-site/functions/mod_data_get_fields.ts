import { getDatabaseFor, getFieldId } from '../kit/data';
import { defineFunction } from '../kit/function';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: { databaseid: int() },
    answer: {
        fields: list({
            id: int(),
            dataid: int(),
            type: text(),
            name: text(),
            description: text(),
            required: bool(),
            param1: text(),
            param2: text(),
        }),
        warnings: warnings(),
    },
    run({ databaseid }, call) {
        const database = getDatabaseFor(call, databaseid);

        return {
            fields: database.fields.map(
                ({ description = '', name, param1 = '', param2 = '', required, type }, index) => ({
                    id: getFieldId(database, index + 1),
                    dataid: databaseid,
                    required: !!required,
                    ...{ type, name, description, param1, param2 },
                }),
            ),
            warnings: [],
        };
    },
});

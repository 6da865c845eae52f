import type { ColumnSchema } from '@core/classes/database/table-schema';
import type { OutboxItem } from '@core/classes/outbox/outbox';
import { CoreOwnRows } from '@core/classes/outbox/own-rows';
import type { SiteSchema } from '@core/services/sites/schemas';

/** What each such row has, beside the activity's id and the answer. */
export interface ActivityAnswerRow {
    /** The activity's name. */
    name: string;
    courseid: number;
    userid: number;

    /** In milliseconds. */
    timecreated: number;
}

interface AnswersOptions<Row> {
    table: string;

    /** Unique among the accounts' schemas. */
    schema: string;

    /** Increase it with each new column. */
    version?: number;

    /** The column with the activity's id. */
    id: keyof Row & string;

    /** What an answer consists of. */
    columns: ColumnSchema[];
}

/** Where answers wait until the site has them: the newest one of each activity and user. */
export class CoreActivityAnswers<Row extends ActivityAnswerRow> extends CoreOwnRows<Row> {
    readonly schema: SiteSchema;
    private readonly id: keyof Row & string;

    constructor({ table, schema, version = 1, id, columns }: AnswersOptions<Row>) {
        super(table);
        this.id = id;
        this.schema = {
            name: schema,
            version,
            tables: [
                {
                    name: table,
                    columns: [
                        { name: id, type: 'INTEGER' },
                        { name: 'name', type: 'TEXT' },
                        { name: 'courseid', type: 'INTEGER' },
                        { name: 'userid', type: 'INTEGER' },
                        ...columns,
                        { name: 'timecreated', type: 'INTEGER' },
                    ],
                    primaryKeys: [id, 'userid'],
                },
            ],
        };
    }

    /** For the outbox. */
    getItem(row: Row): OutboxItem {
        const { name, courseid: courseId, userid: userId } = row;
        const instanceId = Number(row[this.id]);

        return { syncId: getAnswerSyncId(instanceId, userId), instanceId, name, userId, courseId };
    }
}

/** An answer belongs to one user. */
export const getAnswerSyncId = (instanceId: number, userId: number): string => `${instanceId}#${userId}`;

import type { AppSchema } from '@core/services/app';

export const CONFIG_TABLE_NAME = 'core_config';

/** A setting of the app, or a piece of its state. */
export interface ConfigRow {
    name: string;
    /** Comes back as it was stored: the column has no type. */
    value: string | number;
}

export const APP_SCHEMA: AppSchema = {
    name: 'CoreConfigProvider',
    version: 1,
    tables: [
        {
            name: CONFIG_TABLE_NAME,
            columns: [{ name: 'name', type: 'TEXT', notNull: true, unique: true }, { name: 'value' }],
        },
    ],
};

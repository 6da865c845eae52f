import { Injectable } from '@angular/core';
import type { CoreDatabaseTable } from '@core/classes/database/database-table';
import { type AppConfiguration, CoreConstants } from '@core/constants';
import { CoreBrowser } from '@core/singletons/browser';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { makeSingleton } from '@core/singletons/singletons';
import { asyncInstance } from '@core/utils/async-instance';
import { CorePromisedValue } from '@core/utils/promised-value';
import { CoreApp } from './app';
import { APP_SCHEMA, CONFIG_TABLE_NAME, type ConfigRow } from './database/config';
import { openAppTable } from './database/open-app-table';

declare module '@core/singletons/events' {
    interface CoreEventsData {
        environment_updated: AppConfiguration;
    }
}

/** Keeps settings that belong to no site, and lets the packaged configuration be changed while the app runs. */
@Injectable({ providedIn: 'root' })
export class CoreConfigProvider {
    static readonly ENVIRONMENT_UPDATED = 'environment_updated';

    private readonly logger = CoreLogger.getInstance('CoreConfigProvider');
    private readonly table = asyncInstance<CoreDatabaseTable<ConfigRow>>();
    private readonly isReady = new CorePromisedValue<void>();

    /** What a reset goes back to. There is none before the first change. */
    private defaultEnvironment?: AppConfiguration;

    async initializeDatabase(): Promise<void> {
        this.table.setInstance(await openAppTable<ConfigRow>(APP_SCHEMA, CONFIG_TABLE_NAME, ['name']));
    }

    /** Applies the developer's configuration. All tables wait for it. */
    async initialize(): Promise<void> {
        this.loadDevelopmentConfig();
        this.isReady.resolve();
    }

    async ready(): Promise<void> {
        await this.isReady;
    }

    /** Gives the default for a missing setting; without a default it fails. */
    async get<T extends string | number>(name: string): Promise<T>;
    async get<T>(name: string, defaultValue: T): Promise<T>;
    async get(name: string, defaultValue?: unknown): Promise<unknown> {
        try {
            return (await this.table.getOneByPrimaryKey({ name })).value;
        } catch (error) {
            if (defaultValue !== undefined) {
                return defaultValue;
            }

            throw error;
        }
    }

    /** Reads a setting from the database, not from memory. */
    async getFromDB<T extends string | number>(name: string): Promise<T> {
        const row = await CoreApp.getDB().getRecord<ConfigRow>(CONFIG_TABLE_NAME, { name });

        return row.value as T;
    }

    async has(name: string): Promise<boolean> {
        return this.table.hasAnyByPrimaryKey({ name });
    }

    /** Booleans are stored as 1 and 0, records as JSON. */
    async set(name: string, value: string | number): Promise<void> {
        await this.table.insert({ name, value });
    }

    async delete(name: string): Promise<void> {
        await this.table.deleteByPrimaryKey({ name });
    }

    /**
     * Changes the app's configuration. Each member given replaces the old one whole.
     *
     * @param options.reset Undo earlier changes first.
     * @param options.patchDefault Keep this change when the configuration is reset.
     */
    patchEnvironment(
        config: Partial<AppConfiguration>,
        options: { reset?: boolean; patchDefault?: boolean } = {},
    ): void {
        this.defaultEnvironment ??= { ...CoreConstants.CONFIG };

        if (options.reset) {
            this.resetEnvironmentSilently();
        }
        if (options.patchDefault) {
            Object.assign(this.defaultEnvironment, config);
        }

        Object.assign(CoreConstants.CONFIG, config);
        this.announceEnvironment();
    }

    /** Undoes all changes of the configuration. */
    resetEnvironment(): void {
        if (this.defaultEnvironment) {
            this.resetEnvironmentSilently();
            this.announceEnvironment();
        }
    }

    resetEnvironmentSilently(): void {
        if (!this.defaultEnvironment) {
            return;
        }

        for (const name of Object.keys(CoreConstants.CONFIG)) {
            Reflect.deleteProperty(CoreConstants.CONFIG, name);
        }
        Object.assign(CoreConstants.CONFIG, this.defaultEnvironment);
    }

    /** Applies the configuration that a developer has stored in the browser. */
    loadDevelopmentConfig(): void {
        const config = CoreConstants.enableDevTools() && CoreBrowser.getDevelopmentSetting('Config');
        if (!config) {
            return;
        }

        try {
            this.patchEnvironment(JSON.parse(config), { patchDefault: true });
        } catch (error) {
            this.logger.error('The development setting "Config" is no valid JSON', error);
        }
    }

    private announceEnvironment(): void {
        CoreEvents.trigger(CoreConfigProvider.ENVIRONMENT_UPDATED, CoreConstants.CONFIG);
    }
}

export const CoreConfig = makeSingleton(CoreConfigProvider);

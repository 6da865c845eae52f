import { CoreConstants } from '@core/constants';
import { CoreConfig, CoreConfigProvider } from '@core/services/config';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { CorePromisedValue } from '@core/utils/promised-value';
import { CoreDatabaseTable, type TableCachingConfig } from './database-table';
import { CoreDebugDatabaseTable } from './debug-database-table';
import { CoreEagerDatabaseTable } from './eager-database-table';
import { CoreForwardingDatabaseTable, type ForwardedCall } from './forwarding-database-table';
import { CoreLazyDatabaseTable } from './lazy-database-table';

/** How a table answers. The answers are the same. */
export const CoreDatabaseCachingStrategy = {
    /** From memory, which holds the whole table: for small tables that are read often. */
    Eager: 'eager',
    /** It remembers single records for a while: for large tables that are read record by record. */
    Lazy: 'lazy',
    /** From the database, every time: for large records. */
    None: 'none',
} as const;

/**
 * The table object that owners make and keep. The class that answers depends on the owner's choice of caching and on the
 * app's configuration: "databaseOptimizations" for all tables, "databaseTableOptimizations" by name. When that changes,
 * another table takes over. Calls that come meanwhile wait, so that each sees the effect of those before it.
 */
export class CoreDatabaseTableProxy<Row extends object> extends CoreForwardingDatabaseTable<Row> {
    private target = new Target<Row>();
    private environmentObserver?: ListenerHandle;
    private changes: Promise<void> = Promise.resolve();

    override async initialize(): Promise<void> {
        await super.initialize();

        const first = this.getRuntimeConfig().then(config => this.startTarget(config));
        this.changes = first.catch(() => undefined);
        this.environmentObserver = CoreEvents.on(CoreConfigProvider.ENVIRONMENT_UPDATED, () => {
            this.changes = this.changes.then(() => this.updateTarget());
        });

        try {
            await first;
        } catch (error) {
            this.environmentObserver.off();
            this.target.table.reject(error);
            // Maybe nobody has called it yet.
            this.target.table.catch(() => undefined);

            throw error;
        }
    }

    override async destroy(): Promise<void> {
        await super.destroy();
        this.environmentObserver?.off();
        await this.changes;
        await this.target.table.value?.destroy();
    }

    override matchesConfig(config: TableCachingConfig): boolean {
        return (
            super.matchesConfig(config) &&
            !config.debug === !this.config.debug &&
            getConstructor(config) === getConstructor(this.config)
        );
    }

    protected override forward<Result>(
        _operation: string,
        _args: unknown[],
        call: ForwardedCall<Row, Result>,
    ): Promise<Result> {
        return this.target.run(call);
    }

    private async getRuntimeConfig(): Promise<TableCachingConfig> {
        await CoreConfig.ready();
        const { databaseOptimizations, databaseTableOptimizations } = CoreConstants.CONFIG;

        return { ...this.config, ...databaseOptimizations, ...databaseTableOptimizations?.[this.tableName] };
    }

    private async startTarget(config: TableCachingConfig): Promise<void> {
        const table = this.createTable(config);
        await table.initialize();
        this.target.table.resolve(table);
    }

    private createTable(config: TableCachingConfig): CoreDatabaseTable<Row> {
        const Table = getConstructor(config);
        const table = new Table<Row>(config, this.database, this.tableName, this.primaryKeyColumns);

        return config.debug ? new CoreDebugDatabaseTable(table) : table;
    }

    /** Puts another table in place if the configuration asks for one. */
    private async updateTarget(): Promise<void> {
        const config = await this.getRuntimeConfig();
        const previous = this.target;
        const previousTable = await previous.table;

        if (!needsOtherTable(previousTable, config)) {
            return;
        }

        this.target = new Target();
        await previous.finish();
        await previousTable.destroy();

        try {
            await this.startTarget(config);
        } catch (error) {
            CoreLogger.getInstance('CoreDatabaseTableProxy').error(`Caching of ${this.tableName} failed`, error);
            // It needs no preparation that could fail.
            await this.startTarget({ cachingStrategy: CoreDatabaseCachingStrategy.None });
        }
    }
}

/** The table that answers, and the calls that were made while it was the one. */
class Target<Row extends object> {
    readonly table = new CorePromisedValue<CoreDatabaseTable<Row>>();
    private readonly calls = new Set<Promise<unknown>>();

    run<Result>(call: ForwardedCall<Row, Result>): Promise<Result> {
        const result = this.table.then(call);
        const forget = () => this.calls.delete(result);
        this.calls.add(result);
        result.then(forget, forget);

        return result;
    }

    async finish(): Promise<void> {
        await Promise.allSettled(this.calls);
    }
}

function needsOtherTable(table: CoreDatabaseTable<object>, config: TableCachingConfig): boolean {
    const isDebugged = table instanceof CoreDebugDatabaseTable;
    const answering = isDebugged ? table.getTarget() : table;

    return (
        isDebugged !== !!config.debug ||
        Object.getPrototypeOf(answering) !== getConstructor(config).prototype ||
        !answering.matchesConfig(config)
    );
}

function getConstructor({ cachingStrategy }: TableCachingConfig): typeof CoreDatabaseTable {
    switch (cachingStrategy) {
        case CoreDatabaseCachingStrategy.Eager:
            return CoreEagerDatabaseTable;
        case CoreDatabaseCachingStrategy.Lazy:
            return CoreLazyDatabaseTable;
        default:
            return CoreDatabaseTable;
    }
}

/*
 * Writes the name and arguments of each forwarded call to the log before handing the call to the
 * wrapped table; results and failures are not logged. The proxy puts it around its table when the
 * configuration asks for debugging.
 */
import { CoreLogger } from '@core/singletons/logger';
import type { CoreDatabaseTable } from './database-table';
import { CoreForwardingDatabaseTable, type ForwardedCall } from './forwarding-database-table';

/** Writes every call of a table to the log. */
export class CoreDebugDatabaseTable<Row extends object> extends CoreForwardingDatabaseTable<Row> {
    private readonly logger: CoreLogger;

    constructor(private readonly target: CoreDatabaseTable<Row>) {
        // Element access reaches the protected fields, so that both tables share one configuration
        // and key.
        super(target['config'], target['database'], target['tableName'], target['primaryKeyColumns']);
        this.logger = CoreLogger.getInstance(`CoreDatabase[${this.tableName}]`);
    }

    getTarget(): CoreDatabaseTable<Row> {
        return this.target;
    }

    override async initialize(): Promise<void> {
        await super.initialize();
        await this.target.initialize();
    }

    override async destroy(): Promise<void> {
        await super.destroy();
        await this.target.destroy();
    }

    protected override forward<Result>(
        operation: string,
        args: unknown[],
        call: ForwardedCall<Row, Result>,
    ): Promise<Result> {
        this.logger.debug(operation, ...args);

        return call(this.target);
    }
}

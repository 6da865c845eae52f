/*
 * Passes table operations on to another table that a subclass picks. Each override here hands
 * `forward` the operation's name, its arguments and a closure that repeats the same call on a
 * given target. Nothing runs until `forward` calls that closure, so a subclass can first wait,
 * choose between tables or look at the arguments. The promise that `forward` returns goes back to
 * the caller as it is.
 */
import { CoreDatabaseTable, type TableQueryConditions, type TableReducer } from './database-table';

/**
 * The excluded members manage the table itself, so they have no place among the calls passed on.
 * `keyof` sees public members only, which leaves protected ones out too.
 */
type Operation = Exclude<keyof CoreDatabaseTable<object>, 'initialize' | 'destroy' | 'addListener' | 'matchesConfig'>;
type Arguments<Row extends object, Name extends Operation> = Parameters<CoreDatabaseTable<Row>[Name]>;

/** Asks a table what a call asked for. */
export type ForwardedCall<Row extends object, Result> = (target: CoreDatabaseTable<Row>) => Promise<Result>;

/** A table that stands in front of another one, which answers. */
export abstract class CoreForwardingDatabaseTable<Row extends object> extends CoreDatabaseTable<Row> {
    override getMany(...args: Arguments<Row, 'getMany'>): Promise<Row[]> {
        return this.forward('getMany', args, target => target.getMany(...args));
    }

    override getManyWhere(...args: Arguments<Row, 'getManyWhere'>): Promise<Row[]> {
        return this.forward('getManyWhere', args, target => target.getManyWhere(...args));
    }

    override getOne(...args: Arguments<Row, 'getOne'>): Promise<Row> {
        return this.forward('getOne', args, target => target.getOne(...args));
    }

    override getOneByPrimaryKey(...args: Arguments<Row, 'getOneByPrimaryKey'>): Promise<Row> {
        return this.forward('getOneByPrimaryKey', args, target => target.getOneByPrimaryKey(...args));
    }

    /**
     * Spelled out because `Parameters` would turn the method's own type parameter into `unknown`,
     * and the reducer would lose its `Value`.
     */
    override reduce<Value>(reducer: TableReducer<Row, Value>, conditions?: TableQueryConditions<Row>): Promise<Value> {
        return this.forward('reduce', [reducer, conditions], target => target.reduce(reducer, conditions));
    }

    override hasAny(...args: Arguments<Row, 'hasAny'>): Promise<boolean> {
        return this.forward('hasAny', args, target => target.hasAny(...args));
    }

    override hasAnyByPrimaryKey(...args: Arguments<Row, 'hasAnyByPrimaryKey'>): Promise<boolean> {
        return this.forward('hasAnyByPrimaryKey', args, target => target.hasAnyByPrimaryKey(...args));
    }

    override count(...args: Arguments<Row, 'count'>): Promise<number> {
        return this.forward('count', args, target => target.count(...args));
    }

    override insert(...args: Arguments<Row, 'insert'>): Promise<void> {
        return this.forward('insert', args, target => target.insert(...args));
    }

    override insertMany(...args: Arguments<Row, 'insertMany'>): Promise<void> {
        return this.forward('insertMany', args, target => target.insertMany(...args));
    }

    override update(...args: Arguments<Row, 'update'>): Promise<void> {
        return this.forward('update', args, target => target.update(...args));
    }

    override updateWhere(...args: Arguments<Row, 'updateWhere'>): Promise<void> {
        return this.forward('updateWhere', args, target => target.updateWhere(...args));
    }

    override delete(...args: Arguments<Row, 'delete'>): Promise<void> {
        return this.forward('delete', args, target => target.delete(...args));
    }

    override deleteWhere(...args: Arguments<Row, 'deleteWhere'>): Promise<void> {
        return this.forward('deleteWhere', args, target => target.deleteWhere(...args));
    }

    override deleteByPrimaryKey(...args: Arguments<Row, 'deleteByPrimaryKey'>): Promise<void> {
        return this.forward('deleteByPrimaryKey', args, target => target.deleteByPrimaryKey(...args));
    }

    /**
     * For `getOne({ id: 5 })` this gets 'getOne', `[{ id: 5 }]` and the closure. Treat `args` as
     * read-only: most closures spread that same array when they run, so a changed element would
     * reach the target, while `reduce` would ignore it.
     */
    protected abstract forward<Result>(
        operation: Operation,
        args: unknown[],
        call: ForwardedCall<Row, Result>,
    ): Promise<Result>;
}

import type { CoreSite } from '@core/classes/site/site';
import { CoreEvents } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { CorePromisedValue } from '@core/utils/promised-value';

/** Nobody waits longer for one handler. It comes when it has answered. Milliseconds. */
const PATIENCE = 10_000;

/** What teaches the app one more kind of thing. */
export interface DelegateHandler {
    /** Unique name. Sites can switch the handler off by it. */
    name: string;
    /** Whether the handler works on the current site. */
    isEnabled(): boolean | Promise<boolean>;
}

/**
 * Base of the app's extension points: knows all handlers of a kind, and which of them the current site has.
 *
 * Handlers are registered when the app starts. Those that a site's plug-ins bring come after signing in, and go with the session.
 */
export class CoreDelegate<Handler extends DelegateHandler> {
    protected readonly logger: CoreLogger;

    /** All handlers, by key. */
    protected readonly handlers: Record<string, Handler> = Object.create(null);

    /** The handlers that the current site has, by key. */
    protected enabledHandlers: Record<string, Handler> = Object.create(null);

    /** The member of the handlers that is their key. */
    protected readonly handlerNameProperty: string = 'name';

    /** Sites switch a handler off by this text and the handler's name. Without it they can't. */
    protected readonly featurePrefix?: string;

    /** Answers for keys that no enabled handler has. */
    protected readonly defaultHandler?: Handler;

    /** What is known of the handlers in this session. */
    private readonly states = new Map<Handler, boolean>();
    /** The latest test of each handler. What earlier ones find out doesn't count any more. */
    private readonly tests = new Map<Handler, number>();
    private lastTest = 0;
    private newHandlers: Handler[] = [];
    private tried = new CorePromisedValue<void>();

    /** @param listenSiteEvents Whether to follow the current site. Without it the owner calls `updateHandlers`. */
    constructor(
        delegateName: string,
        private readonly listenSiteEvents = true,
    ) {
        this.logger = CoreLogger.getInstance(delegateName);

        if (listenSiteEvents) {
            CoreEvents.on(CoreEvents.LOGIN, () => {
                if (this.tried.isSettled()) {
                    this.tried = new CorePromisedValue();
                }

                return this.updateHandlers();
            });
            CoreEvents.on(CoreEvents.LOGOUT, () => this.clearSiteHandlers());
            CoreEvents.onMultiple([CoreEvents.SITE_UPDATED, CoreEvents.SITE_PLUGINS_LOADED], async ({ siteId }) => {
                if ((await getCurrentSite())?.getId() === siteId) {
                    await this.updateHandlers();
                }
            });
        }
    }

    /** Resolves when it is known which handlers the site of this session has. Before the first session it waits for that. */
    get handlersInitPromise(): Promise<void> {
        return this.tried;
    }

    /** Returns false when there is a handler with this key already: the first one stays. */
    registerHandler(handler: Handler): boolean {
        const key = String(handler[this.handlerNameProperty as keyof Handler]);

        if (this.handlers[key]) {
            this.logger.warn(`Handler '${key}' already registered`);

            return false;
        }

        this.handlers[key] = handler;
        if (this.listenSiteEvents) {
            this.testSoon(handler);
        }

        return true;
    }

    /** Like `registerHandler`, for what only the current site has: other accounts never see it. */
    registerSiteHandler(handler: Handler): boolean {
        const isNew = this.registerHandler(handler);
        if (isNew) {
            CoreEvents.once(CoreEvents.LOGOUT, () => this.removeHandler(handler));
        }

        return isNew;
    }

    /** @param enabled Whether only handlers count that the current site has. */
    hasHandler(key: string, enabled = false): boolean {
        return !!this.getHandler(key, enabled);
    }

    /** Whether any handler is registered. */
    hasHandlers(): boolean {
        return Object.keys(this.handlers).length > 0;
    }

    /** @param enabled Whether only handlers count that the current site has. */
    getHandler(key: string, enabled = false): Handler | undefined {
        return (enabled ? this.enabledHandlers : this.handlers)[key];
    }

    /** The name of the handler with this key, or an empty text. */
    getHandlerName(key: string): string {
        return this.handlers[key]?.name ?? '';
    }

    /** Whether the site has switched the handler off. */
    isFeatureDisabled(handler: Handler, site: CoreSite): boolean {
        return !!this.featurePrefix && site.isFeatureDisabled(this.featurePrefix + handler.name);
    }

    /**
     * Calls a function of the enabled handler with this key, or else of the default handler. Gives nothing when
     * neither has the function.
     */
    executeFunctionOnEnabled<Result = unknown>(
        key: string,
        functionName: keyof Handler & string,
        params: unknown[] = [],
    ): Result | undefined {
        const handler = [this.enabledHandlers[key], this.defaultHandler].find(
            candidate => typeof candidate?.[functionName] === 'function',
        );
        const method = handler?.[functionName] as ((...args: unknown[]) => Result) | undefined;

        return method?.apply(handler, params);
    }

    /** Finds out anew which handlers the current site has. */
    async updateHandlers(): Promise<void> {
        // Or a test of their own would overtake this one, and callers would go on too early.
        this.newHandlers.length = 0;
        await this.test(Object.values(this.handlers));
    }

    async updateHandler(handler: Handler): Promise<void> {
        await this.test([handler]);
    }

    /** Forgets which handlers are enabled. */
    clearSiteHandlers(): void {
        this.states.clear();
        this.tests.clear();
        this.enabledHandlers = Object.create(null);
    }

    /** Runs when it is known of every handler whether the current site has it, and after later changes. */
    protected onHandlersUpdated(): void {
        // For those who derive something from the enabled handlers.
    }

    private removeHandler(handler: Handler): void {
        const key = String(handler[this.handlerNameProperty as keyof Handler]);

        delete this.handlers[key];
        delete this.enabledHandlers[key];
        this.states.delete(handler);
        this.tests.delete(handler);
    }

    /** Handlers mostly come many at once. */
    private testSoon(handler: Handler): void {
        if (!this.newHandlers.length) {
            queueMicrotask(() => void this.test(this.newHandlers.splice(0)));
        }

        this.newHandlers.push(handler);
    }

    private async test(handlers: Handler[]): Promise<void> {
        const test = ++this.lastTest;
        handlers.forEach(handler => this.tests.set(handler, test));

        const isLatest = (handler: Handler): boolean => this.tests.get(handler) === test;
        const site = await getCurrentSite();
        if (!site) {
            return;
        }

        const note = async (states: [Handler, boolean][]): Promise<void> => {
            if ((await getCurrentSite()) === site) {
                this.noteStates(states.filter(([handler]) => isLatest(handler)));
            }
        };
        let timer: ReturnType<typeof setTimeout> | undefined;
        const end = new Promise<void>(resolve => (timer = setTimeout(resolve, PATIENCE)));
        const ask = async (handler: Handler): Promise<[Handler, boolean]> => {
            const answer = this.isEnabled(handler, site);
            const isEnabled = await Promise.race([answer, end]);
            if (isEnabled === undefined) {
                this.logger.warn(`'${handler.name}' takes long to say whether it is enabled`);
                void answer.then(late => (late ? note([[handler, late]]) : undefined));
            }

            return [handler, !!isEnabled];
        };

        const states = await Promise.all(handlers.filter(isLatest).map(ask));
        clearTimeout(timer);
        await note(states);
    }

    private noteStates(states: [Handler, boolean][]): void {
        states.forEach(([handler, state]) => this.states.set(handler, state));

        const enabled = Object.entries(this.handlers).filter(([, handler]) => this.states.get(handler));
        this.enabledHandlers = Object.assign(Object.create(null), Object.fromEntries(enabled));

        if (Object.values(this.handlers).every(handler => this.states.has(handler))) {
            this.onHandlersUpdated();
            this.tried.resolve();
        }
    }

    protected async isEnabled(handler: Handler, site: CoreSite): Promise<boolean> {
        try {
            return !this.isFeatureDisabled(handler, site) && !!(await handler.isEnabled());
        } catch (error) {
            this.logger.error(`Can't tell whether '${handler.name}' is enabled`, error);

            return false;
        }
    }
}

/** The sites service itself loads delegates: were it loaded from here at once, they would come before their base. */
async function getCurrentSite(): Promise<CoreSite | undefined> {
    const { CoreSites } = await import('@core/services/sites');

    return CoreSites.getCurrentSite();
}

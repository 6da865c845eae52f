/** What all delegates have. */
export interface KnownDelegate {
    /**
     * No ordinary value can be passed as never, which makes a delegate with any handler type
     * assignable to this shape. The price is that calling it through this type needs a cast.
     */
    registerHandler(handler: never): boolean;
    hasHandler(name: string, enabled?: boolean): boolean;
    hasHandlers(): boolean;
    getHandler(name: string, enabled?: boolean): object | undefined;
    getHandlerName(name: string): string;
    isFeatureDisabled(handler: never, site: never): boolean;
    executeFunctionOnEnabled(name: string, functionName: never, params?: unknown[]): unknown;
    updateHandlers(): Promise<void>;
    updateHandler(handler: never): Promise<void>;
    clearSiteHandlers(): void;
}

/** What the delegates have whose handlers are shown in an order. */
export interface KnownSortedDelegate extends KnownDelegate {
    getHandlers(): object[];
    getHandlersObservable(): object;
    areHandlersLoaded(): boolean;
}

/** What all services have that send stored work. */
export interface KnownSync {
    /** Milliseconds. */
    syncInterval: number;
    addOngoingSync(id: number | string, promise: Promise<never>, siteId?: string): Promise<unknown>;
    /**
     * Returns undefined directly, not inside a promise, when it has no sync to give, so a plain
     * truth test works without await.
     */
    getOngoingSync(id: number | string, siteId?: string): Promise<unknown> | undefined;
    waitForSync(id: number | string, siteId?: string): Promise<unknown>;
    isSyncNeeded(id: number | string, siteId?: string): Promise<boolean>;
    getSyncTime(id: number | string, siteId?: string): Promise<number>;
    getReadableSyncTime(id: number | string, siteId?: string): Promise<string>;
    setSyncTime(id: number | string, siteId?: string, time?: number): Promise<void>;
    getSyncWarnings(id: number | string, siteId?: string): Promise<string[]>;
    /**
     * The warnings stand before the site, whereas setSyncTime takes the site before the time.
     * Check the position when passing a site id.
     */
    setSyncWarnings(id: number | string, warnings?: string[], siteId?: string): Promise<void>;
}

import {
    APP_INITIALIZER,
    createEnvironmentInjector,
    EnvironmentInjector,
    type EnvironmentProviders,
    inject,
    Injectable,
    InjectionToken,
    type Provider,
    type ProviderToken,
    runInInjectionContext,
} from '@angular/core';
import { makeSingleton } from '../singletons/singletons';

/**
 * Runs when the app registers a feature. It only registers: screens are named by `import()`, and nothing here waits for the
 * network, an account or, unless the first screen needs it, a database.
 */
export function onAppStart(run: () => unknown): Provider {
    return { provide: APP_INITIALIZER, multi: true, useValue: run };
}

/** Loads the features that only people with an account need. Without it, all features are there from the start. */
export const LOAD_FEATURES = new InjectionToken<() => Promise<EnvironmentProviders[]>>('LOAD_FEATURES');

/**
 * Registers the features that only people with an account need, so that the way to the first page stays short.
 *
 * The account's database waits for them: whoever holds an account finds all handlers, tables and routes.
 */
@Injectable({ providedIn: 'root' })
export class CoreFeaturesProvider {
    private readonly load = inject(LOAD_FEATURES, { optional: true });
    private readonly parent = inject(EnvironmentInjector);
    private injector?: EnvironmentInjector;
    private registration?: Promise<unknown>;

    /**
     * Resolves with the injector of the features' own providers, if there are any. Can be repeated: without a connection the
     * code may be missing now, and there later.
     */
    async register(): Promise<EnvironmentInjector | undefined> {
        const features = await this.load?.();

        if (features) {
            await (this.registration ??= this.registerAll(features));
        }

        return this.injector;
    }

    /** What the features registered so far provide under a token. */
    getProvided<Item>(token: InjectionToken<Item[]>): Item[] {
        return [...this.parent.get(token, []), ...(this.injector?.get(token, [], { self: true }) ?? [])];
    }

    /** What a feature provides under a token that holds one thing; nothing without it, or while its code is missing. */
    async find<Item>(token: ProviderToken<Item>): Promise<Item | null> {
        const injector = await this.register().catch(() => undefined);

        return (injector ?? this.parent).get(token, null);
    }

    private registerAll(features: EnvironmentProviders[]): Promise<unknown> {
        const injector = (this.injector = createEnvironmentInjector(features, this.parent));
        const initializers = injector.get(APP_INITIALIZER, [], { self: true });

        return Promise.all(initializers.map(async run => runInInjectionContext(injector, run)));
    }
}

export const CoreFeatures = makeSingleton(CoreFeaturesProvider);

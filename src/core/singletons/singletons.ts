import { type Injector, type ProviderToken, runInInjectionContext } from '@angular/core';

/** Stands in front of a service: every member of the service can be used on it, as soon as the app has its injector. */
export type SingletonProxy<Service> = Service & {
    /** The key under which the injector knows the service. */
    readonly injectionToken: ProviderToken<Service>;
    /** The service itself. */
    readonly instance: Service;
    /** Puts another instance behind the facade. */
    setInstance(instance: Service): void;
};

let singletonsInjector: Injector | undefined;

/** Gives all facades the injector that knows the services. */
export function setSingletonsInjector(injector: Injector): void {
    singletonsInjector = injector;
}

/** Makes the facade of a service. It can be made before the injector exists, but not used. */
export function makeSingleton<Service extends object>(injectionToken: ProviderToken<Service>): SingletonProxy<Service> {
    let instance: Service | undefined;
    /** Whose instance it is: an app that starts anew in the same page brings new services. */
    let owner: Injector | undefined;

    const getInstance = (): Service => {
        if (!instance || (owner && owner !== singletonsInjector)) {
            if (!singletonsInjector) {
                throw new Error("Can't resolve a singleton instance without an injector");
            }

            instance = singletonsInjector.get(injectionToken);
            owner = singletonsInjector;
        }

        return instance;
    };
    const setInstance = (newInstance: Service): void => {
        instance = newInstance;
        owner = singletonsInjector;
    };

    return new Proxy({} as SingletonProxy<Service>, {
        get: (_, member) => {
            if (member === 'injectionToken') {
                return injectionToken;
            }
            if (member === 'setInstance') {
                return setInstance;
            }

            const service = getInstance();
            if (member === 'instance') {
                return service;
            }

            const value: unknown = Reflect.get(service, member);

            return typeof value === 'function' ? value.bind(service) : value;
        },
        set: (_, member, value) => Reflect.set(getInstance(), member, value),
    });
}

/** What stands in front of a service that loads with its first use. All its members give promises. */
type LazyProxy<Service> = Pick<
    Service,
    {
        [Name in keyof Service]: Service[Name] extends (...args: never[]) => Promise<unknown> ? Name : never;
    }[keyof Service]
>;

/** Makes the facade of a service whose code is fetched when somebody needs it. */
export function makeLazySingleton<Service extends object>(load: () => Promise<new () => Service>): LazyProxy<Service> {
    let instance: Promise<Service> | undefined;
    let owner: Injector | undefined;

    const getInstance = (): Promise<Service> => {
        if (!instance || owner !== singletonsInjector) {
            const injector = singletonsInjector;
            if (!injector) {
                throw new Error("Can't resolve a singleton instance without an injector");
            }

            owner = injector;
            instance = load().then(service => runInInjectionContext(injector, () => new service()));
            // Without a connection the code may be missing now, and there later.
            instance.catch(() => (instance = undefined));
        }

        return instance;
    };

    return new Proxy({} as LazyProxy<Service>, {
        get: (_, member) =>
            async function call(...args: unknown[]) {
                const service = await getInstance();
                const method = Reflect.get(service, member) as (...args: unknown[]) => unknown;

                return method.apply(service, args);
            },
    });
}

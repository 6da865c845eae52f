import type { Injector, ProviderToken } from '@angular/core';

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

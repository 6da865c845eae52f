import { SYNC_INTERVAL } from '@core/classes/base-sync';

/** Functions by the names that plug-ins know: another name of the service's own function, or a function that calls the service. */
type KnownFunctions<Service> = Record<
    string,
    (keyof Service & string) | ((service: Service, ...args: never[]) => unknown)
>;

/** A service as plug-ins get it: with these functions in front of its own. */
type Adapted<Service, Functions> = Omit<Service, keyof Functions> & {
    [Name in keyof Functions]: Functions[Name] extends keyof Service
        ? Service[Functions[Name]]
        : Functions[Name] extends (service: Service, ...args: infer Args) => infer Result
          ? (...args: Args) => Result
          : never;
};

/** What plug-ins read of an add-on without waiting for its code. */
const VALUES = { syncInterval: SYNC_INTERVAL };

/** The same functions, which all return promises. */
type Lazy<Service> = {
    [Name in keyof Service]: Name extends keyof typeof VALUES
        ? Service[Name]
        : Service[Name] extends (...args: infer Args) => infer Result
          ? (...args: Args) => Promise<Awaited<Result>>
          : never;
};

/** Puts functions in front of a service that plug-ins know with another name, or with other parameters. */
export function adapt<Service extends object, Functions extends KnownFunctions<Service>>(
    service: Service,
    functions: Functions,
): Adapted<Service, Functions> {
    return new Proxy(service, {
        get(_, member: string) {
            const known = Object.hasOwn(functions, member) ? functions[member] : member;
            if (typeof known === 'function') {
                return (...args: never[]) => known(service, ...args);
            }

            const value: unknown = Reflect.get(service, known);

            return typeof value === 'function' ? value.bind(service) : value;
        },
    }) as unknown as Adapted<Service, Functions>;
}

/** Stands in for services whose code comes with their first use. So all their functions return promises. */
export function lazy<Services extends Record<string, object>>(loaders: {
    [Name in keyof Services]: () => Promise<Services[Name]>;
}): { [Name in keyof Services]: Lazy<Services[Name]> } {
    const services = Object.entries(loaders).map(([name, load]) => [name, makeLazy(name, load)]);

    return Object.fromEntries(services) as { [Name in keyof Services]: Lazy<Services[Name]> };
}

function makeLazy(name: string, load: () => Promise<object>): object {
    const call = async (member: string, args: unknown[]): Promise<unknown> => {
        const service = await load();
        const known: unknown = Reflect.get(service, member);
        if (typeof known !== 'function') {
            throw new TypeError(`${name}.${member} is not a function`);
        }

        return known.apply(service, args) as unknown;
    };

    return new Proxy(VALUES, {
        get(values, member: string) {
            // Awaiting the service itself resolves at once.
            if (member === 'then' || Object.hasOwn(values, member)) {
                return Reflect.get(values, member) as unknown;
            }

            return (...args: unknown[]) => call(member, args);
        },
    });
}

/** Functions by the names that plug-ins know: another name of the service's own function, or a function that calls the service. */
type KnownFunctions<Service> = Record<
    string,
    (keyof Service & string) | ((service: Service, ...args: never[]) => unknown)
>;

/** Puts functions in front of a service that plug-ins know with another name, or with other parameters. */
export function adapt<Service extends object>(service: Service, functions: KnownFunctions<Service>): Service {
    return new Proxy(service, {
        get(_, member: string) {
            const known = Object.hasOwn(functions, member) ? functions[member] : member;
            if (typeof known === 'function') {
                return (...args: never[]) => known(service, ...args);
            }

            const value: unknown = Reflect.get(service, known);

            return typeof value === 'function' ? value.bind(service) : value;
        },
    });
}

/** Stands in for a service whose code comes with its first use. So all its functions return promises. */
export function lazy<Service extends object>(
    load: () => Promise<Service>,
    functions: KnownFunctions<Service> = {},
): object {
    return new Proxy(
        {},
        {
            // Awaiting the service itself resolves at once.
            get: (_, member: string) =>
                member === 'then'
                    ? undefined
                    : async (...args: unknown[]) =>
                          (Reflect.get(adapt(await load(), functions), member) as (...args: unknown[]) => unknown)(
                              ...args,
                          ),
        },
    );
}

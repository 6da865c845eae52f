export class CoreObject {
    /** Names of the object's own members and of those of its classes, methods included. */
    static getAllPropertyNames(obj: object): string[] {
        const names = new Set<string>();

        for (let level = obj; level && level !== Object.prototype; level = Object.getPrototypeOf(level)) {
            Object.getOwnPropertyNames(level).forEach(name => names.add(name));
        }

        return [...names];
    }

    static isEmpty(obj: object): boolean {
        return Object.keys(obj).length === 0;
    }

    static without<T extends object, K extends keyof T>(obj: T, keys: readonly K[]): Omit<T, K> {
        return Object.fromEntries(Object.entries(obj).filter(([key]) => !keys.includes(key as K))) as Omit<T, K>;
    }

    /** Gives a copy without the members that are null or undefined. */
    static withoutEmpty<T extends object>(obj: T): { [K in keyof T]?: NonNullable<T[K]> } {
        return Object.fromEntries(Object.entries(obj).filter(([, value]) => value !== null && value !== undefined)) as {
            [K in keyof T]?: NonNullable<T[K]>;
        };
    }
}

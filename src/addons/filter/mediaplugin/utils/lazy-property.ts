/**
 * Defines a property whose value is worked out when it is first read.
 *
 * @param setter Whether the property can be written. A value that is written first spares working it out.
 */
export function defineLazyProperty<T extends object>(obj: T, key: string, getValue: () => unknown, setter = true): T {
    const store = (value: unknown): void => {
        Object.defineProperty(obj, key, { value, configurable: true, enumerable: true, writable: true });
    };

    return Object.defineProperty(obj, key, {
        configurable: true,
        enumerable: true,
        get: () => {
            const value = getValue();
            store(value);

            return value;
        },
        set: setter ? store : undefined,
    });
}

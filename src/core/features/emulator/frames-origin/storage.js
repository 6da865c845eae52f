// @ts-check

/**
 * Creates substitutes for `localStorage`, `sessionStorage` and cookies. The app stores their values separately for each
 * account and package.
 *
 * @param {[area: string, name: string, value: string][]} values
 * @param {(change: object) => void} save
 */
function provideStorage(values, save) {
    // The limits of browsers, which ignore longer cookies, and drop the oldest if there are too many.
    const COOKIE_LENGTH = 4096;
    const COOKIES = 180;

    /** @param {string} area */
    const getValues = area =>
        new Map(values.filter(([ownArea]) => ownArea === area).map(([, name, value]) => [name, value]));
    const cookies = getValues('cookie');

    return {
        local: createStorage(getValues('local'), (name, value) => save({ value: ['local', name, value] })),
        session: createStorage(getValues('session'), (name, value) => save({ value: ['session', name, value] })),
        cookies: {
            get() {
                const isFresh = (/** @type {string} */ cookie) =>
                    !(Date.parse(cookie.split('; expires=')[1]) <= Date.now());

                return [...cookies.values()]
                    .filter(isFresh)
                    .map(cookie => cookie.split('; expires=')[0])
                    .join('; ');
            },

            /** @param {unknown} text */
            set(text) {
                const [pair, ...attributes] = String(text)
                    .split(';')
                    .map(part => part.trim());
                const getAttribute = (/** @type {string} */ name) =>
                    attributes
                        .find(attribute => attribute.toLowerCase().startsWith(`${name}=`))
                        ?.slice(name.length + 1);
                const age = getAttribute('max-age');
                const end = age ? Date.now() + Number(age) * 1000 : Date.parse(getAttribute('expires') ?? '');
                const name = pair.includes('=') ? pair.slice(0, pair.indexOf('=')).trim() : '';
                const cookie = end ? `${pair}; expires=${new Date(end).toUTCString()}` : pair;

                const remove = (/** @type {string} */ oldName) => {
                    cookies.delete(oldName);
                    save({ value: ['cookie', oldName, null] });
                };

                if (end <= Date.now()) {
                    remove(name);
                } else if (pair.length <= COOKIE_LENGTH && cookies.get(name) !== cookie) {
                    if (!cookies.has(name) && cookies.size >= COOKIES) {
                        remove([...cookies.keys()][0]);
                    }
                    cookies.set(name, cookie);
                    save({ value: ['cookie', name, cookie] });
                }
            },
        },
    };
}

/**
 * @param {Map<string, string>} values
 * @param {(name: string, value: string | null) => void} onChange
 */
function createStorage(values, onChange) {
    /** The quota in characters, about the same as in browsers. */
    const QUOTA = 5_000_000;
    let size = [...values].join('').length;

    const methods = {
        getItem: (/** @type {unknown} */ name) => values.get(String(name)) ?? null,
        key: (/** @type {number} */ index) => [...values.keys()][index] ?? null,
        setItem(/** @type {unknown} */ key, /** @type {unknown} */ content) {
            const [name, value] = [String(key), String(content)];
            const old = values.get(name);
            const newSize = size + value.length - (old === undefined ? -name.length : old.length);
            if (newSize > QUOTA) {
                throw new DOMException('The storage is full.', 'QuotaExceededError');
            }
            if (old !== value) {
                size = newSize;
                values.set(name, value);
                onChange(name, value);
            }
        },
        removeItem(/** @type {unknown} */ key) {
            const name = String(key);
            const old = values.get(name);
            if (old !== undefined) {
                size -= name.length + old.length;
                values.delete(name);
                onChange(name, null);
            }
        },
        clear: () => [...values.keys()].forEach(name => methods.removeItem(name)),
    };

    // Pages also use a storage like a plain object: they assign `localStorage.name = 'text'` and list its keys.
    return new Proxy(Object.create(Storage.prototype), {
        get(target, name) {
            if (name === 'length') {
                return values.size;
            }
            if (typeof name === 'string' && values.has(name) && !(name in methods)) {
                return values.get(name);
            }

            return Reflect.get(methods, name) ?? Reflect.get(target, name);
        },
        set(_, name, value) {
            methods.setItem(name, value);

            return true;
        },
        deleteProperty(_, name) {
            methods.removeItem(name);

            return true;
        },
        has: (target, name) => values.has(String(name)) || name in target,
        ownKeys: () => [...values.keys()],
        getOwnPropertyDescriptor: (_, name) =>
            values.has(String(name))
                ? { value: values.get(String(name)), configurable: true, enumerable: true, writable: true }
                : undefined,
    });
}

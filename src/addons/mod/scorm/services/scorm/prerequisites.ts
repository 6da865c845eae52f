const WORDS = /\d+\*\{|<>|[&|~(){},=]|"[^"]*"|[^\s&|~(){},=<>"]+/g;

const DONE = ['passed', 'completed'];

/**
 * Whether a part of a package may be opened.
 *
 * @param prerequisites Names of other parts, as in `A & (B | ~C) & 2*{D, E, F} & G = "failed"`.
 * @param getStatus Tells how far the user is with a part; nothing for one that doesn't exist.
 */
export function evalPrerequisites(
    prerequisites: string,
    getStatus: (identifier: string) => string | undefined,
): boolean {
    const words = prerequisites.match(WORDS) ?? [];
    let position = 0;
    const take = (...wanted: string[]): boolean => {
        const isThere = wanted.includes(words[position]);
        position += Number(isThere);

        return isThere;
    };

    const readAny = (): boolean => {
        let isMet = readAll();
        while (take('|')) {
            isMet = readAll() || isMet;
        }

        return isMet;
    };
    const readAll = (): boolean => {
        let isMet = readOne();
        while (take('&')) {
            isMet = readOne() && isMet;
        }

        return isMet;
    };
    const readOne = (): boolean => {
        if (take('~')) {
            return !readOne();
        }
        if (take('(')) {
            const isMet = readAny();
            take(')');

            return isMet;
        }

        const word = words[position++];
        if (word?.endsWith('*{')) {
            const met: boolean[] = [];
            do {
                met.push(readAny());
            } while (take(','));
            take('}');

            return met.filter(Boolean).length >= parseInt(word, 10);
        }

        const status = getStatus(word ?? '');
        const isEqual = take('=');
        if (isEqual || take('<>')) {
            const wanted = (words[position++] ?? '').replace(/["\s]/g, '');

            return (status === wanted) === isEqual;
        }

        // Nobody can do what isn't there.
        return status === undefined || DONE.includes(status);
    };

    return !words.length || readAny();
}

/** Questions that travel to the site together. */
const QUESTIONS = 10;

/**
 * How many messages are newer than a time, which no site tells. Each round of questions leaves a tenth of them in doubt.
 *
 * @param getTime Finds the time of a message by how many are newer. 0 where there is none.
 * @param precision By how many the answer may be too low.
 */
export async function countNewer(
    time: number,
    getTime: (count: number) => Promise<number>,
    precision: number,
): Promise<number> {
    let [least, most] = [0, Infinity];

    while (most - least > precision) {
        const counts = Array.from({ length: QUESTIONS }, (_, index) =>
            most === Infinity
                ? Math.max(least, precision) * 2 ** (index + 1)
                : least + Math.round(((most - least) * (index + 1)) / (QUESTIONS + 1)),
        );
        const times = await Promise.all(counts.map(getTime));
        const newer = counts.filter((_, index) => times[index] > time);

        most = counts[newer.length] ?? most;
        least = newer.at(-1) ?? least;
    }

    return least;
}

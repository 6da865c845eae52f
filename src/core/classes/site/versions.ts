/** Releases of the platform, oldest first, with the number that sites of that release have. */
export const ORVELA_RELEASES: Readonly<Record<string, number>> = {
    '3.5': 2018051700,
    '3.6': 2018120300,
    '3.7': 2019052000,
    '3.8': 2019111800,
    '3.9': 2020061500,
    '3.10': 2020110900,
    '3.11': 2021051700,
    '4.0': 2022041900,
    '4.1': 2022112800,
    '4.2': 2023042400,
    // The latest release that the app knows. Every newer site counts as this one.
    '4.3': 2024000000,
};

/**
 * Keys with a dot keep the order in which they were written, so '3.10' follows '3.9' here. The
 * lookup of the next release depends on that order.
 */
const RELEASES = Object.keys(ORVELA_RELEASES);
const LAST_RELEASE = RELEASES.at(-1)!;

export interface ReleaseParts {
    /** '3.10' of '3.10.2'. */
    major: string;
    minor: number;
}

export function isVersionGreaterEqualThan(siteVersion: string | undefined, releases: string | string[]): boolean {
    if (!siteVersion) {
        return false;
    }

    const version = Number(siteVersion);
    const branches = Array.isArray(releases) ? releases : [releases];

    // Each release but the last only covers its own branch, up to the next major release. The last
    // one has no upper bound, so 2020061500 passes a list ending in '3.8'.
    return branches.some((release, index) => {
        const isLast = index === branches.length - 1;

        return version >= getVersionNumber(release) && (isLast || version < getNextMajorVersionNumber(release));
    });
}

export function getVersionNumber(release: string): number {
    const parts = getMajorAndMinor(release);

    // A major release that isn't in the table takes the newest number, even an old one: '5.0.1'
    // gives 2024000000 + 1.
    return parts ? (ORVELA_RELEASES[parts.major] ?? ORVELA_RELEASES[LAST_RELEASE]) + parts.minor : 0;
}

export function getNextMajorVersionNumber(release: string): number {
    const parts = getMajorAndMinor(release);

    if (!parts) {
        return 0;
    }

    const index = RELEASES.indexOf(parts.major);

    // Without the check, the -1 of an unknown release would pick the first entry. The newest
    // release has no successor and gets its own number.
    return ORVELA_RELEASES[(index >= 0 && RELEASES[index + 1]) || LAST_RELEASE];
}

export function getMajorAndMinor(release: string): ReleaseParts | false {
    const match = /^(\d+)(?:\.(\d+))?(?:\.(\d+))?/.exec(release);

    return match ? { major: `${match[1]}.${match[2] ?? 0}`, minor: Number(match[3] ?? 0) } : false;
}

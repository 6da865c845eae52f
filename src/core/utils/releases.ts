/** "4.3.1" of "4.3.1+ (Build: 20240105)". */
export function getReleaseNumber(release: string): string | undefined {
    return release.match(/^\d+(\.\d+)*/)?.[0];
}

/** "4.3" of "4.3.1+ (Build: 20240105)". */
export function getMajorReleaseNumber(release: string): string | undefined {
    const number = getReleaseNumber(release);

    return number && [...number.split('.'), 0].slice(0, 2).join('.');
}

/** A number that grows with the version: 40300 for "4.3.0" and "4.3". */
export function convertVersionName(name: string): number {
    const [major, minor = 0, patch = 0] = name.split('-')[0].split('.').map(Number);

    return (major * 100 + minor) * 100 + patch;
}

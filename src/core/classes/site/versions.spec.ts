/*
 * Checks how release names turn into numbers and how site versions compare with them. The first
 * table runs each release through the parser and both number lookups, the second tests the
 * comparison built on top of them. Names that don't start with a digit must give false and 0.
 */
import { getMajorAndMinor, getNextMajorVersionNumber, getVersionNumber, isVersionGreaterEqualThan } from './versions';

describe('versions of a site', () => {
    it.each([
        ['4', { major: '4.0', minor: 0 }, 2022041900, 2022112800],
        ['3.10.2+ (Build: 1)', { major: '3.10', minor: 2 }, 2020110902, 2021051700],
        ['3.7.1', { major: '3.7', minor: 1 }, 2019052001, 2019111800],
        ['4.3', { major: '4.3', minor: 0 }, 2024000000, 2024000000],
        ['5.0.1', { major: '5.0', minor: 1 }, 2024000001, 2024000000],
        ['3.4', { major: '3.4', minor: 0 }, 2024000000, 2024000000],
        ['', false, 0, 0],
        [' 3.7', false, 0, 0],
        ['v3.7', false, 0, 0],
    ])('reads the release "%s"', (release, parts, number, next) => {
        expect(getMajorAndMinor(release)).toEqual(parts);
        expect(getVersionNumber(release)).toBe(number);
        expect(getNextMajorVersionNumber(release)).toBe(next);
    });

    // With this list, 2019052000 fails: it is no longer below 3.7's own number, which ends the
    // 3.6.5 branch, and it is one short of the 2019052001 that 3.7.1 asks for.
    const LIST = ['3.6.5', '3.7.1', '3.8'];

    it.each([
        ['2019052000', '3.7', true],
        ['2019052000', '3.7.1', false],
        ['2019052000', LIST, false],
        ['2019052001.04', LIST, true],
        ['2018120306', LIST, true],
        ['2018120304', LIST, false],
        ['2020061500', LIST, true],
        ['2020061500', [], false],
        ['2020061500', 'unreadable', true],
        ['unreadable', '3.5', false],
        ['', 'unreadable', false],
        [undefined, '3.5', false],
    ])('compares the version %s with %s', (version, releases, result) => {
        expect(isVersionGreaterEqualThan(version, releases)).toBe(result);
    });
});

import type { KnownActivities } from './activities';
import type { KnownAddons } from './addons';
import type { KnownApp } from './app';
import type { KnownCourses } from './courses';
import type { KnownFiles } from './files';
import type { KnownPeople } from './people';
import type { KnownSites } from './sites';
import type { KnownUtils } from './utils';

/**
 * The services that plug-ins call, with the functions that they know. Plug-ins of sites rely on them, so a function may gain
 * optional parameters here, but nothing else changes.
 */
export type KnownServices = KnownActivities &
    KnownAddons &
    KnownApp &
    KnownCourses &
    KnownFiles &
    KnownPeople &
    KnownSites &
    KnownUtils;

type Difference<Known, Real> = Known extends (...args: infer KnownArgs) => infer KnownResult
    ? Real extends (...args: infer RealArgs) => infer RealResult
        ? KnownArgs extends RealArgs
            ? RealResult extends KnownResult
                ? never
                : 'returns something else'
            : 'takes other parameters'
        : 'is no function'
    : Real extends Known
      ? never
      : 'is something else';

type ServiceDifferences<Service extends string, Known, Real> = {
    [Name in keyof Known & string]: `${Service}.${Name} ${Name extends keyof Real
        ? Difference<Known[Name], Real[Name]>
        : 'is missing'}`;
}[keyof Known & string];

/** Names each function that plug-ins know and don't get as they know it, and says what is wrong. */
type AllDifferences<Known, Real> = {
    [Name in keyof Known & string]: Name extends keyof Real
        ? ServiceDifferences<Name, Known[Name], Real[Name]>
        : `${Name} is missing`;
}[keyof Known & string];

// The template has the compiler list them in its message.
export type Differences<Real> = [AllDifferences<KnownServices, Real>] extends [never]
    ? 'none'
    : `${AllDifferences<KnownServices, Real>}!`;

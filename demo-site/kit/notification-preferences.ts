/*
 * Builds the answer that tells a user which processors deliver which kinds of notifications. The
 * list of processors is made once per call and used twice, for the overview at the top and under
 * every kind, so both name the same ones in the same order. Whether a processor is ticked is read
 * from the user's stored preferences, and the major number of the site's release decides in which
 * form it is sent.
 */
import { PUSH_PROCESSOR } from '../../src/core/site-protocol/notifications';
import { LETTER_PROCESSOR, PROCESSORS } from '../content/notifications';
import type { Call } from './call';
import { bool, int, list, record, text } from './types';

interface Kinds {
    name: string;
    kinds: { key: string; name: string; locked?: boolean }[];
}

/**
 * Optional because describePreferences sends either the two states or `enabled`, never both.
 */
const state = record({ name: text(), displayname: text(), checked: bool() }).optional();

export const preferencesFields = {
    userid: int(),
    disableall: int(),
    processors: list({ displayname: text(), name: text(), hassettings: bool(), userconfigured: int() }),
    components: list({
        displayname: text(),
        notifications: list({
            displayname: text(),
            preferencekey: text(),
            processors: list({
                displayname: text(),
                name: text(),
                locked: bool(),
                lockedmessage: text().optional(),
                userconfigured: int(),
                enabled: bool().optional(),
                loggedin: state,
                loggedoff: state,
            }),
        }),
    }),
};

/** How the caller hears of some kinds of news. */
export function describePreferences({ site, user }: Call, components: Kinds[]) {
    // Older sites tell people who are on the site from those who aren't.
    const hasStates = Number(site.settings.release.split('.')[0]) < 4;
    // A preference is a list of processor names joined by commas. If none is stored, popup and
    // airnotifier count as chosen and other processors don't. Splitting first makes the comparison
    // one of whole names, not of parts of them.
    const isChosen = (preference: string, processor: string): boolean =>
        (user.preferences[preference] ?? 'popup,airnotifier').split(',').includes(processor);
    // Spreading false adds nothing, so a site without plug-ins lacks the processors of
    // LETTER_PROCESSOR.
    const processors = Object.entries({ ...PROCESSORS, ...(site.hasPlugins && LETTER_PROCESSOR) });
    // The state is part of the name of the preference: key `x` with `loggedin` is looked up as
    // `x_loggedin`.
    const describeState = (key: string, name: string, displayname: string, processor: string) => ({
        name,
        displayname,
        checked: isChosen(`${key}_${name}`, processor),
    });

    // Release 3.11 has major number 3 and gets `loggedin` and `loggedoff`; release 4.1 gets
    // `enabled`, read from the preference ending in `_enabled`. A locked kind gains a message, but
    // its ticks still follow the stored preferences.
    return {
        userid: user.id,
        disableall: Number(!!user.emailstop),
        processors: processors.map(([name, displayname]) => ({
            displayname,
            name,
            hassettings: name === PUSH_PROCESSOR || name in LETTER_PROCESSOR,
            userconfigured: 1,
        })),
        components: components.map(({ name, kinds }) => ({
            displayname: name,
            notifications: kinds.map(({ key, name, locked }) => ({
                displayname: name,
                preferencekey: key,
                processors: processors.map(([processor, displayname]) => ({
                    displayname,
                    name: processor,
                    locked: !!locked,
                    ...(locked && { lockedmessage: 'Always sent' }),
                    userconfigured: 1,
                    ...(hasStates
                        ? {
                              loggedin: describeState(key, 'loggedin', 'Online', processor),
                              loggedoff: describeState(key, 'loggedoff', 'Offline', processor),
                          }
                        : { enabled: isChosen(`${key}_enabled`, processor) }),
                })),
            })),
        })),
    };
}

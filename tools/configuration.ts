import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { AppConfiguration } from '../src/core/constants';
import { ROOT } from './files';

/** What `src/assets/config.json` sets. Only a build reads it. */
export type PackagedConfiguration = AppConfiguration & {
    /** The app's own address. Course content talks to no other page. */
    apporigin: string;
    accentcolor?: string;
};

export function readConfiguration(root = ROOT): PackagedConfiguration {
    return JSON.parse(readFileSync(join(root, 'src/assets/config.json'), 'utf8')).config;
}

/** What can't work with these settings, so that whoever builds the app learns of it, and not its users. */
export function findMistakes(config: PackagedConfiguration): string[] {
    const { appname, sites, apporigin, framesorigin, privacypolicy, languages, default_lang, accentcolor } = config;
    const mistakes = [
        appname.trim() ? '' : 'appname: the app needs a name.',
        isOrigin(framesorigin)
            ? ''
            : `framesorigin: "${framesorigin}" is no address such as "https://frames.school.example", without a path or a slash at its end.`,
        !isOrigin(framesorigin) || isNeighbour(apporigin, framesorigin)
            ? ''
            : `apporigin: "${apporigin}" is not the address of the app, such as "https://app.school.example". It must be another name of the same site as "${framesorigin}".`,
        default_lang in languages ? '' : `default_lang: "${default_lang}" is not among the languages.`,
        !accentcolor || /^#([\da-f]{3}|[\da-f]{6})$/i.test(accentcolor)
            ? ''
            : `accentcolor: "${accentcolor}" is no colour such as "#a11d33".`,
        !privacypolicy || isWebAddress(privacypolicy) ? '' : `privacypolicy: "${privacypolicy}" is no address.`,
        ...sites.map(({ url }) => (isWebAddress(url) ? '' : `sites: "${url}" is no address.`)),
    ];

    return mistakes.filter(Boolean);
}

/** Whether the second address can serve the frames of an app at the first: browsers keep things for frames of the same site only. */
function isNeighbour(apporigin: string, framesorigin: string): boolean {
    const getSite = (address: string): string => new URL(address).hostname.split('.').slice(-2).join('.');

    return isOrigin(apporigin) && apporigin !== framesorigin && getSite(apporigin) === getSite(framesorigin);
}

function isOrigin(address: string): boolean {
    return isWebAddress(address) && new URL(address).origin === address;
}

function isWebAddress(address: string): boolean {
    return URL.canParse(address) && /^https?:$/.test(new URL(address).protocol);
}

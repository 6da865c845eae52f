import type { StoredFile } from '../content/files';
import type { User } from '../content/people';
import type { Site } from '../site';
import { getAreaUrl, getFileUrl } from './file-urls';

/** Settings that travel beside the parameters of a call. */
export interface CallSettings {
    lang: string;
    /** Whether the site applies its text filters, or leaves that to the app. */
    filter: boolean;
    /** Whether texts get the addresses of their files, or keep the placeholder. */
    fileurl: boolean;
}

export const FILE_PLACEHOLDER = '@@PLUGINFILE@@';

/** One call in progress: who asks, and how texts have to look. */
export class GuestCall {
    constructor(
        readonly site: Site,
        readonly settings: CallSettings,
        readonly user?: User,
    ) {}

    /**
     * A text of the site as it leaves it: with the language that was asked for, and with addresses in place of the
     * placeholder "@@PLUGINFILE@@". `area` is where the text's files are, such as "2000012/mod_page/intro".
     */
    html(text: string, area?: string): string {
        const filtered = this.settings.filter ? chooseLanguage(text, this.settings.lang) : text;

        return area && this.settings.fileurl
            ? filtered.replaceAll(FILE_PLACEHOLDER, getAreaUrl(this.site, area, 'webservice/pluginfile.php'))
            : filtered;
    }

    /** A name or title, in which sites leave no ampersand as it was typed. */
    name(text: string): string {
        return this.html(text).replace(/&(?!#?\w+;)/g, '&amp;');
    }

    /** The address to download a file from. */
    fileUrl(file: StoredFile, parameters?: string): string {
        return getFileUrl(this.site, file, 'webservice/pluginfile.php', parameters);
    }
}

/** A call of somebody who is signed in. */
export class Call extends GuestCall {
    constructor(
        site: Site,
        settings: CallSettings,
        override readonly user: User,
    ) {
        super(site, settings, user);
    }
}

/** Of texts written in several languages, side by side, keeps the one asked for, else the first. */
export function chooseLanguage(text: string, lang: string): string {
    const version = /<span(?=[^>]*\bclass="multilang")[^>]*\blang="([^"]+)"[^>]*>(.*?)<\/span>/gis;
    const group = new RegExp(`(?:${version.source}\\s*){2,}`, 'gis');

    return text.replace(group, found => {
        const versions = [...found.matchAll(version)];

        return (versions.find(([, code]) => code === lang) ?? versions[0])[2];
    });
}

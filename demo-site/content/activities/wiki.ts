import { type Activity, defineActivityType } from '../../kit/activities';
import { defineTable } from '../../kit/table';

/** Pages that people write together. With groups, each has its own. */
export interface Wiki extends Activity {
    firstpagetitle: string;
    /** Everybody writes alone. */
    isIndividual?: boolean;
}

/** A part of a wiki. It is there from its first page on. */
export interface Subwiki {
    id: number;
    wiki: number;
    group: number;
    user: number;
}

export interface WikiPage {
    id: number;
    subwiki: number;
    title: string;
    /** HTML. "[[Title]]" leads to another page. */
    content: string;
    version: number;
    modified: number;
    user: number;
    tags?: string[];
    /** Who is writing it, and until when nobody else may. */
    lock?: { user: number; until: number };
}

/** A page that is there from the start, with the part that it belongs to. */
export type FirstWikiPage = Omit<WikiPage, 'id' | 'subwiki' | 'version'> & Partial<Omit<Subwiki, 'id'>>;

const sources: (() => FirstWikiPage[])[] = [];

export function addWikiPages(source: () => FirstWikiPage[]): void {
    sources.push(source);
}

const getFirstPages = (): FirstWikiPage[] => sources.flatMap(source => source());

const getKey = ({ wiki = 0, group = 0, user = 0 }: Partial<Omit<Subwiki, 'id'>>): string => [wiki, group, user].join();

/** The parts that have a page from the start. Those of single people have their author's. */
function getFirstSubwikis(): Subwiki[] {
    const keys = [...new Set(getFirstPages().map(getPlace).map(getKey))];

    return keys.map((key, index) => {
        const [wiki, group, user] = key.split(',').map(Number);

        return { id: index + 1, wiki, group, user };
    });
}

const individual = new Set<number>();

/** Says that everybody has a wiki of their own, for the pages above. */
export const markIndividual = (wiki: number): void => void individual.add(wiki);

const getPlace = ({ wiki = 0, group = 0, user }: FirstWikiPage): Omit<Subwiki, 'id'> => ({
    wiki,
    group,
    user: individual.has(wiki) ? user : 0,
});

export const subwikis = defineTable<Subwiki>('wiki_subwikis', getFirstSubwikis);

export const wikiPages = defineTable<WikiPage>('wiki_pages', () => {
    const keys = getFirstSubwikis().map(getKey);

    return getFirstPages().map((page, index) => ({
        ...page,
        id: index + 1,
        subwiki: keys.indexOf(getKey(getPlace(page))) + 1,
        version: 1,
    }));
});

export const wikis = defineActivityType<Wiki>('wiki', {
    plural: 'Wikis',
    updates: (wiki, _user, since, site) => {
        const parts = site.rows(subwikis).where({ wiki: wiki.id });
        const changed = site
            .rows(wikiPages)
            .all.filter(({ subwiki, modified }) => modified > since && parts.some(({ id }) => id === subwiki));

        return changed.length ? [{ name: 'pages', itemids: changed.map(({ id }) => id) }] : [];
    },
});

import { after } from 'node:test';
import { SITES, startSite, type RunningSite } from './server';
import type { SiteSettings } from './site';

export type Answer = Record<string, never> & { errorcode?: string; debuginfo?: string };

export interface TestSite {
    site: RunningSite;
    token: string;
    /** Posts a form and reads the answer as JSON. */
    post(path: string, fields: Record<string, string>): Promise<Answer>;
    /** Calls a function with the token of the account. */
    call(name: string, parameters?: Record<string, string | number>): Promise<Answer>;
}

/** Starts a demo site for a test file and signs in. */
export async function useSite(username = 'student', settings: SiteSettings = SITES.college): Promise<TestSite> {
    const site = await startSite(settings);
    after(() => site.stop());

    const post: TestSite['post'] = async (path, fields) => {
        const response = await fetch(site.url + path, { method: 'POST', body: new URLSearchParams(fields) });

        return (await response.json()) as Answer;
    };
    const token = site.sessions.getToken(site.users.first({ username })!);

    return {
        site,
        token,
        post,
        call: (name, parameters = {}) =>
            post('/webservice/rest/server.php?orvelawsrestformat=json', {
                ...Object.fromEntries(Object.entries(parameters).map(([key, value]) => [key, String(value)])),
                wsfunction: name,
                wstoken: token,
            }),
    };
}

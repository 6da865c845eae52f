import { H5P_MESSAGE_ACTIONS, H5P_MESSAGE_CONTEXT, H5P_STATE_ID } from '@core/site-protocol/h5p';
import type { H5PPageContent } from './content-page';
import type { H5PDisplayOptions } from './types';

/** By this, the app asks a content to pause, and hears when it has. */
export const PAUSE = 'h5p-pause';

/** What a content answers, and says by itself when it is closed. */
export interface PausedContent {
    isPaused: true;

    /** Where the user is in it, in JSON. */
    state?: string;
}

/** What a content has to know each time that it is played. */
export interface H5PPlay {
    displayOptions: H5PDisplayOptions;
    siteUrl: string;
    user: { id: number; name: string };

    /** The player's own words, by their names. */
    texts: Record<string, string>;

    /** Without it nobody wants to know what the user does. */
    tracking?: H5PTracking;

    /** In which the content was left, in JSON. */
    state?: string;
}

export interface H5PTracking {
    /** Names the activity in what is sent to the site. */
    trackingUrl: string;
    component: string;

    /** Who is playing, as the site knows him. */
    agent: object;

    /** Seconds between two states that are saved. 0 where the site keeps none. */
    saveFreq: number;
}

/** What a player tells the app. */
export interface H5PTrackingMessage {
    context: string;
    action: string;
    component: string;
    statements?: XAPIStatement[];
    activityId?: string;
    stateId?: string;
    stateData?: string;
}

export interface XAPIStatement {
    actor?: object;
    verb?: { id?: string };
    object?: { id?: string };
    result?: { score?: { raw?: number; max?: number }; completion?: boolean; success?: boolean };
    context?: { contextActivities?: { parent?: unknown[] } };
}

interface XAPIData {
    statement?: XAPIStatement;
    children?: XAPIData[];
}

/** A part of the content, as its library makes it. */
interface H5PInstance {
    getCurrentState?(): unknown;
    getXAPIData?(): XAPIData | undefined;
}

interface XAPIEvent {
    getVerb(): string;
    data: { statement: XAPIStatement };
}

/** The window of a content's page, with what the player's scripts add to it. */
export interface H5PWindow extends Window {
    H5PIntegration?: object;
    H5P: {
        instances: H5PInstance[];
        externalDispatcher: { on(type: 'xAPI', listener: (this: H5PInstance, event: XAPIEvent) => void): void };
        getUserData(
            contentId: number,
            name: string,
            done: (error: unknown, data?: unknown) => void,
            subContentId?: number,
        ): void;
        setUserData(contentId: number, name: string, data: unknown, options?: { subContentId?: number }): void;
        deleteUserData(contentId: number, name: string, subContentId?: number): void;
    };
}

/** Stands beside the page of a content: tells it what to play, and hands on what comes of it. */
export class PlayedContent {
    /** The state that needn't be saved: the last one, or that of an attempt that is over. */
    private knownState?: string;
    private page?: H5PWindow;

    constructor(
        private readonly play: H5PPlay,
        private readonly save: (message: H5PTrackingMessage) => void,
        private readonly post: (message: PausedContent) => void,
    ) {}

    /** Before the player's scripts. */
    prepare(page: H5PWindow, { id, folder, ...content }: H5PPageContent): void {
        const { displayOptions, siteUrl, user, texts, tracking } = this.play;
        const url = new URL('../..', page.document.baseURI).href.replace(/\/$/, '');

        page.H5PIntegration = {
            url,
            baseUrl: url,
            urlLibraries: `${url}/libraries`,
            siteUrl,
            user,
            l10n: { H5P: texts },
            saveFreq: tracking?.saveFreq || false,
            postUserStatistics: false,
            hubIsEnabled: false,
            reportingIsEnabled: false,
            crossorigin: null,
            libraryConfig: null,
            pluginCacheBuster: '',
            ajax: { contentUserData: '' },
            core: { styles: [], scripts: [] },
            contents: {
                [`cid-${id}`]: {
                    ...content,
                    displayOptions,
                    url: tracking?.trackingUrl ?? siteUrl,
                    contentUrl: `${url}/contents/${encodeURIComponent(folder)}`,
                },
            },
        };
    }

    /** After them, and before the content begins. */
    watch(page: H5PWindow): void {
        const { H5P } = page;
        this.page = page;
        // eslint-disable-next-line @typescript-eslint/no-this-alias -- The listener's own `this` is a part of the content.
        const played = this;

        H5P.getUserData = (_id, name, done, subContentId) =>
            done(undefined, name === H5P_STATE_ID && !subContentId ? parse(this.play.state) : undefined);
        H5P.setUserData = (_id, name, data, options) => {
            if (name === H5P_STATE_ID && !options?.subContentId) {
                this.saveState(data);
            }
        };
        H5P.deleteUserData = (_id, name, subContentId) => {
            if (name === H5P_STATE_ID && !subContentId) {
                this.tell({ action: H5P_MESSAGE_ACTIONS.DELETE_STATE });
            }
        };

        // The content begins with the document. As long as nobody does anything, there is nothing to save: another device may
        // have gone on meanwhile.
        page.document.addEventListener('DOMContentLoaded', () => page.setTimeout(() => this.rememberState()));
        page.addEventListener('beforeunload', () => this.pause());

        H5P.externalDispatcher.on('xAPI', function (event) {
            const { statement } = event.data;
            const isPart = !!statement.context?.contextActivities?.parent;
            if (isPart || !['completed', 'answered'].includes(event.getVerb())) {
                return;
            }

            const parts = listStatements(this.getXAPIData?.()?.children);
            played.tell({ action: H5P_MESSAGE_ACTIONS.POST_STATEMENTS, statements: [statement, ...parts] });
            played.tell({ action: H5P_MESSAGE_ACTIONS.DELETE_STATE });
            // Whoever comes back begins anew, unless something has changed since.
            page.setTimeout(() => played.rememberState());
        });
    }

    /** Whoever looks away may not come back: keeps the state, and ends what sounds. */
    pause(): void {
        const state = this.readState();

        this.page?.document.querySelectorAll<HTMLMediaElement>('audio, video').forEach(media => media.pause());
        if (state !== undefined) {
            this.saveState(state);
        }
        // Comes after what was saved.
        this.post({ isPaused: true, state: JSON.stringify(state) });
    }

    private readState(): unknown {
        return this.page?.H5P.instances[0]?.getCurrentState?.();
    }

    private rememberState(): void {
        this.knownState = JSON.stringify(this.readState());
    }

    private saveState(data: unknown): void {
        const state = JSON.stringify(data);

        if (this.play.tracking?.saveFreq && state !== this.knownState) {
            this.knownState = state;
            this.tell({ action: H5P_MESSAGE_ACTIONS.POST_STATE, stateData: JSON.stringify({ h5p: state }) });
        }
    }

    private tell(message: Pick<H5PTrackingMessage, 'action' | 'statements' | 'stateData'>): void {
        const { tracking } = this.play;
        if (!tracking) {
            return;
        }

        const { component, trackingUrl, agent } = tracking;
        const { statements } = message;
        this.save({
            ...message,
            context: H5P_MESSAGE_CONTEXT,
            component,
            ...(statements
                ? { statements: statements.map(statement => ({ ...statement, actor: agent })) }
                : { activityId: trackingUrl, stateId: H5P_STATE_ID }),
        });
    }
}

const listStatements = (parts: XAPIData[] = []): XAPIStatement[] =>
    parts.flatMap(({ statement, children }) => [...(statement ? [statement] : []), ...listStatements(children)]);

function parse(json?: string): unknown {
    try {
        // Players take nothing at all for a content that has changed.
        return (json && (JSON.parse(json) as unknown)) || undefined;
    } catch {
        return undefined;
    }
}

import type { ProgramResult } from '@core/services/framed-pages';
import { CoreOutboxJob } from '@core/services/outbox-job';
import { CoreEvents } from '@core/singletons/events';
import type { ScoTracks } from '../classes/data-model-12';
import type { ScormAttemptRow } from './database/offline';
import { AddonModScormProvider } from './scorm';
import { openOnDevice } from './scorm-helper';
import { AddonModScormOffline } from './scorm-offline';
import type { ScormTrack } from './types';

/** What the saved tracks belong to. The attempt may have got another number since. */
export interface AboutTracks extends Pick<ScormAttemptRow, 'scormid' | 'courseid' | 'attempt' | 'timecreated'> {
    cmId: number;

    /** The part that the app opened in the frame. Missing in results that an older version of the app left over. */
    scoId?: number;
    isForcedComplete: boolean;
}

declare module '@core/singletons/events' {
    interface CoreEventsData {
        addon_mod_scorm_tracks_kept: { siteId: string; scormId: number } & Pick<ScoTracks, 'scoId' | 'go'>;
    }
}

/** Attempts of which nothing more is kept, by the times at which they came onto the device. */
const outdated = new Set<number>();

/** Has what a package still says passed over: somebody has gone on with the attempt elsewhere. */
export const stopKeeping = ({ timecreated }: Pick<ScormAttemptRow, 'timecreated'>): void =>
    void outdated.add(timecreated);

/** One after the other, so that nothing old takes the place of something newer. */
let keeping: Promise<unknown> = Promise.resolve();

/** Puts what a package has saved on the device. */
export function keepTracks(result: ProgramResult<ScoTracks, AboutTracks>): Promise<void> {
    const isKept = keeping.then(() => keep(result));
    keeping = isKept.catch(() => undefined);

    return isKept;
}

async function keep({ siteId, about, data }: ProgramResult<ScoTracks, AboutTracks>): Promise<void> {
    const { scormid, courseid, cmId, scoId = Number(data.scoId), isForcedComplete } = about;
    // The package's pages can forge the data, and name a part of another activity in it.
    if (data.scoId !== scoId || outdated.has(about.timecreated)) {
        return;
    }

    const tracks = readTracks(data.tracks);

    if (tracks.length) {
        const attempts = await AddonModScormOffline.getAttempts(scormid, siteId);
        const attempt =
            attempts.find(({ timecreated }) => timecreated === about.timecreated) ??
            // The app ended while the package was open, and the site had all that was known then.
            (await openOnDevice({ id: scormid, course: courseid, coursemodule: cmId }, about.attempt, false, siteId));

        await AddonModScormOffline.saveTracks(attempt, scoId, tracks, isForcedComplete, siteId);
        CoreOutboxJob.sendSoon();
    }
    CoreEvents.trigger(AddonModScormProvider.TRACKS_KEPT, { scormId: scormid, scoId, go: data.go }, siteId);
}

/** The pages of a package reach their program, and could hand over anything in its name. */
function readTracks(tracks: unknown): ScormTrack[] {
    return (Array.isArray(tracks) ? tracks : [])
        .filter((track?: Partial<ScormTrack>) => String(track?.element).startsWith('cmi.'))
        .map(({ element, value }: ScormTrack) => ({ element: String(element), value: String(value) }));
}

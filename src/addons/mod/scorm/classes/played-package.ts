import { ReadingStrategy } from '@core/classes/site/types';
import type { PageProgram } from '@core/services/framed-pages';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreAttemptSession } from '@core/features/attempts/classes/session';
import { CoreDomUtils } from '@core/services/utils/dom';
import { SCORM_FORCED_ATTEMPTS, SCORM_MODES, SCORM_START_TIME } from '@core/site-protocol/scorm';
import { CoreEvents } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { getErrorMessageFromError } from '@core/utils/error-texts';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { ignoreRefusal } from '@core/utils/site-refusals';
import { SCORM_COMPONENT } from '../component';
import type { ScormAttemptRow } from '../services/database/offline';
import { type AboutTracks, stopKeeping } from '../services/keep-tracks';
import { AddonModScorm, type ScormOptions } from '../services/scorm';
import { countAttemptsLeft, determineAttemptAndMode, getShownAttempt } from '../services/scorm/attempts';
import { getScormGradeMethod } from '../services/scorm/grades';
import { createToc, getStatus, isStatusIncomplete } from '../services/scorm/toc';
import { determineAttemptToContinue, openOnDevice, readDefaults } from '../services/scorm-helper';
import { AddonModScormOffline } from '../services/scorm-offline';
import { AddonModScormSync } from '../services/scorm-sync';
import type { ScormAccessInfo, ScormAttemptUserData, ScormRecord, ScormSco, ScormTocEntry } from '../services/types';
import { fromSiteForm, type ScoRuntimeData } from './data-model-12';

/** What somebody wants to do with a package. */
export interface PlayWish {
    /** One of `SCORM_MODES`. */
    mode: string;
    newAttempt: boolean;
    organization: string;

    /** The last attempt when this was wished. One that follows it has been begun since, by the same wish. */
    after?: number;

    /** Whether a link or a typed address led here. Anybody can write one, so it begins no attempt unasked. */
    isLinked?: boolean;
}

/**
 * A package that is open. What its parts save is on the device first, so the attempt is brought there before the first page;
 * the site gets everything as soon as it can.
 */
export class PlayedPackage {
    scorm!: ScormRecord;
    attempt = 0;
    isNew = false;

    /** The number of the attempt, if it isn't the user's last one. */
    attemptToContinue?: number;
    mode: string = SCORM_MODES.NORMAL;

    private readonly session: CoreAttemptSession;
    private row?: ScormAttemptRow;

    /** The parts that were opened in a preview: they open those that follow. */
    private readonly previewed = new Set<number>();
    private isOnDevice = false;

    /** Whether the attempt was brought onto the device for this visit alone. */
    private isUntouched = false;

    /**
     * Whether the site gets what is saved at once. Attempts that have waited have to find their place there first, unless the site
     * knows the one that is open: then its reader decides about what was done elsewhere.
     */
    private isSentAtOnce = false;
    private sending?: Promise<void>;
    private isMoreToSend = false;

    /** @param restart Opens the package again where its reader has stopped elsewhere. */
    constructor(
        private readonly courseId: number,
        private readonly cmId: number,
        readonly siteId: string,
        private readonly wish: PlayWish,
        private readonly restart: () => void,
    ) {
        this.session = new CoreAttemptSession(siteId);
    }

    get isClosed(): boolean {
        return this.session.isClosed;
    }

    /** Why nothing counts here, as a language key. */
    get notice(): string | undefined {
        if (this.mode === SCORM_MODES.REVIEW) {
            return 'addon.mod_scorm.reviewmode';
        }

        return this.mode === SCORM_MODES.BROWSE || !this.row ? 'addon.mod_scorm.browsemode' : undefined;
    }

    private get options(): ScormOptions {
        return { cmId: this.cmId, siteId: this.siteId, offline: this.isOnDevice };
    }

    /** Finds the attempt to go on with, or begins one. Resolves with false when the user declines a new attempt. */
    async begin(): Promise<boolean> {
        const { session, siteId, wish } = this;
        const scorm = await session.whileOpen(AddonModScorm.getActivity(this.courseId, this.cmId, { siteId }));
        this.scorm = scorm;
        await session.begin(SCORM_COMPONENT, scorm.id, AddonModScormSync.instance);

        // The user may have gone on with it elsewhere.
        const fresh = { ...this.options, readingStrategy: ReadingStrategy.PREFER_NETWORK };
        const [attempts, access] = await session.whileOpen(
            Promise.all([
                AddonModScorm.getAttemptCount(scorm.id, fresh),
                // Who may not save learns it from the site.
                ignoreErrors(AddonModScorm.getAccessInformation(scorm.id, this.options), {} as ScormAccessInfo),
            ]),
        );
        const last = await session.whileOpen(determineAttemptToContinue(scorm, attempts, fresh));
        const isIncomplete =
            last.num > 0 &&
            (await session.whileOpen(
                AddonModScorm.isAttemptIncomplete(scorm.id, last.num, { ...this.options, offline: last.offline }),
            ));
        const isBegun = wish.after !== undefined && last.num > wish.after;
        const { mode, attempt, newAttempt } = determineAttemptAndMode(
            isBegun ? { ...scorm, forcenewattempt: SCORM_FORCED_ATTEMPTS.NEVER } : scorm,
            wish.mode,
            last.num,
            wish.newAttempt && !isBegun,
            isIncomplete,
            access.cansavetrack,
        );
        const isPreview = mode === SCORM_MODES.BROWSE;
        const needsConsent = wish.isLinked && !isPreview && attempt > last.num;
        if (needsConsent && !(await session.whileOpen(promiseWorks(confirmNewAttempt(scorm, last.num))))) {
            return false;
        }

        this.mode = mode;
        // A preview keeps nothing, so it doesn't use up an attempt.
        this.attempt = isPreview ? last.num : attempt;
        this.attemptToContinue = this.attempt === last.num ? getShownAttempt(last, attempts) : undefined;
        this.isNew = !isPreview && newAttempt && attempt > last.num;
        const isKept = access.cansavetrack !== false && mode === SCORM_MODES.NORMAL;
        this.isOnDevice = isKept || (last.offline && this.attempt === last.num);
        if (isKept) {
            this.row = await session.whileOpen(openOnDevice(scorm, attempt, this.isNew, siteId));
            this.isUntouched = !attempts.offline.includes(attempt);
        }
        this.isSentAtOnce = attempts.offline.every(number => number === attempt && this.row?.snapshot);

        return true;
    }

    async readToc(): Promise<ScormTocEntry[]> {
        const { id } = this.scorm;
        const [scos, userData] = await Promise.all([
            AddonModScorm.getScos(id, this.options),
            AddonModScorm.getScormUserData(id, this.attempt, this.options),
        ]);
        for (const id of this.previewed) {
            const { userdata, defaultdata = {} } = userData[id] ?? {};
            if (isStatusIncomplete(getStatus(userdata))) {
                userData[id] = { scoid: id, defaultdata, userdata: { ...userdata, status: 'browsed' } };
            }
        }
        const { organization } = this.wish;

        return createToc(
            scos,
            userData,
            organization || (scos.find(({ parent }) => parent === '/')?.identifier ?? ''),
            this.mode === SCORM_MODES.BROWSE,
        );
    }

    /** What a part of the package talks to. */
    getProgram(sco: ScormSco): PageProgram {
        const { scorm, row } = this;
        const about: Partial<AboutTracks> = {
            ...(row && {
                scormid: row.scormid,
                courseid: row.courseid,
                attempt: row.attempt,
                timecreated: row.timecreated,
            }),
            cmId: this.cmId,
            scoId: sco.id,
            isForcedComplete: !!scorm.forcecompleted,
        };

        return { name: 'scorm', readData: () => this.readRuntimeData(sco), about };
    }

    /** Keeps what the app itself knows of a part: when the attempt began, and that a page without a program was seen. */
    async opened(sco: ScormSco): Promise<void> {
        const { row, siteId, scorm, mode } = this;
        const site = await CoreSites.getSite(siteId);
        if (mode === SCORM_MODES.BROWSE) {
            this.previewed.add(sco.id);
        }
        const tracks = [
            ...(this.isNew ? [{ element: SCORM_START_TIME, value: String(Math.floor(site.clock.now() / 1000)) }] : []),
            ...(sco.scormtype === 'asset' ? [{ element: 'cmi.core.lesson_status', value: 'completed' }] : []),
        ];

        if (row && tracks.length) {
            await AddonModScormOffline.saveTracks(row, sco.id, tracks, !!scorm.forcecompleted, siteId);
            this.isNew = false;
            this.send();
        }
        void ignoreErrors(AddonModScorm.logLaunchSco(scorm.id, sco.id, siteId));
    }

    /** Sends what was kept last, one thing after the other. What the site refuses waits for the user. */
    send(): void {
        this.isUntouched = false;
        if (!this.isSentAtOnce || !CoreNetwork.isOnline()) {
            return;
        }
        if (this.sending) {
            this.isMoreToSend = true;

            return;
        }

        this.sending = this.sendKept()
            .catch((error: unknown) => {
                // It would refuse the next one too.
                this.isSentAtOnce = false;
                const reason = getErrorMessageFromError(error);
                void CoreDomUtils.showAlert(undefined, Translate.instant('addon.mod_scorm.notaccepted', { reason }));
            })
            .finally(() => {
                this.sending = undefined;
                if (this.isMoreToSend) {
                    this.isMoreToSend = false;
                    this.send();
                }
            });
    }

    /** Goes on where somebody has stopped elsewhere, unless something was done here that the site lacks. */
    async lookElsewhere(): Promise<void> {
        const { attempt, row, scorm, siteId } = this;
        if (!row || !this.isSentAtOnce || this.sending || !CoreNetwork.isOnline()) {
            return;
        }

        const newer = await ignoreErrors(AddonModScormSync.readIfContinued(scorm.id, attempt, siteId));
        const unsent = await AddonModScormOffline.getScormStoredData(scorm.id, attempt, true, siteId);
        if (newer && !unsent.length && !this.isClosed) {
            await this.startAnew(row);
        }
    }

    /** The pages are gone. Sends the rest. */
    async close(): Promise<void> {
        if (this.isClosed) {
            return;
        }

        const { scorm, row, siteId } = this;
        if (row && this.isUntouched) {
            // Nothing was done.
            await ignoreErrors(AddonModScormOffline.deleteAttempt(row.scormid, row.attempt, siteId));
        }
        this.session.close();
        CoreEvents.trigger(CoreEvents.ACTIVITY_DATA_SENT, { module: 'scorm' });
        if (scorm && !this.isUntouched && CoreNetwork.isOnline()) {
            void ignoreErrors(AddonModScormSync.syncItem(scorm.id, siteId));
        }
    }

    /**
     * What somebody has done elsewhere isn't replaced without a question: before each request, the site tells what it has. A
     * decision holds for what it had then.
     */
    private async sendKept(): Promise<void> {
        const { attempt, row, scorm, siteId } = this;
        let newer: ScormAttemptUserData | undefined;

        try {
            newer = row && (await ignoreRefusal(AddonModScormSync.readIfContinued(scorm.id, attempt, siteId)));
        } catch {
            // It waits until the site tells what it has.
            return;
        }
        if (!row || !newer) {
            await AddonModScormSync.sendPlayed(scorm.id, attempt, siteId);

            return;
        }
        if (this.isClosed) {
            return;
        }

        const replaces = await promiseWorks(
            CoreDomUtils.showConfirm(
                Translate.instant('core.newerversioninfo'),
                Translate.instant('core.newerversion'),
                Translate.instant('core.newerversionreplace'),
                Translate.instant('core.refresh'),
                { backdropDismiss: false },
            ),
        );
        if (this.isClosed) {
            return;
        }
        if (!replaces) {
            return this.startAnew(row);
        }

        await AddonModScormOffline.sendAllAgain(scorm.id, attempt, newer, siteId);

        return this.sendKept();
    }

    private async startAnew(row: ScormAttemptRow): Promise<void> {
        stopKeeping(row);
        this.isUntouched = true;
        this.isMoreToSend = false;
        await this.close();
        this.restart();
    }

    private async readRuntimeData(sco: ScormSco): Promise<ScoRuntimeData> {
        const { scorm, attempt, mode, siteId } = this;
        const [userData, defaults, site] = await Promise.all([
            AddonModScorm.getScormUserData(scorm.id, attempt, this.options),
            readDefaults(scorm, attempt, siteId),
            CoreSites.getSite(siteId),
        ]);
        const saved = toTexts(userData[sco.id]?.userdata);
        const { username = '', lastname = '', firstname = '' } = site.getInfo() ?? {};
        if (saved['cmi.core.lesson_status'] === 'browsed' && mode === SCORM_MODES.NORMAL) {
            // The preview is over.
            delete saved['cmi.core.lesson_status'];
        }
        const isFirstVisit = !saved['cmi.core.lesson_status'];

        return {
            scoId: sco.id,
            auto: !!scorm.auto,
            isKept: !!this.row,
            isStrict: !!scorm.isStrict,
            values: {
                'cmi.core.student_id': username,
                'cmi.core.student_name': `${lastname}, ${firstname}`,
                'cmi.core.total_time': '00:00:00',
                ...toTexts(defaults[sco.id]?.defaultdata),
                ...saved,
                'cmi.core.credit': mode === SCORM_MODES.NORMAL ? 'credit' : 'no-credit',
                'cmi.core.lesson_mode': mode,
                'cmi.core.entry': saved['cmi.core.exit'] === 'suspend' ? 'resume' : isFirstVisit ? 'ab-initio' : '',
            },
        };
    }
}

/** Rejects when the user cancels. A further attempt can lower the grade, and may be the last one. */
function confirmNewAttempt(scorm: ScormRecord, lastAttempt: number): Promise<void> {
    const lines = [
        Translate.instant('core.areyousure'),
        getScormGradeMethod(scorm),
        scorm.maxattempt &&
            Translate.instant('addon.mod_scorm.attemptsleft', { $a: countAttemptsLeft(scorm, lastAttempt) }),
    ];

    return CoreDomUtils.showConfirm(
        lines.filter(Boolean).join('<br>'),
        Translate.instant('addon.mod_scorm.newattempt'),
        Translate.instant('addon.mod_scorm.startattempt'),
    );
}

function toTexts(values: Record<string, unknown> = {}): Record<string, string> {
    return Object.fromEntries(
        Object.entries(values)
            .filter(([element, value]) => element.startsWith('cmi.') && value !== null && value !== undefined)
            .map(([element, value]) => [fromSiteForm(element), String(value)]),
    );
}

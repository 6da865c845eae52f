/*
 * Shows one H5P activity and decides whether its package is played at once, fetched first, or
 * offered with a message. fetchContent reads the activity, the access rights and the state of the
 * package, and returns a function that stores them and hands the state to begin. From there each
 * way to the content ends in play, which builds a new played object, so another object means
 * another start. The map newestPlays is shared by all instances: through it a page learns, when it
 * is entered again, that another one has begun the same activity since.
 */
import { Component, type OnDestroy, ViewChild } from '@angular/core';
import type { ShowContent } from '@core/classes/loader/loader';
import type { SyncResult } from '@core/classes/outbox/outbox';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreCourseModuleMainActivityComponent } from '@core/features/course/classes/main-activity-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreH5PIframeComponent, type H5PTrackedPlay } from '@core/features/h5p/components/h5p-iframe/h5p-iframe';
import type { H5PDisplayOptions } from '@core/features/h5p/classes/types';
import { CoreH5P } from '@core/features/h5p/services/h5p';
import { CoreXAPI } from '@core/features/xapi/services/xapi';
import { CoreFileHelper, type RemoteFileInfo } from '@core/services/file-helper';
import { CoreFilepool } from '@core/services/filepool';
import { CoreNetwork } from '@core/services/network';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { H5P_TRACK_COMPONENT } from '@core/site-protocol/h5p';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreLogger } from '@core/singletons/logger';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { isRefusedBySite } from '@core/utils/site-refusals';
import { isTrueOrOne } from '@core/utils/values';
import { downloadPackage } from '../../services/download-package';
import { AddonModH5PActivity } from '../../services/h5pactivity';
import { AddonModH5PActivitySync } from '../../services/h5pactivity-sync';
import { type AboutTracking, keepTracking } from '../../services/keep-tracking';
import type { H5PActivityAccessInfo, H5PActivityRecord } from '../../services/types';

/** What the player gets. Another one for each time that the content begins. */
interface H5PActivityPlay {
    /**
     * Missing where fetchContent got no package. Then onlinePlayerUrl is the address that can be
     * left.
     */
    fileUrl?: string;
    onlinePlayerUrl?: string;
    displayOptions: H5PDisplayOptions;
    /**
     * Missing where the user can't submit, tracking is off or the site takes no statements. Then
     * hear drops what it is told, and neither ionViewDidEnter nor lookedAway begins the content
     * again.
     */
    tracking?: H5PTrackedPlay;
}

const logger = CoreLogger.getInstance('AddonModH5PActivityIndexComponent');

/** What was begun last of each activity. Two tabs of the menu can have the same one open. */
const newestPlays = new Map<number, symbol>();

/** Plays an H5P activity, and leads to what came of it. */
@Component({
    selector: 'addon-mod-h5pactivity-index',
    imports: [
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreH5PIframeComponent,
        CoreLoadingComponent,
        CoreNoticeComponent,
        LIST_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
    host: { '(document:visibilitychange)': 'lookedAway()' },
})
export class AddonModH5PActivityIndexComponent
    extends CoreCourseModuleMainActivityComponent<SyncResult>
    implements OnDestroy
{
    protected override readonly canReload = false;
    protected override readonly service = AddonModH5PActivity;
    protected override readonly sender = AddonModH5PActivitySync;
    protected override fetchContentDefaultError = 'addon.mod_h5pactivity.errorgetactivity';
    /**
     * The view is logged by logPlay when the content first begins, not when the page has loaded: a
     * package may still have to be fetched in between.
     */
    protected override logsView = false;

    /**
     * Undefined while no player is drawn, for instance during a download, so callers have to allow
     * for that.
     */
    @ViewChild(CoreH5PIframeComponent) protected player?: CoreH5PIframeComponent;

    protected activity?: H5PActivityRecord;
    /**
     * Empty until the first load, so that no right counts as given before the site has told it.
     */
    protected access: H5PActivityAccessInfo = {};

    /** Missing until the content begins. */
    protected played?: H5PActivityPlay;

    /** The package. Missing where the site keeps it. */
    protected file?: RemoteFileInfo;

    /** Why the content doesn't begin by itself, as a language key. */
    protected stateMessage = '';

    /** Language key of what is being done with the package. */
    protected progress?: string;

    /** From 0 to 1. Nothing while nobody knows. */
    protected progressPart?: number;

    private readonly site = CoreSites.getRequiredCurrentSite();
    /**
     * What this instance last put into newestPlays. If the map holds another symbol for the
     * activity, another instance has begun it since.
     */
    private ownPlay?: symbol;
    /**
     * Set at the first play and not taken back, so that beginning again on the same page isn't
     * logged as another view.
     */
    private isViewLogged = false;
    private packageObserver?: ListenerHandle;
    /**
     * The id is compared when the event arrives, not when the listener is made, because the
     * activity isn't known yet at construction.
     */
    private readonly trackingObserver = CoreEvents.on(
        'addon_mod_h5pactivity_tracking_waits',
        ({ instanceId }) => instanceId === this.activity?.id && void this.updateHasOffline(),
        this.site.getId(),
    );

    protected get canViewAllAttempts(): boolean {
        return (
            isTrueOrOne(this.activity?.enabletracking) &&
            !!this.access.canreviewattempts &&
            AddonModH5PActivity.canGetUsersAttemptsInSite(this.site)
        );
    }

    /**
     * Both the setting of the activity and the right of the user count. play uses it twice: for
     * the component in the address of the site's player, and for whether there is any tracking.
     */
    protected get isTracked(): boolean {
        return isTrueOrOne(this.activity?.enabletracking) && !!this.access.cansubmit;
    }

    /**
     * The listeners are held outside the component and would go on calling it. A watchPackage that
     * is still waiting checks isDestroyed itself, so it adds none after this.
     */
    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.trackingObserver.off();
        this.packageObserver?.off();
    }

    /** Whoever has gone on in another tab of the menu does so here, too, unless only the page has the answers. */
    override ionViewDidEnter(): void {
        super.ionViewDidEnter();
        // saveFreq is 0 where no state is kept, and then beginning again would lose the answers.
        // Example: tab A plays, then tab B does, so the map holds B's symbol. On entering A the
        // symbols differ and A begins again, which in turn makes B the older one. The activity is
        // certain here, since play sets played only when there is one.
        if (this.played?.tracking?.saveFreq && this.ownPlay !== newestPlays.get(this.activity!.id)) {
            this.play();
        }
    }

    /** Whoever comes back finds the content as it was, unless the page is gone by then. */
    override async canLeave(): Promise<boolean> {
        await this.player?.pause();

        return true;
    }

    /** What lay open while its reader went on elsewhere begins there. Otherwise it would replace what was answered. */
    protected async lookedAway(): Promise<void> {
        // Taken before the waits below, so that played can be compared with this.played
        // afterwards.
        const { activity, played, player, siteId } = this;
        // The event comes on hiding as well as on showing, and only showing matters. Without a
        // connection the site can't be asked, and without a kept state there is nothing to take up
        // again.
        if (
            document.hidden ||
            !activity ||
            !player?.isLocal ||
            !played?.tracking?.saveFreq ||
            !CoreNetwork.isOnline()
        ) {
            return;
        }

        const key = AddonModH5PActivity.getStateKey(activity);
        // A failed question counts as not outdated: the content is left alone unless the site has
        // clearly answered.
        const isOutdated = (): Promise<boolean> => ignoreErrors(CoreXAPI.isStateOutdated(key, siteId), false);
        // The first question is asked without touching the player, so that somebody who has
        // nothing newer elsewhere isn't interrupted.
        if (await isOutdated()) {
            // What stands there unsaved is newer.
            await player.pause();
            // Asked again because pausing may have changed the answer. If played is another object
            // by now, the content has already begun anew in the meantime, and a second start would
            // be superfluous.
            if ((await isOutdated()) && played === this.played) {
                this.play();
            }
        }
    }

    /** Whoever is playing goes on. */
    protected override async autoSyncEventReceived(data: unknown): Promise<void> {
        if (this.isRefreshSyncNeeded(data)) {
            await this.updateHasOffline();
            // A newId comes from sending results, as the highest id among the user's attempts.
            // Sending a mere state yields none and can't change the completion.
            if ((data as SyncResult).newId) {
                this.checkCompletion();
            }
        }
    }

    protected override async fetchContent(): Promise<ShowContent> {
        const { siteId, site } = this;
        // It begins anew, where the user is by now.
        await this.player?.pause();

        const cmId = this.module.id;
        const activity = await AddonModH5PActivity.getActivity(this.courseId, cmId, { siteId });
        // These need the id of the activity, hence the separate step before. If the access rights
        // can't be read, the load fails. If the package can't be, file stays undefined and the
        // activity still opens.
        const [access, file] = await Promise.all([
            AddonModH5PActivity.getAccessInformation(activity.id, { cmId, siteId }),
            // Without a package the site plays it.
            CoreH5P.canDownloadInSite(site)
                ? ignoreErrors(AddonModH5PActivity.getDeployedFile(activity, { siteId }))
                : undefined,
        ]);
        const url = file && CoreFileHelper.getFileUrl(file);
        // A package that is reported as broken gets no state. begin then goes straight to play
        // instead of fetching the same package again.
        const state =
            url && !(await CoreH5P.isBroken(url, siteId))
                ? await CoreFilepool.getFileStateByUrl(siteId, url, file.timemodified)
                : undefined;

        // Nothing is stored before this runs, so a load that fails halfway leaves the fields as
        // they were. begin has to come after the assignments, because it and play read them.
        return () => {
            this.activity = activity;
            this.access = access;
            this.file = file;
            this.description = activity.intro || this.description;
            this.dataRetrieved.emit(activity);
            this.begin(state);
            void this.watchPackage();
        };
    }

    protected async downloadAndPlay(): Promise<void> {
        const { file } = this;
        if (!file) {
            return;
        }
        // Checked before the question about the size, which would be pointless without a
        // connection.
        if (!CoreNetwork.isOnline()) {
            void CoreDomUtils.showErrorModal('core.networkerrormsg', true);

            return;
        }

        await CoreDomUtils.confirmDownloadSize({ size: file.filesize ?? 0, total: true });
        // The second argument marks the download as asked for, so that a failure is shown even
        // when online.
        await this.download(file, true);
    }

    /** The site's own player tells it, too. */
    protected async hear(message: unknown): Promise<void> {
        const about = this.played?.tracking?.about as AboutTracking | undefined;

        // The test for message itself is needed because typeof null is 'object', too. Each message
        // gets an id of its own.
        if (about && typeof message === 'object' && message) {
            await keepTracking({ id: crypto.randomUUID(), siteId: this.siteId, about, data: message });
        }
    }

    protected viewMyAttempts(): Promise<void> {
        return this.openPage(`userattempts/${this.site.getUserId()}`);
    }

    protected formatSize(bytes: number): string {
        return CoreTextUtils.bytesToSize(bytes, 1);
    }

    private async updateHasOffline(): Promise<void> {
        const { service, syncId } = this.sender.getOwnWork(this.module);

        this.hasOffline = await service.hasWork(syncId, this.siteId);
    }

    /** The package can also come with its course, or by the page about the activity. */
    private async watchPackage(): Promise<void> {
        const { file, siteId } = this;
        const url = file && CoreFileHelper.getFileUrl(file);
        const event = url && (await ignoreErrors(CoreFilepool.getFileEventNameByUrl(siteId, url)));
        // The component may have been destroyed during the wait. A listener added now would stay
        // for good, as ngOnDestroy has already run.
        if (!event || this.isDestroyed) {
            return;
        }

        // Each load comes through here. With the former listener left on, one event would call
        // begin twice.
        this.packageObserver?.off();
        this.packageObserver = CoreEvents.on(event, async () => {
            const state = await CoreFilepool.getFileStateByUrl(siteId, url, file.timemodified);
            // stateMessage is only filled while the user is being offered the download. The
            // component's own download empties it first, so its events don't start the content a
            // second time. If the package is being fetched from elsewhere, begin joins that
            // download; if it is there, it plays.
            if (this.stateMessage && state !== CoreConstants.NOT_DOWNLOADED && state !== CoreConstants.OUTDATED) {
                this.begin(state);
            }
        });
    }

    /** Plays what is there, and fetches a small package by itself. */
    private begin(state?: string): void {
        // Example: a missing package of known size is fetched at once when online and
        // shouldDownload agrees, else the message for a missing one appears. An outdated one is
        // treated alike when online, but played as it is when offline.
        const { file } = this;
        const isMissing = state === CoreConstants.NOT_DOWNLOADED || state === CoreConstants.OUTDATED;
        // An unknown size becomes 0, which keeps the package from being fetched unasked.
        const size = file?.filesize ?? 0;

        this.stateMessage = '';
        if (!file || (!isMissing && state !== CoreConstants.DOWNLOADING)) {
            // Reached without a package, with one that is up to date, and with one that has no
            // state because it is broken.
            this.play();
        } else if (!isMissing || (CoreNetwork.isOnline() && size && CoreFilepool.shouldDownload(size))) {
            // Also the way for a package that is already being downloaded: downloadPackage joins
            // that download, whatever the size or the connection.
            void this.download(file);
        } else if (state === CoreConstants.OUTDATED && !CoreNetwork.isOnline()) {
            // The older one is better than none.
            this.play();
        } else {
            // Takes away a player from before, so that it doesn't stand beside the message.
            this.played = undefined;
            this.stateMessage =
                state === CoreConstants.OUTDATED
                    ? 'addon.mod_h5pactivity.filestateoutdated'
                    : 'addon.mod_h5pactivity.filestatenotdownloaded';
        }
    }

    private async download(file: RemoteFileInfo, isAsked = false): Promise<void> {
        const size = file.filesize ?? 0;

        this.played = undefined;
        this.stateMessage = '';
        this.progress = 'core.downloading';
        this.progressPart = undefined;
        try {
            // Progress may be told outside Angular's zone, where a change of these fields wouldn't
            // be drawn.
            await downloadPackage(this.activity!, file, this.siteId, event =>
                NgZone.run(() => {
                    // An event without a message belongs to the step that was named last.
                    this.progress = event?.message ?? this.progress;
                    // While downloading, the size from the file's record is the total; later steps
                    // bring their own. Example: 500 of 2000 bytes give 0.25. With a total of 0, or
                    // with 2500 of 2000 loaded, the part is undefined, so no impossible share is
                    // shown.
                    const total = this.progress === 'core.downloading' ? size : event?.total;
                    const part = event?.loaded && total ? event.loaded / total : undefined;
                    this.progressPart = part && part <= 1 ? part : undefined;
                }),
            );
        } catch (error) {
            logger.error('The package could not be downloaded', error);
            // Otherwise nobody misses it: the site plays the content.
            if (!this.isDestroyed && (isAsked || !CoreNetwork.isOnline())) {
                void CoreDomUtils.showErrorModalDefault(error, 'core.errordownloading', true);
            }
        } finally {
            this.progress = undefined;
        }

        if (!this.isDestroyed) {
            // Follows a failed download as well as a good one. The player then gets whatever
            // addresses there are.
            this.play();
        }
    }

    private play(): void {
        const { activity, access, file, site } = this;
        if (!activity) {
            return;
        }

        const displayOptions = CoreH5P.decodeDisplayOptions(activity.displayoptions);
        const component = this.isTracked ? H5P_TRACK_COMPONENT : '';
        // Decides two things below together: without a kept state, saveFreq is 0 and readState
        // gives nothing.
        const isStateKept = AddonModH5PActivity.isSaveStateEnabled(activity, access);
        const packageUrl = activity.package?.[0]?.fileurl;

        this.ownPlay = Symbol('play');
        // From here on, any other instance showing this activity counts as the older one.
        newestPlays.set(activity.id, this.ownPlay);
        this.stateMessage = '';
        // It has to be a new object each time, since lookedAway recognises a new start by its
        // identity.
        this.played = {
            displayOptions,
            fileUrl: file && CoreFileHelper.getFileUrl(file),
            onlinePlayerUrl:
                packageUrl && CoreH5P.calculateOnlinePlayerUrl(site.getURL(), packageUrl, displayOptions, component),
            tracking:
                this.isTracked && CoreXAPI.canPostStatementsInSite(site)
                    ? {
                          component,
                          trackingUrl: CoreXAPI.getActivityId(site, activity.context),
                          agent: CoreXAPI.getAgent(site),
                          saveFreq: isStateKept ? Number(activity.savestatefreq) : 0,
                          // Only a function is handed over, so the state is read when it is called
                          // and not when the page loads. It keeps the activity of this start, even
                          // if a reload replaces the field.
                          readState: async () => (isStateKept ? this.readState(activity) : undefined),
                          about: {
                              instanceId: activity.id,
                              courseId: activity.course,
                              contextId: activity.context,
                              name: activity.name,
                              isStateKept,
                          } satisfies AboutTracking,
                      }
                    : undefined,
        };
        // Not waited for, so that the content doesn't depend on how long the logging takes.
        void this.logPlay();
    }

    /** What was answered before isn't replaced only because the site can't tell it now. */
    private async readState(activity: H5PActivityRecord): Promise<string | undefined> {
        try {
            return await AddonModH5PActivity.getContentState(activity, this.siteId);
        } catch (error) {
            // The order matters: nobody can be asked once the page is gone, and trying again
            // doesn't help against a refusal. Otherwise the user chooses. Confirming makes
            // promiseWorks true and begins anew; the other button makes it false and reads once
            // more, as often as the user likes.
            const isToBeginAnew =
                this.isDestroyed ||
                isRefusedBySite(error) ||
                (await promiseWorks(
                    CoreDomUtils.showConfirm(
                        Translate.instant('addon.mod_h5pactivity.answersmissing'),
                        undefined,
                        Translate.instant('addon.mod_h5pactivity.beginanew'),
                        Translate.instant('core.tryagain'),
                    ),
                ));

            return isToBeginAnew ? undefined : this.readState(activity);
        }
    }

    private async logPlay(): Promise<void> {
        if (!this.isViewLogged) {
            // Set before the wait, so that a second start during the logging doesn't log again.
            this.isViewLogged = true;
            await this.logActivity();
            // Comes after the log, since the view itself can complete the activity.
            this.checkCompletion();
        }
    }
}

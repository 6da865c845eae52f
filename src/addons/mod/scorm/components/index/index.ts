import { Component, type OnInit } from '@angular/core';
import type { Params } from '@angular/router';
import type { ShowContent } from '@core/classes/loader/loader';
import { ReadingStrategy } from '@core/classes/site/types';
import { CorePolling } from '@core/classes/polling';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreConstants } from '@core/constants';
import { CoreCourseModuleMainActivityComponent } from '@core/features/course/classes/main-activity-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreNavigator } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { SCORM_MODES } from '@core/site-protocol/scorm';
import { NgZone } from '@core/singletons/angular';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { throttle } from '@core/utils/timing';
import type { PlayWish } from '../../classes/played-package';
import { AddonModScormPrefetchHandler, type ScormDownloadProgress } from '../../services/handlers/prefetch';
import { AddonModScorm } from '../../services/scorm';
import {
    calculateScormSize,
    isScormUnsupported,
    isUnpacked,
    shouldDownloadMainFile,
} from '../../services/scorm/package';
import { confirmDownload } from '../../services/scorm-helper';
import { AddonModScormSync, type ScormSyncResult } from '../../services/scorm-sync';
import type { ScormRecord, ScormTocEntry } from '../../services/types';
import { AddonModScormScosComponent } from '../toc/scos';
import { readOverview, type ScormOverview } from './overview';

/** Milliseconds between two looks at what the user may be doing on another device. */
const NEWS_INTERVAL = 20_000;

/** The door of a learning package: how far the user is, the parts, and what leads into it. */
@Component({
    selector: 'addon-mod-scorm-index',
    imports: [
        AddonModScormScosComponent,
        BASIC_PARTS,
        CoreComboboxComponent,
        CoreCourseModuleInfoComponent,
        CoreLoadingComponent,
        CoreNoticeComponent,
        FORM_PARTS,
        LIST_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModScormIndexComponent
    extends CoreCourseModuleMainActivityComponent<ScormSyncResult>
    implements OnInit
{
    protected override readonly service = AddonModScorm;
    protected override readonly sender = AddonModScormSync;
    protected override fetchContentDefaultError = 'addon.mod_scorm.errorgetscorm';

    protected scorm?: ScormRecord;

    /** Missing while the package isn't open. */
    protected overview?: ScormOverview;

    /** Why the app can't play it, as a language key. */
    protected fault?: string;
    protected organization = '';
    protected toc: ScormTocEntry[] = [];

    /** When the app and the site last had the same, as a text. */
    protected syncTime = '';

    /** What happens to the package on the device when it is opened, as a language key. */
    protected statusMessage = '';
    protected progress?: ScormDownloadProgress;

    /** What a link wants to have played. */
    private link?: Partial<PlayWish>;

    /** The part that it names, until the package is opened. */
    private linkedSco?: number;
    private hasPlayed = false;

    /** What the site has said of the user's attempts, to see whether they have gone on elsewhere. */
    private known = '';
    private readonly polling = new CorePolling(() => this.lookForNews(), NEWS_INTERVAL);

    /** From 0 to 1. Nothing while nobody knows. */
    protected get progressPart(): number | undefined {
        const { loaded, total } = this.progress ?? {};

        return loaded && total && loaded <= total ? loaded / total : undefined;
    }

    override async ngOnInit(): Promise<void> {
        this.loader.follow(
            params => this.readLink(params),
            () => this.followLink(),
        );
        this.loader.followTime();
        await super.ngOnInit();
        this.polling.begin();
        await this.openByItself();
    }

    override ionViewDidEnter(): void {
        super.ionViewDidEnter();
        if (this.hasPlayed) {
            this.hasPlayed = false;
            this.checkCompletion();
            void this.showLoadingAndRefresh(true);
        }
    }

    /** Fetches the package if need be, and opens it. */
    protected async open(door: Partial<PlayWish> = {}, scoId = this.linkedSco): Promise<void> {
        const { scorm } = this;
        if (!scorm || this.progress) {
            return;
        }

        const { OUTDATED, NOT_DOWNLOADED } = CoreConstants;
        const isOutdated = this.currentStatus === OUTDATED;
        if (isOutdated || this.currentStatus === NOT_DOWNLOADED || !(await isUnpacked(scorm, this.siteId))) {
            const isNeeded = await shouldDownloadMainFile(scorm, isOutdated, this.siteId);
            // Whoever doesn't want it has nothing to be told.
            if (isNeeded && !(await promiseWorks(confirmDownload(scorm)))) {
                return;
            }

            try {
                await this.download();
            } catch (error) {
                // The same package can be played without news of it.
                if (isNeeded) {
                    const text = Translate.instant('addon.mod_scorm.errordownloadscorm', { name: scorm.name });
                    void CoreDomUtils.showErrorModalDefault(error, text);

                    return;
                }
            }
        }

        if (!this.isDestroyed) {
            this.hasPlayed = true;
            this.linkedSco = undefined;
            await this.openPage('player', {
                mode: door.mode ?? SCORM_MODES.NORMAL,
                newAttempt: door.newAttempt || undefined,
                choice: door.isLinked ? undefined : {},
                after: this.overview?.last.num,
                organizationId: this.organization,
                scoId,
            });
        }
    }

    protected chooseOrganization(identifier: unknown): void {
        const { organizations = [] } = this.overview ?? {};
        // A new package may have others.
        const chosen = organizations.find(organization => organization.identifier === identifier) ?? organizations[0];
        this.organization = chosen?.identifier ?? '';
        this.toc = this.overview?.getToc(this.organization) ?? [];
    }

    protected override async fetchContent(refresh = false): Promise<ShowContent> {
        let scorm = await AddonModScorm.getActivity(this.courseId, this.module.id);
        let overview: ScormOverview | undefined;
        try {
            overview = scorm.warningMessage ? undefined : await readOverview(scorm, this.siteId);
        } catch (error) {
            // It may have been closed since the site told of it.
            const readingStrategy = ReadingStrategy.PREFER_NETWORK;
            scorm = await AddonModScorm.getActivity(this.courseId, this.module.id, { readingStrategy });
            if (!scorm.warningMessage) {
                throw error;
            }
        }

        if (overview) {
            await ignoreErrors(this.setStatusListener(refresh));
        }
        const known = await ignoreErrors(this.readAttempts(scorm.id, overview, ReadingStrategy.PREFER_CACHE), '');
        const syncTime = await AddonModScormSync.getSyncTime(scorm.id, this.siteId);
        if (this.currentStatus === CoreConstants.OUTDATED) {
            // Its hash tells whether the archive is another one.
            const readingStrategy = ReadingStrategy.PREFER_NETWORK;
            scorm = await AddonModScorm.getActivity(this.courseId, this.module.id, { readingStrategy });
        }

        return () => {
            this.scorm = scorm;
            this.overview = overview;
            this.known = known;
            this.syncTime = syncTime ? CoreTimeUtils.userDate(syncTime) : '';
            this.fault = scorm.warningMessage ? undefined : isScormUnsupported(scorm);
            this.description = scorm.intro || this.description;
            this.chooseOrganization(this.organization);
            void this.describeStatus();
            this.dataRetrieved.emit(scorm);
        };
    }

    protected override showStatus(status: string): void {
        void this.describeStatus();
        if (status === CoreConstants.DOWNLOADING && !this.progress) {
            // It was begun elsewhere, or the app has ended meanwhile.
            void ignoreErrors(this.download());
        }
    }

    private readLink(params: Params): void {
        const isLinked = CoreNavigator.getRouteBooleanParam('autoPlay', { params });

        this.link = isLinked
            ? {
                  mode: CoreNavigator.getRouteParam('mode', { params }) || SCORM_MODES.NORMAL,
                  newAttempt: !!CoreNavigator.getRouteBooleanParam('newAttempt', { params }),
                  isLinked,
              }
            : undefined;
        if (isLinked) {
            this.organization = CoreNavigator.getRouteParam('organizationId', { params }) ?? '';
            this.linkedSco = CoreNavigator.getRouteNumberParam('scoId', { params });
        }
    }

    private async followLink(): Promise<void> {
        await this.loader.restart();
        await this.openByItself();
    }

    /** Opens the package without a tap, for a link or where the teacher wants it so. */
    private async openByItself(): Promise<void> {
        const { fault, isDestroyed, link, overview } = this;
        const canOpen = !isDestroyed && !fault && !!overview?.doors.length && !overview.hasOffline;

        if (canOpen && (link || overview.isSkipped)) {
            await this.open(link);
        }
    }

    private async lookForNews(): Promise<boolean> {
        const { known, overview, scorm } = this;
        const hasNews =
            !!scorm && known !== (await this.readAttempts(scorm.id, overview, ReadingStrategy.ONLY_NETWORK));

        if (hasNews && known === this.known && !this.isDestroyed) {
            await this.refreshContent(false);
        }

        return hasNews;
    }

    /** How many there are on the site, and what is in the last one, as a text. */
    private async readAttempts(
        scormId: number,
        overview: ScormOverview | undefined,
        readingStrategy: ReadingStrategy,
    ): Promise<string> {
        const options = { cmId: this.module.id, readingStrategy, siteId: this.siteId };

        return JSON.stringify(
            await Promise.all([
                AddonModScorm.getAttemptCountOnline(scormId, options),
                AddonModScorm.getScormUserDataOnline(scormId, overview?.last.num ?? 0, options),
            ]),
        );
    }

    private async describeStatus(): Promise<void> {
        const { scorm, currentStatus } = this;
        const isOutdated = currentStatus === CoreConstants.OUTDATED;
        const isNew = isOutdated && !!scorm && (await shouldDownloadMainFile(scorm, true, this.siteId));

        this.statusMessage =
            currentStatus === CoreConstants.NOT_DOWNLOADED
                ? 'addon.mod_scorm.scormstatusnotdownloaded'
                : isNew
                  ? 'addon.mod_scorm.scormstatusoutdated'
                  : '';
        if (this.statusMessage && scorm && !this.fault) {
            scorm.packagesize ||= await calculateScormSize(scorm);
        }
    }

    private async download(): Promise<void> {
        this.progress = { message: 'core.downloading' };
        try {
            await AddonModScormPrefetchHandler.download(
                this.module,
                this.courseId,
                undefined,
                // Each one redraws the page, and some packages have thousands of files.
                throttle((progress: ScormDownloadProgress) => NgZone.run(() => (this.progress = progress)), 100),
            );
        } finally {
            this.progress = undefined;
        }
    }

    protected formatSize(bytes: number): string {
        return CoreTextUtils.bytesToSize(bytes, 1);
    }
}

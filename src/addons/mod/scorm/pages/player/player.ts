/*
 * Plays a learning package in a frame, one part at a time. A start makes a PlayedPackage, begins
 * it, reads its table of contents and loads a first part; loading ends the old frame, looks up the
 * source of the new part and then shows it. What a part saves comes back as an event and what it
 * only says as a message, and both go through the same step, which refreshes the contents and may
 * load a neighbour. Since closing and loading take time, a counter lets the newest choice win and
 * a flag keeps a part that is being closed from leading on.
 */
import { Component, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { CoreError } from '@core/classes/errors/error';
import { CoreIframeComponent } from '@core/components/iframe/iframe';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNavigationBarComponent, type NavigationBarItem } from '@core/components/navigation-bar/navigation-bar';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { CanLeave } from '@core/guards/can-leave';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import type { PageProgram } from '@core/services/framed-pages';
import { CoreNavigator } from '@core/services/navigator';
import { getUserChoice } from '@core/services/navigator/choice';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { SCORM_MODES } from '@core/site-protocol/scorm';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { wait } from '@core/utils/timing';
import { ENDING, type ScoTracks } from '../../classes/data-model-12';
import { PlayedPackage } from '../../classes/played-package';
import { AddonModScormTocComponent } from '../../components/toc/toc';
import { AddonModScormProvider } from '../../services/scorm';
import { getScoSrc } from '../../services/scorm/package';
import { getFirstSco, getNeighbour } from '../../services/scorm/toc';
import type { ScormTocEntry } from '../../services/types';

/** Milliseconds that a package has for its last words. */
const FAREWELL = 3000;

/** Plays a learning package part by part. */
@Component({
    selector: 'page-addon-mod-scorm-player',
    imports: [
        CoreFormatTextDirective,
        CoreIframeComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreNavigationBarComponent,
        CoreNoticeComponent,
        PAGE_PARTS,
    ],
    templateUrl: './player.html',
    styleUrl: './player.scss',
    host: { '(document:visibilitychange)': 'lookedAway()' },
})
export class AddonModScormPlayerPage implements CanLeave, OnInit, OnDestroy {
    @ViewChild(CoreIframeComponent) protected iframe?: CoreIframeComponent;

    protected loaded = false;
    /** Why there is nothing to show. */
    protected failure = '';
    protected played?: PlayedPackage;
    protected toc: ScormTocEntry[] = [];
    protected navigationItems: NavigationBarItem<ScormTocEntry>[] = [];
    protected current?: ScormTocEntry;

    /** Why nothing counts here, as a language key. */
    protected notice?: string;

    /** Another one for each part: its pages and their program end with it. */
    protected frame?: { src: string; program: PageProgram };

    /** Whether the part on the screen may lead on. One that is being closed may not. */
    private isPlaying = false;

    /** Counts the parts that were chosen: a package can be slow to close one of them. */
    private newest = 0;
    private keptObserver?: ListenerHandle;
    /**
     * Settles once the last leave has ended the frame and closed the package, so that coming back
     * can wait for it.
     */
    private leaving?: Promise<boolean>;

    /**
     * Read once when the page opens and handed to each PlayedPackage, so a restart works with the
     * same answer.
     */
    private isLinked = true;

    async ngOnInit(): Promise<void> {
        this.isLinked = !getUserChoice();
        this.keptObserver = CoreEvents.on(
            AddonModScormProvider.TRACKS_KEPT,
            ({ scormId, scoId, go }) => {
                if (this.played && scormId === this.played.scorm?.id) {
                    // Tracks of each part of this package are sent on, but only those of the part
                    // on the screen may lead to another one.
                    this.played.send();
                    if (scoId === this.current?.id) {
                        void this.follow(go);
                    }
                }
            },
            CoreSites.getCurrentSiteId(),
        );
        await this.start();
    }

    ngOnDestroy(): void {
        this.keptObserver?.off();
        // Angular doesn't wait for this hook, so the close runs on by itself.
        void this.played?.close();
    }

    async ionViewDidEnter(): Promise<void> {
        // Undefined on the first entry, which then goes on at once. Later it makes sure that
        // isClosed is read after the close has run.
        await this.leaving;
        // The user was in another tab of the menu.
        if (this.played?.isClosed) {
            await this.start(this.current?.id);
        }
    }

    ionViewDidLeave(): void {
        // The promise is kept because the hook itself holds nothing up: ionViewDidEnter waits for
        // it instead.
        this.leaving = this.canLeave();
    }

    /** A package that lay open while its reader went on elsewhere would go on where it was, and replace what was done there. */
    protected async lookedAway(): Promise<void> {
        // The event comes when the app is hidden and when it is shown again; only the return to a
        // part that is playing matters here.
        if (!document.hidden && this.isPlaying) {
            await this.played?.lookElsewhere();
        }
    }

    /** Most packages save in the moment in which they are closed. */
    async canLeave(): Promise<boolean> {
        // The frame ends before the package is closed, so that the last values of the part still
        // find it open.
        await this.endFrame();
        // A close that fails is passed over, so that it doesn't hold the user on the page.
        await ignoreErrors(this.played?.close());

        return true;
    }

    /**
     * An undefined scoId, as from a restart before a part was chosen, also falls back to the one
     * in the route.
     */
    protected async start(scoId = CoreNavigator.getRouteNumberParam('scoId')): Promise<void> {
        this.loaded = false;
        this.failure = '';
        // One that couldn't be opened still holds back what waits.
        void ignoreErrors(this.played?.close());
        try {
            const played = new PlayedPackage(
                CoreNavigator.getRequiredRouteNumberParam('courseId'),
                CoreNavigator.getRequiredRouteNumberParam('cmId'),
                CoreSites.getRequiredCurrentSite().getId(),
                {
                    mode: CoreNavigator.getRouteParam('mode') || SCORM_MODES.NORMAL,
                    newAttempt: !!CoreNavigator.getRouteBooleanParam('newAttempt'),
                    after: CoreNavigator.getRouteNumberParam('after'),
                    isLinked: this.isLinked,
                    organization: CoreNavigator.getRouteParam('organizationId') ?? '',
                },
                // The package's own requests run outside of what redraws the app.
                () => NgZone.run(() => void this.start(this.current?.id)),
            );
            // Set before begin(), so that leaving while it is still beginning closes this package
            // too.
            this.played = played;
            // When begin() resolves with false the page goes back without a failure text, and
            // loaded stays false.
            if (!(await played.begin())) {
                await CoreNavigator.back();

                return;
            }
            this.toc = await played.readToc();

            // A part that was asked for wins over the launch part of a new attempt, but it must be
            // open. If 7 is asked for and closed, the launch part isn't tried: getFirstSco picks
            // one.
            const wanted = scoId ?? (played.isNew ? played.scorm.launch : undefined);
            const first =
                this.toc.find(({ id, isOpen }) => isOpen && id === wanted) ??
                getFirstSco(this.toc, played.mode === SCORM_MODES.NORMAL);
            if (!first) {
                throw new CoreError(Translate.instant('addon.mod_scorm.errornovalidsco'));
            }
            await this.loadSco(first);
        } catch (error) {
            // Errors that come after the package was closed, or from something the user cancelled,
            // are not shown as a failure.
            if (!this.played?.isClosed && !CoreDomUtils.isCanceledError(error)) {
                this.failure = CoreDomUtils.getFailureText(error, 'addon.mod_scorm.errorgetscorm');
            }
        }
        this.loaded = true;
    }

    protected async openToc(): Promise<void> {
        const sco = await CoreDomUtils.openSideModal<ScormTocEntry>({
            component: AddonModScormTocComponent,
            componentProps: {
                toc: this.toc,
                selected: this.current?.id,
                attemptToContinue: this.played?.attemptToContinue,
            },
        });

        // Closing the panel by its button gives no part, and the current one plays on.
        if (sco) {
            await this.loadSco(sco);
        }
    }

    protected async loadSco(sco: ScormTocEntry): Promise<void> {
        const { played } = this;
        if (!played || played.isClosed) {
            return;
        }

        const choice = ++this.newest;
        // At once: who leaves while it loads comes back to it.
        this.current = sco;
        await this.endFrame();
        const src = await getScoSrc(played.scorm, sco, played.siteId);
        // Both waits above leave time for another choice. If a second part is chosen while the
        // first still loads, newest is 2, the first finds its own 1 outdated and stops, and only
        // the second sets the frame.
        if (played.isClosed || choice !== this.newest) {
            return;
        }

        this.notice = played.notice;
        this.frame = { src, program: played.getProgram(sco) };
        await played.opened(sco);
        // Also needed to mark the new part as the current one, because navigationItems are built
        // nowhere else.
        await this.refreshToc();
        this.logLaunch(sco);
    }

    /** A part without anything to save leads on by a message. */
    protected heard(message: unknown): void {
        // The message can be of any shape, even null. Without the id of the current part it has no
        // effect.
        const { scoId, go } = (message ?? {}) as Partial<ScoTracks>;
        if (scoId !== undefined && scoId === this.current?.id) {
            void this.follow(go);
        }
    }

    protected pageShown(): void {
        // Set only here and taken back by endFrame, so a part can't lead on before its page has
        // been shown.
        this.isPlaying = true;
    }

    /** The part has saved something: others may be open now, and it may lead to one of them. */
    private async follow(go?: ScoTracks['go']): Promise<void> {
        // Both are noted before the wait, as the user may choose another part while the contents
        // are read.
        const { current, isPlaying } = this;

        await this.refreshToc();
        // 'next' looks one entry ahead and the other direction one back. Without a direction only
        // the contents are refreshed.
        const next = go && isPlaying && current && getNeighbour(this.toc, current.id, go === 'next' ? 1 : -1);
        // Asked again after the wait: a part that is closing by now, or has been replaced, must
        // not pull the user away from a newer choice.
        if (next && this.isPlaying && current === this.current) {
            await this.loadSco(next);
        }
    }

    private async refreshToc(): Promise<void> {
        const { played } = this;
        if (!played || played.isClosed) {
            return;
        }

        // If reading fails, the list from before stays and the navigation is built from that.
        this.toc = await ignoreErrors(played.readToc(), this.toc);
        // Entries without a launch value are left out of the bar; those that are not open yet stay
        // in it, disabled.
        this.navigationItems = this.toc
            .filter(({ launch }) => launch)
            .map(item => ({ item, title: item.title, current: item.id === this.current?.id, enabled: item.isOpen }));
    }

    private async endFrame(): Promise<void> {
        // Comes first, so that nothing the part saves or says while it closes leads on to a
        // neighbour.
        this.isPlaying = false;
        // The program in the frame answers this message by ending its data model, so it has to be
        // posted before the frame closes.
        this.iframe?.post(ENDING);
        // Goes on when the frame has closed or the time is up, whichever is sooner. Without a
        // frame the race has an undefined entry and settles at once.
        await Promise.race([this.iframe?.close(), wait(FAREWELL)]);
    }

    private logLaunch({ id, organization }: ScormTocEntry): void {
        // Set for certain: loadSco is the only caller and has checked it.
        const { scorm, mode } = this.played!;

        // Only a package with popup set gets a query. For package 5, organization A and part 12 it
        // begins with a=5, currentorg=A and scoid=12.
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_scorm_get_scorm_user_data',
            name: scorm.name,
            data: { id: scorm.id, scoid: id, organization, category: 'scorm' },
            url:
                '/mod/scorm/player.php' +
                (scorm.popup ? `?a=${scorm.id}&currentorg=${organization}&scoid=${id}&display=popup&mode=${mode}` : ''),
        });
    }
}

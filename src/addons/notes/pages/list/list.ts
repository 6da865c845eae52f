import { Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFabDirective } from '@core/directives/fab';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { UserSummary } from '@core/features/user/services/types';
import { CoreUser } from '@core/features/user/services/user';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils, ToastDuration } from '@core/services/utils/dom';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreEvents, type ListenerHandle } from '@core/singletons/events';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { NOTE_PUBLISH_STATES } from '@core/site-protocol/notes';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import { waitBriefly } from '@core/utils/wait-briefly';
import { AddonNotesAddComponent, type AddNoteModalResult } from '../../components/add/add';
import { AddonNotes } from '../../services/notes';
import { AddonNotesOffline } from '../../services/notes-offline';
import { AddonNotesSync } from '../../services/notes-sync';
import type { NotePublishState, NoteRecord } from '../../services/types';

/** What the site's form for a note calls its readers. */
const FORM_STATES: Record<NotePublishState, string> = { personal: 'draft', course: 'public', site: 'site' };

/** The notes of a course: a tab of it, or a page about one person. */
@Component({
    selector: 'page-addon-notes-list',
    imports: [
        CoreComboboxComponent,
        CoreEmptyBoxComponent,
        CoreFabDirective,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreNavBarButtonsComponent,
        CoreUserAvatarComponent,
        FORM_PARTS,
        IonFab,
        IonFabButton,
        PAGE_PARTS,
    ],
    templateUrl: './list.html',
    styleUrl: './list.scss',
})
export class AddonNotesListPage implements OnDestroy, OnInit {
    @ViewChild(IonContent) protected content?: IonContent;

    courseId = 0;
    userId?: number;

    /** Whose notes are shown: those with these readers. */
    type: NotePublishState = 'course';
    notes: NoteRecord[] = [];
    user?: UserSummary;
    currentUserId = CoreSites.getCurrentSiteUserId();

    /** Something waits to be sent. */
    hasOffline = false;
    notesLoaded = false;
    showDelete = false;
    canDeleteNotes = false;

    protected canAddNotes = false;
    protected loadFailed = false;
    protected readonly types = NOTE_PUBLISH_STATES;

    private readonly route = inject(ActivatedRoute);

    /** The course has a header already. */
    protected readonly hasOwnHeader = !!this.route.snapshot.data['hasOwnHeader'];

    private syncListener?: ListenerHandle;

    /** Counts loads: only the newest one shows what it has read. */
    private load = 0;
    private readonly logView = CoreTime.once(() => this.performLogView());

    async ngOnInit(): Promise<void> {
        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route: this.route });
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
            void CoreNavigator.back();

            return;
        }

        this.userId = (this.hasOwnHeader && CoreNavigator.getRouteNumberParam('userId')) || undefined;
        this.syncListener = CoreEvents.on(
            'addon_notes_autom_synced',
            ({ courseId }) => {
                if (courseId === this.courseId) {
                    this.notesLoaded = false;
                    void this.content?.scrollToTop();
                    void this.fetchNotes();
                }
            },
            CoreSites.getCurrentSiteId(),
        );

        // A course has nobody to choose: notes are written from profiles.
        if (this.userId) {
            void AddonNotes.isPluginAddNoteEnabledForCourse(this.courseId).then(
                canAddNotes => (this.canAddNotes = canAddNotes),
            );
        }
        await this.fetchNotes(true);
    }

    ngOnDestroy(): void {
        this.syncListener?.off();
        this.load++;
    }

    async typeChanged(type: NotePublishState): Promise<void> {
        this.type = type;
        this.notesLoaded = false;
        await this.fetchNotes(true);
    }

    async refreshNotes(showSyncErrors: boolean, refresher?: HTMLIonRefresherElement): Promise<void> {
        await ignoreErrors(AddonNotes.invalidateNotes(this.courseId, this.userId));
        await this.fetchNotes(true, showSyncErrors);
        void refresher?.complete();
    }

    async addNote(event: Event): Promise<void> {
        const { userId, courseId, type } = this;

        event.preventDefault();
        event.stopPropagation();
        this.logAction(
            'core_notes_create_notes',
            { courseid: courseId, userid: userId ?? 0 },
            CoreUrlUtils.addParamsToUrl('/notes/edit.php', {
                courseid: courseId,
                userid: userId,
                publishstate: FORM_STATES[type],
            }),
        );

        const result = await CoreDomUtils.openModal<AddNoteModalResult>({
            component: AddonNotesAddComponent,
            componentProps: { userId, courseId, type },
        });

        if (result?.sent) {
            this.notesLoaded &&= this.type === result.type;
            this.type = result.type;
            await this.refreshNotes(false);
        }
    }

    async deleteNote(event: Event, note: NoteRecord): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        if (note.id) {
            this.logAction('core_notes_delete_notes', { id: note.id }, `/notes/delete.php?id=${note.id}`);
        }
        if (!(await promiseWorks(CoreDomUtils.showDeleteConfirm('addon.notes.deleteconfirm')))) {
            return;
        }

        try {
            const isOnSite = await AddonNotes.deleteNote(note, this.courseId);

            this.showDelete = false;
            void this.refreshNotes(false);
            void CoreDomUtils.showToast(
                isOnSite ? 'addon.notes.eventnotedeleted' : 'core.savedoffline',
                true,
                ToastDuration.LONG,
            );
        } catch (error) {
            void CoreDomUtils.showErrorModalDefault(error, 'Delete note failed.');
        }
    }

    async undoDeleteNote(event: Event, { id }: NoteRecord): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        if (id) {
            await AddonNotesOffline.undoDeleteNote(id);
            await this.refreshNotes(false);
        }
    }

    toggleDelete(): void {
        this.showDelete = !this.showDelete;
    }

    protected async fetchNotes(sync = false, showSyncErrors = false): Promise<void> {
        const load = ++this.load;
        const { courseId, userId, type } = this;

        try {
            if (sync) {
                await this.syncNotes(showSyncErrors);
            }
            void ignoreErrors(AddonNotesSync.tellWarnings(courseId));

            const notes = (await AddonNotes.getNotes(courseId, userId))[`${type}notes`] ?? [];
            await AddonNotes.setOfflineDeletedNotes(notes, courseId);
            const user = userId ? await CoreUser.getProfile(userId, courseId, true) : undefined;
            if (!userId) {
                await AddonNotes.getNotesUserData(notes);
            }
            if (load !== this.load) {
                return;
            }

            this.notes = notes;
            this.user = user;
            this.hasOffline = notes.some(({ offline, deleted }) => offline || deleted);
            this.loadFailed = false;
            this.logView();
        } catch (error) {
            if (load !== this.load) {
                return;
            }

            this.loadFailed = true;
            void CoreDomUtils.showErrorModal(error);
        }

        this.canDeleteNotes =
            type === 'personal'
                ? this.notes.some(({ usermodified }) => usermodified === this.currentUserId)
                : this.notes.length > 0;
        this.notesLoaded = true;
    }

    private async syncNotes(showErrors: boolean): Promise<void> {
        try {
            const sync = AddonNotesSync.syncNotes(this.courseId);
            await (showErrors ? sync : waitBriefly(sync, CoreSites.getCurrentSite()));
        } catch (error) {
            if (showErrors) {
                void CoreDomUtils.showErrorModalDefault(error, 'core.errorsync', true);
            }
        }
    }

    private async performLogView(): Promise<void> {
        const { courseId, userId } = this;
        await ignoreErrors(AddonNotes.logView(courseId, userId));

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM_LIST,
            ws: 'core_notes_view_notes',
            name: Translate.instant('addon.notes.notes'),
            data: { courseid: courseId, userid: userId ?? 0, category: 'notes' },
            url: CoreUrlUtils.addParamsToUrl('/notes/index.php', {
                user: userId,
                course: courseId === CoreSites.getCurrentSiteHomeId() ? undefined : courseId,
            }),
        });
    }

    private logAction(ws: string, data: Record<string, number>, url: string): void {
        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws,
            name: Translate.instant('addon.notes.notes'),
            data: { ...data, category: 'notes' },
            url,
        });
    }
}

/*
 * Shows the notes of a course for one group of readers at a time, and lets the user add and delete
 * them. The loader drives the page: its choice holds the group, `readNotes` gathers the data, and
 * the function that this returns puts everything on the page in one go. Adding, deleting, undoing
 * and a finished background sync do not edit the list themselves but mark it as outdated, so it is
 * read again. The course comes from the route, and the person only where the page has its own
 * header.
 */
import { Component, inject, type OnDestroy, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { CoreLoader, type LoadOptions, type ShowContent } from '@core/classes/loader/loader';
import { syncFirst } from '@core/classes/loader/sync-first';
import { CoreComboboxComponent } from '@core/components/combobox/combobox';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { FORM_PARTS, PAGE_PARTS } from '@core/components/parts';
import { CoreUnsentWorkComponent } from '@core/components/refused-work/unsent-work';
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
import { Translate } from '@core/singletons/translate';
import { NOTE_PUBLISH_STATES } from '@core/site-protocol/notes';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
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
        CoreFabDirective,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreNavBarButtonsComponent,
        CoreUnsentWorkComponent,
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

    notes: NoteRecord[] = [];
    user?: UserSummary;
    currentUserId = CoreSites.getCurrentSiteUserId();

    /** Something waits to be sent. */
    hasOffline = false;
    showDelete = false;
    canDeleteNotes = false;

    /**
     * Once true it stays true for the life of the page, as `readNotes` sets it with `||=`. A later
     * answer of false does not take the button away.
     */
    protected canAddNotes = false;
    protected readonly sync = AddonNotesSync.instance;
    protected readonly types = NOTE_PUBLISH_STATES;

    /** The type says who may read the notes that are shown. */
    protected readonly loader = new CoreLoader<{ type: NotePublishState }>({
        choice: { type: 'course' },
        read: ({ type }, options) => this.readNotes(type, options),
        forget: () => AddonNotes.invalidateNotes(this.courseId, this.userId),
        logView: () => this.logView(),
    });

    private readonly route = inject(ActivatedRoute);

    /** The course has a header already. */
    protected readonly hasOwnHeader = !!this.route.snapshot.data['hasOwnHeader'];

    private syncListener?: ListenerHandle;

    ngOnInit(): void {
        try {
            this.courseId = CoreNavigator.getRequiredRouteNumberParam('courseId', { route: this.route });
        } catch (error) {
            // Without a valid course there is nothing to follow or listen to, so the setup ends
            // here and `syncListener` stays undefined.
            this.loader.leave(error);

            return;
        }

        // Only the route `notes/:courseId` sets `hasOwnHeader`, so the tab of a course ignores a
        // `userId` and shows the notes about everybody. A missing or zero id becomes undefined,
        // which means everybody, too.
        this.loader.follow(params => {
            // The page of one person is that of the next, too.
            this.userId = (this.hasOwnHeader && CoreNavigator.getRouteNumberParam('userId', { params })) || undefined;
            this.showDelete = false;
        });
        // The event is sent for any course of the site, so those of other courses are left alone.
        // The listener has to be taken off in `ngOnDestroy`, or it would go on reaching a page
        // that is gone.
        this.syncListener = CoreEvents.on(
            'addon_notes_autom_synced',
            ({ courseId }) => courseId === this.courseId && void this.loader.setOutdated(),
            CoreSites.getCurrentSiteId(),
        );
    }

    ngOnDestroy(): void {
        this.syncListener?.off();
    }

    async addNote(event: Event): Promise<void> {
        const { userId, courseId } = this;
        // Taken before the window opens, because the choice on the page may be another one by the
        // time it closes. The comparison below is with the group that the window was opened for.
        const { type } = this.loader.choice;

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

        // A window that was closed without sending gives no result, and the list stays as it is.
        // If the note was opened for `course` but sent as `personal`, the page switches to the
        // personal notes, where the new one is found.
        if (result?.sent) {
            // A failure to forget the old answer must not keep the list from being refreshed.
            await ignoreErrors(AddonNotes.invalidateNotes(courseId, userId));
            // The button is for the next note already.
            void (result.type === type ? this.loader.setOutdated() : this.loader.choose({ type: result.type }));
        }
    }

    async deleteNote(event: Event, note: NoteRecord): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        // A note that still waits on the device need not have an id, and the logged address cannot
        // do without one.
        if (note.id) {
            this.logAction('core_notes_delete_notes', { id: note.id }, `/notes/delete.php?id=${note.id}`);
        }
        // Declining rejects the promise of the dialog, which `promiseWorks` turns into false.
        if (!(await promiseWorks(CoreDomUtils.showDeleteConfirm('addon.notes.deleteconfirm')))) {
            return;
        }

        try {
            // False means that the wish to delete is only stored on the device, which the message
            // then says.
            const isOnSite = await AddonNotes.deleteNote(note, this.courseId);

            this.showDelete = false;
            void this.loader.setOutdated();
            void CoreDomUtils.showToast(
                isOnSite ? 'addon.notes.eventnotedeleted' : 'core.datastoredoffline',
                true,
                ToastDuration.LONG,
            );
        } catch (error) {
            // The list is read again after a failure as well, so that it shows what is really
            // there. `showDelete` is left on, and the user can try once more.
            void this.loader.setOutdated();
            void CoreDomUtils.showErrorModalDefault(error, 'Delete note failed.');
        }
    }

    async undoDeleteNote(event: Event, { id }: NoteRecord): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        if (id) {
            // Removes only the mark on the device; the site is not asked. This has to be done
            // before the list is read again, or the note would still show as deleted.
            await AddonNotesOffline.undoDeleteNote(id);
            await this.loader.setOutdated();
        }
    }

    toggleDelete(): void {
        this.showDelete = !this.showDelete;
    }

    /**
     * Nothing on the page changes while this runs. The returned function sets all fields together,
     * so the notes, the person and the buttons always belong to the same reading.
     */
    private async readNotes(type: NotePublishState, options: LoadOptions): Promise<ShowContent> {
        const { courseId, userId } = this;

        // Without a connection nobody may know it yet.
        void AddonNotes.isPluginAddNoteEnabledForCourse(courseId).then(
            canAddNotes => (this.canAddNotes ||= canAddNotes),
        );
        // Stands before `getNotes`, so that a note which is sent here can already appear in the
        // list as one of the site's.
        await syncFirst(AddonNotesSync.syncNotes(courseId), options);
        void ignoreErrors(AddonNotesSync.tellWarnings(courseId));

        // The type `personal` reads the list `personalnotes`. A list that is absent from the
        // answer counts as empty.
        const notes = (await AddonNotes.getNotes(courseId, userId))[`${type}notes`] ?? [];
        // Works on the notes in place: it returns nothing that is used here, and `hasOffline`
        // below relies on the `deleted` marks.
        await AddonNotes.setOfflineDeletedNotes(notes, courseId);
        // One person needs one profile for the heading, while a list about everybody needs the
        // data of the users in it. If either fails, the notes are shown all the same.
        const [user] = await Promise.all([
            userId ? ignoreErrors(CoreUser.getProfile(userId, courseId, true)) : undefined,
            userId ? undefined : ignoreErrors(AddonNotes.getNotesUserData(notes)),
        ]);

        return () => {
            this.notes = notes;
            this.user = user;
            this.hasOffline = notes.some(({ offline, deleted }) => offline || deleted);
            // Among personal notes the user needs at least one of their own: if user 3 sees only
            // notes last modified by user 5, the result is false. In the other groups any note is
            // enough.
            this.canDeleteNotes =
                type === 'personal'
                    ? notes.some(({ usermodified }) => usermodified === this.currentUserId)
                    : notes.length > 0;
        };
    }

    private async logView(): Promise<void> {
        const { courseId, userId } = this;
        // A site that does not take the log entry must not stop the analytics event below.
        await ignoreErrors(AddonNotes.logView(courseId, userId));

        // For the home course of the site the address gets no `course`; the data still hold its
        // id.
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

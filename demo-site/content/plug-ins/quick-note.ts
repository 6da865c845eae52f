/*
 * Adds a page to user profiles on which a personal note about that user can be written. view hands
 * the two ids to its own script through otherdata, and the script sets text, add and canLeave,
 * which the page works with.
 */
import { definePlugin } from '../../kit/plug-ins';

definePlugin({
    component: 'local_quicknote',
    addon: 'quicknote',
    texts: { title: 'Quick note', note: 'Note', add: 'Add', discard: 'Discard the note?' },
    handlers: {
        profile: { delegate: 'CoreUserDelegate', method: 'view', init: 'start', displaydata: { title: 'title' } },
    },
    methods: {
        // Limits the handler to the course with id 2.
        start: () => ({ restrict: { courses: [2] } }),
        // The text is emptied only after addNote has succeeded, so a failed call keeps what was
        // typed. Emptying it also lets canLeave answer true at once instead of asking whether to
        // discard the note.
        view: ({ userid, courseid }) => ({
            otherdata: { userid, courseid },
            templates: `
                <div class="ion-padding">
                    <ion-textarea label="{{ 'plugin.quicknote.note' | translate }}" [(ngModel)]="text"></ion-textarea>
                    <ion-button [disabled]="!text" [core-action]="add">{{ 'plugin.quicknote.add' | translate }}</ion-button>
                </div>`,
            javascript: `
                const { userid, courseid } = this.CONTENT_OTHERDATA;
                this.text = '';
                this.add = async () => {
                    await this.AddonNotes.addNote(userid, courseid, 'personal', this.text);
                    this.text = '';
                    this.CoreDomUtils.showToast('core.success', true);
                };
                this.canLeave = () =>
                    !this.text ||
                    this.CoreDomUtils.showConfirm(this.Translate.instant('plugin.quicknote.discard')).then(() => true);`,
        }),
    },
});

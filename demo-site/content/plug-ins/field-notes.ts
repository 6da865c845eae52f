/*
 * Adds a main menu page that lists field notes and lets the user add more. The view method sends
 * the template, the script and the first notes together. The script copies the notes from
 * CONTENT_OTHERDATA onto the page's data and defines add, which the form in the template calls on
 * submit. Added notes live only in that page's data, as nothing here sends them to the site.
 */
import { definePlugin } from '../../kit/plug-ins';

/** What templates use most: a condition, a list, a form with its fields, the kit's pieces, a text of the plug-in. */
const TEMPLATE = `
    <core-loading [hideUntil]="notes">
        <ion-list class="core-card-list">
            <ion-item *ngFor="let note of notes">
                <ion-icon slot="start" name="fas-leaf" aria-hidden="true" />
                <ion-label>
                    <core-format-text [text]="note.text" contextLevel="system" [contextInstanceId]="0" />
                    <p>{{ note.time | coreFormatDate:'strftimedaydate' }}</p>
                </ion-label>
            </ion-item>
        </ion-list>
        <p *ngIf="!notes.length" class="ion-padding">{{ 'plugin.local_fieldnotes.empty' | translate }}</p>
        <form (ngSubmit)="add()" class="ion-padding">
            <ion-input
                name="note"
                label="{{ 'plugin.local_fieldnotes.note' | translate }}"
                labelPlacement="stacked"
                [(ngModel)]="text"
            ></ion-input>
            <ion-button type="submit" expand="block" [disabled]="!text">
                {{ 'plugin.local_fieldnotes.add' | translate }}
            </ion-button>
        </form>
    </core-loading>`;

/**
 * Puts a new array in place of the old one instead of changing it. Times are in milliseconds, like
 * that of the first note, so the timestamp in seconds is multiplied: 1,703,500,000 becomes
 * 1,703,500,000,000. Emptying text clears the field and disables the button again.
 */
const SCRIPT = `
    const data = this;
    this.notes = this.CONTENT_OTHERDATA.notes;
    this.add = () => {
        data.notes = [...data.notes, { text: data.text, time: data.CoreTimeUtils.timestamp() * 1000 }];
        data.text = '';
    };
`;

definePlugin({
    component: 'local_fieldnotes',
    addon: 'local_fieldnotes',
    texts: {
        pluginname: 'Field notes',
        note: 'What did you see?',
        add: 'Add',
        empty: 'Nothing yet. Go outside!',
    },
    handlers: {
        notes: {
            delegate: 'CoreMainMenuDelegate',
            method: 'view',
            displaydata: { title: 'pluginname', icon: 'fas-leaf' },
        },
    },
    methods: {
        // The script expects the list under the key notes. An empty list is fine and shows the
        // text for it, but without the key the loading state would stay, because the template
        // waits for notes.
        view: () => ({
            templates: TEMPLATE,
            javascript: SCRIPT,
            otherdata: { notes: [{ text: 'Two <em>herons</em> at the north pond', time: 1_703_500_000_000 }] },
        }),
    },
});

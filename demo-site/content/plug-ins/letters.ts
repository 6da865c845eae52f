/*
 * Adds a delivery method for notifications by letter, together with the page where a user sets the
 * address. The page reads the address from the user's preferences and saves it by a web service
 * call made from the template, so no script is needed. ADDRESS_PREFERENCE is the key for both
 * reading and saving, which keeps the two in step.
 */
import { definePlugin } from '../../kit/plug-ins';

/** Where a letter goes, as the site keeps it for the user. */
export const ADDRESS_PREFERENCE = 'message_letter_address';

/** A way to deliver notifications, with settings that are sent by the template itself. */
definePlugin({
    component: 'message_letter',
    addon: 'message_letter',
    texts: { pluginname: 'Letter', settings: 'Address for letters', address: 'Address', save: 'Save the address' },
    handlers: {
        letter: {
            delegate: 'AddonMessageOutputDelegate',
            method: 'settings',
            displaydata: { title: 'settings', icon: 'fas-envelope' },
        },
    },
    methods: {
        // Sends the same preference twice, since address is bound to the input and changes with
        // typing, while known keeps the saved value until the page is refreshed after a successful
        // save. Without a preference both are empty strings, and the line that says where letters
        // go is hidden. The preference's name is put into the template here, but the address in
        // params is read by the app when the button is pressed.
        settings: (_, { user }) => ({
            templates: `
                <div class="core-narrow ion-padding">
                    <ion-input
                        name="address"
                        label="{{ 'plugin.message_letter.address' | translate }}"
                        labelPlacement="stacked"
                        [(ngModel)]="CONTENT_OTHERDATA.address"
                    ></ion-input>
                    <ion-button
                        expand="block"
                        core-site-plugins-call-ws
                        name="core_user_update_user_preferences"
                        [params]="{ preferences: [{ type: '${ADDRESS_PREFERENCE}', value: CONTENT_OTHERDATA.address }] }"
                        [preSets]="{ responseExpected: 0 }"
                        successMessage="{{ 'core.success' | translate }}"
                        refreshOnSuccess="true"
                    >
                        {{ 'plugin.message_letter.save' | translate }}
                    </ion-button>
                    <p *ngIf="CONTENT_OTHERDATA.known">Letters go to {{ CONTENT_OTHERDATA.known }}.</p>
                </div>`,
            otherdata: {
                address: user.preferences[ADDRESS_PREFERENCE] ?? '',
                known: user.preferences[ADDRESS_PREFERENCE] ?? '',
            },
        }),
    },
});

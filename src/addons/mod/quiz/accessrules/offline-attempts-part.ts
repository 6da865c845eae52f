/*
 * Tells the user when the quiz was last synchronized, before an attempt goes on. It only informs,
 * and adds no field to the preflight form.
 */
import { Component, type OnInit } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreTimeUtils } from '@core/services/utils/time';
import { AddonModQuizPreflightPart } from '../classes/preflight-part';
import { AddonModQuizSync } from '../services/quiz-sync';

/** When the site and the device last told each other about the attempt. */
@Component({
    selector: 'addon-mod-quiz-access-offline-attempts',
    imports: [BASIC_PARTS],
    template: `
        <h2>{{ 'core.settings.synchronization' | translate }}</h2>
        <p>{{ 'addon.mod_quiz.confirmcontinueoffline' | translate: { $a: syncTimeReadable } }}</p>
    `,
})
export class AddonModQuizAccessOfflineAttemptsComponent extends AddonModQuizPreflightPart implements OnInit {
    /**
     * Stays empty until the time has been read, so the sentence is first drawn without a date.
     */
    protected syncTimeReadable = '';

    async ngOnInit(): Promise<void> {
        this.syncTimeReadable = CoreTimeUtils.userDate(await AddonModQuizSync.getSyncTime(this.quiz.id, this.siteId));
    }
}

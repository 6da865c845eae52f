import { Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreQuestionBaseComponent } from '@core/features/question/classes/base-question-component';

/** Lets the learner say how certain they are of their answer. */
@Component({
    selector: 'addon-qbehaviour-deferredcbm',
    imports: [TranslatePipe],
    templateUrl: 'deferredcbm.html',
    styleUrl: 'deferredcbm.scss',
})
export class AddonQbehaviourDeferredCBMComponent extends CoreQuestionBaseComponent {
    constructor() {
        super('AddonQbehaviourDeferredCBMComponent');
    }
}

import { Component, Input } from '@angular/core';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { QuizRecord } from '../../services/types';

/** The bar above an attempt, its result and its review. Buttons inside of it come before the one for the questions. */
@Component({
    selector: 'addon-mod-quiz-header',
    imports: [CoreFormatTextDirective, PAGE_PARTS],
    templateUrl: './header.html',
})
export class AddonModQuizHeaderComponent {
    /** Its name is the title, unless there is one. */
    @Input() quiz?: QuizRecord;
    @Input() title = '';

    /** Shows the list of questions. Without it there is no button. */
    @Input() openNavigation?: () => Promise<void>;
    @Input() loaded = true;
}

/*
 * Watches the form of a lesson page and keeps its unfinished answers as a draft. `watch` hands
 * page and form to the base class, which works through the methods below: the form is read into a
 * `WrittenAnswers`, and this is stored by way of the played lesson.
 */
import type { FormGroup } from '@angular/forms';
import { CoreAttemptAutoSave, type SavedPage } from '@core/features/attempts/classes/auto-save';
import { CoreDomUtils } from '@core/services/utils/dom';
import type { LessonPageFields } from '../services/types';
import type { PlayedLesson } from './played-lesson';

interface WrittenPage extends SavedPage {
    played: PlayedLesson;
    pageId: number;
    form: FormGroup;
}

class WrittenAnswers {
    constructor(readonly fields: LessonPageFields) {}

    equals(other?: WrittenAnswers): boolean {
        // Compares the JSON texts, so the order of the fields counts. With no other answers to
        // compare, the result is false.
        return JSON.stringify(this.fields) === JSON.stringify(other?.fields);
    }
}

/** Keeps on the device what stands half-written on a page. The site only gets whole answers: each one counts. */
export class AddonModLessonAutoSave extends CoreAttemptAutoSave<WrittenPage, WrittenAnswers> {
    watch(played: PlayedLesson, pageId: number, form: FormGroup): void {
        this.startCheckChangesProcess({ played, pageId, form, offline: true, period: 0 });
    }

    protected override read({ form }: WrittenPage): WrittenAnswers {
        // The raw value also holds disabled controls, which `value` would leave out.
        return new WrittenAnswers(form.getRawValue() as LessonPageFields);
    }

    protected override store({ played, pageId }: WrittenPage, { fields }: WrittenAnswers): Promise<void> {
        // The draft belongs to the page that was given to `watch`.
        return played.keepDraft(pageId, fields);
    }

    protected override async send(): Promise<void> {
        // Nothing is sent in passing.
    }

    protected override tellKeepingFailed(error: unknown): void {
        void CoreDomUtils.showErrorModalDefault(error, 'addon.mod_lesson.errorkeeping', true);
    }
}

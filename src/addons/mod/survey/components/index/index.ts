/*
 * Shows a survey's questions as a form and hands the finished answers over for sending.
 * fetchContent reads the survey, a refused set and the draft, then returns a function that fills
 * the fields in one go. From then on ngDoCheck passes changes in the answers to the draft, until
 * send gives them to the service and drops the draft. An empty question list means that there is
 * nothing to answer, because the site has a set or one waits on the device.
 */
import { Component, type DoCheck, type OnDestroy } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ReadingStrategy } from '@core/classes/site/types';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCourseModuleMainActivityComponent } from '@core/features/course/classes/main-activity-component';
import type { ShowContent } from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { TextDraft } from '@core/features/editor/classes/text-draft';
import { CoreDomUtils } from '@core/services/utils/dom';
import { Translate } from '@core/singletons/translate';
import { SURVEY_FREE_TEXT } from '@core/site-protocol/survey';
import { promiseWorks } from '@core/utils/promises';
import { AddonModSurvey, parseAnswers, type SurveyRecord } from '../../services/survey';
import type { SurveyFormQuestion } from '../../services/questions';
import { AddonModSurveyOffline } from '../../services/survey-offline';
import { AddonModSurveySync } from '../../services/survey-sync';

/** What a question has that must be answered and isn't yet. */
const NOT_ANSWERED = '-1';

/** What the site takes for a question that was left out. Options count from 1. */
const LEFT_OUT = '0';

/** The site's questionnaire, to be answered once. */
@Component({
    selector: 'addon-mod-survey-index',
    imports: [
        BASIC_PARTS,
        CoreCourseModuleInfoComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreNoticeComponent,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModSurveyIndexComponent extends CoreCourseModuleMainActivityComponent implements DoCheck, OnDestroy {
    protected override readonly service = AddonModSurvey;
    protected override readonly sender = AddonModSurveySync;

    survey?: SurveyRecord;
    questions: SurveyFormQuestion[] = [];

    /** By the questions' names. */
    answers: Record<string, string> = {};

    /** Answers outlive the page until they are sent. */
    private draft?: TextDraft;
    /**
     * JSON of the answers with which the form began. Comparing it as text works because getAnswers
     * builds both sides in the order of the questions.
     */
    private firstAnswers = '';

    protected readonly FREE_TEXT = SURVEY_FREE_TEXT;
    protected readonly LEFT_OUT = LEFT_OUT;

    ngDoCheck(): void {
        if (this.questions.length) {
            // Answers that are back at their first state count as nothing to keep. The check above
            // leaves the draft alone when the survey has no questions to show.
            this.draft?.keep(JSON.stringify(this.answers) === this.firstAnswers ? undefined : this.answers);
        }
    }

    override ngOnDestroy(): void {
        super.ngOnDestroy();
        this.draft?.save();
    }

    isValidResponse(): boolean {
        // Headings and optional questions pass. With q11 required, '-1' holds the form back and
        // '3' doesn't.
        return this.questions.every(({ name, required }) => !name || !required || this.answers[name] !== NOT_ANSWERED);
    }

    async send(): Promise<void> {
        const { survey } = this;
        const confirm = (): Promise<unknown> => CoreDomUtils.showConfirm(Translate.instant('core.areyousure'));
        // The order matters: the user is asked to confirm only once the form is complete.
        if (!survey || !this.isValidResponse() || !(await promiseWorks(confirm()))) {
            return;
        }

        // Questions left out go along too, as '0' or as an empty text.
        const answers = Object.entries(this.answers).map(([key, value]) => ({ key, value }));
        await this.submit(async () => {
            try {
                return await AddonModSurvey.submitAnswers(survey.id, survey.name, this.courseId, answers);
            } finally {
                // They are elsewhere on the device now.
                this.draft?.replace('');
                // Without this, ngDoCheck and ngOnDestroy could write the sent answers into the
                // draft again. The next fetchContent makes a new one.
                this.draft = undefined;
            }
        }, 'addon.mod_survey.cannotsubmitsurvey');
    }

    protected override async fetchContent(): Promise<ShowContent> {
        const { courseId, module } = this;
        // It may be answered on the site by now: nobody does it all again for nothing.
        const readingStrategy = ReadingStrategy.PREFER_NETWORK;
        const survey = await AddonModSurvey.getActivity(courseId, module.id, { readingStrategy });
        const refused = await AddonModSurveyOffline.findRefused({ surveyid: survey.id });
        // A set that still waits counts as done, so the form can't produce a second one.
        const isDone = survey.surveydone || (await AddonModSurveyOffline.find({ surveyid: survey.id }));
        const questions = isDone ? [] : await AddonModSurvey.getQuestions(survey.id, { cmId: module.id });
        // A draft in use is kept when the content is read again. It must be loaded before the
        // function below takes its values.
        const draft = this.draft ?? new TextDraft(['module', module.id, 'survey', undefined], this.siteId);
        await draft.load();

        return () => {
            this.survey = survey;
            this.description = survey.intro;
            this.questions = questions;
            // Taken from the refused set alone, so a restored draft still differs from it and goes
            // on being kept. Further down the later source wins: refused set, then draft, then
            // what is on the screen.
            const first = getAnswers(questions, parseAnswers(refused?.answers));
            this.firstAnswers = JSON.stringify(first);
            // Nobody answers twice because the screen was read again.
            this.answers = getAnswers(questions, {
                ...first,
                ...draft.getValues<Record<string, string>>(),
                ...this.answers,
            });
            this.draft = draft;
            this.dataRetrieved.emit(survey);
        };
    }
}

/** By the questions' names. */
function getAnswers(questions: SurveyFormQuestion[], known: Partial<Record<string, string>>): Record<string, string> {
    return Object.fromEntries(
        questions.flatMap(({ name, required, type }) => {
            // A required question starts as '-1', which isValidResponse rejects. An optional one
            // starts as '0', which can be sent as it is.
            const nothing = type === SURVEY_FREE_TEXT ? '' : required ? NOT_ANSWERED : LEFT_OUT;

            // Only names among the questions survive. With q11 and q12 required, a known { q11:
            // '3' } gives { q11: '3', q12: '-1' }. A known empty text stays, as ?? replaces only
            // null and undefined.
            return name ? [[name, known[name] ?? nothing]] : [];
        }),
    );
}

/*
 * Shows one choice, takes the user's answer and draws the results. Reading runs in two strands:
 * fetchContent reads the choice, its options and the rows kept on the device, while resultsLoader
 * reads the results; both return a function that changes the screen once everything is there.
 * Saving and deleting go through send, which lets the service do the work and then brings the
 * screen up to date. The selection on the screen is compared with readAnswer to tell whether the
 * user has something unsaved, so both have to change in the right order.
 */
import { CoreTimeUtils } from '@core/services/utils/time';
import { Component } from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { FormsModule } from '@angular/forms';
import { CoreChartComponent } from '@core/components/chart/chart';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCourseModuleMainActivityComponent } from '@core/features/course/classes/main-activity-component';
import type { ShowContent } from '@core/features/course/classes/main-resource-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreFormatDatePipe } from '@core/pipes/format-date';
import { CoreDomUtils } from '@core/services/utils/dom';
import { getPlainName } from '@core/services/utils/text/plain-name';
import { Translate } from '@core/singletons/translate';
import { formatFloat } from '@core/utils/numbers';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import {
    AddonModChoice,
    type ChoiceOptionRecord,
    AddonModChoiceProvider,
    type ChoiceRecord,
    type ChoiceResultRecord,
} from '../../services/choice';
import { AddonModChoiceOffline, mergeOfflineAnswer } from '../../services/choice-offline';
import { AddonModChoiceSync } from '../../services/choice-sync';

interface ChoiceResult extends ChoiceResultRecord {
    /**
     * The percentage as text with one decimal: 33.333 becomes 33.3 before formatFloat gets it.
     */
    percentageamountfixed: string;
    expanded: boolean;
}

/**
 * The getter `answer` filters this value out, so it counts as no answer and is not sent.
 */
const NOTHING_SELECTED = -1;

/** Asks a question and shows what people have chosen. */
@Component({
    selector: 'addon-mod-choice-index',
    imports: [
        BASIC_PARTS,
        CoreChartComponent,
        CoreCourseModuleInfoComponent,
        CoreFormatDatePipe,
        CoreFormatTextDirective,
        CoreLoadedComponent,
        CoreLoadingComponent,
        CoreNoticeComponent,
        CoreUserAvatarComponent,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
        NgTemplateOutlet,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModChoiceIndexComponent extends CoreCourseModuleMainActivityComponent {
    protected override readonly service = AddonModChoice;
    protected override readonly sender = AddonModChoiceSync;

    choice?: ChoiceRecord;
    options: ChoiceOptionRecord[] = [];
    /**
     * Holds the selection when one option is allowed. With several, the `checked` flags of the
     * options hold it instead.
     */
    selectedOption = { id: NOTHING_SELECTED };
    choiceNotOpenYet = false;
    choiceClosed = false;
    canEdit = false;
    canDelete = false;
    canSeeResults = false;
    publishInfo = '';
    results: ChoiceResult[] = [];

    /** People can vote without them. */
    protected readonly resultsLoader = this.loader.addPart({
        read: async () => {
            // Sites refuse the results of a choice that hasn't opened yet.
            const results = this.choiceNotOpenYet
                ? []
                : await AddonModChoice.getResults(this.module.instance ?? 0, { cmId: this.module.id });
            // Keeps the order of the results, so that a label and the count at the same index in
            // `data` belong together.
            const labels = await Promise.all(results.map(({ text }) => getPlainName(text)));

            return () => {
                this.labels = labels;
                this.showResults(results);
            };
        },
    });

    /** For the chart of the results. */
    labels: string[] = [];
    data: number[] = [];

    /**
     * Taken from the options before a waiting answer is merged into them, so an answer that still
     * waits on the device does not open the results.
     */
    private hasAnsweredOnline = false;

    /** The answer as it was read. What differs from it the user has chosen since. */
    private readAnswer: number[] = [];

    protected get hasVotes(): boolean {
        return this.data.some(count => count > 0);
    }

    get canSave(): boolean {
        return this.answer.length > 0;
    }

    /** Ids of the options that are chosen on the screen. */
    private get answer(): number[] {
        // With one option allowed, a selected id 7 gives [7] and no selection gives an empty list.
        // With several, the ids come in the order of the options.
        return this.choice?.allowmultiple
            ? this.options.filter(({ checked }) => checked).map(({ id }) => id)
            : [this.selectedOption.id].filter(id => id !== NOTHING_SELECTED);
    }

    protected override prepare(): void {
        super.prepare();
        this.loader.followTime();
    }

    async save(): Promise<void> {
        // The answer is taken before the question is asked, so what gets sent is what was chosen
        // when the form was submitted.
        const { choice, answer } = this;
        // A function, so that the question appears only if the condition below gets that far: not
        // for an empty answer, nor where the answer can still be changed later.
        const confirm = (): Promise<unknown> => CoreDomUtils.showConfirm(Translate.instant('core.areyousure'));
        // The return key sends the form also while its button is disabled.
        if (!choice || !this.canSave || (!choice.allowupdate && !(await promiseWorks(confirm())))) {
            return;
        }

        const { courseId, readAnswer, siteId } = this;
        await this.send({ notify: 'choicesaved' }, answer, () =>
            AddonModChoice.submitResponse(choice.id, choice.name, courseId, answer, siteId, readAnswer),
        );
    }

    async delete(): Promise<void> {
        const { choice, courseId, readAnswer, siteId } = this;
        if (choice && (await promiseWorks(CoreDomUtils.showDeleteConfirm('core.areyousure')))) {
            // The empty list that goes to the service names no option, which means the whole
            // answer is taken back.
            await this.send({ action: 'delchoice' }, [], () =>
                AddonModChoice.deleteResponses(choice.id, choice.name, courseId, [], siteId, readAnswer),
            );
        }
    }

    toggle(result: ChoiceResult): void {
        result.expanded = !result.expanded;
    }

    /**
     * The two rows from the device are optional: if reading them fails, the choice still appears
     * without them. If the choice or its options can't be read, the whole reading fails.
     */
    protected override async fetchContent(): Promise<ShowContent> {
        const { id: cmId, instance = 0 } = this.module;
        // All at once: on a slow connection each answer takes its time.
        const [choice, options, waiting, refused] = await Promise.all([
            AddonModChoice.getChoice(this.courseId, cmId),
            AddonModChoice.getOptions(instance, { cmId }),
            ignoreErrors(AddonModChoiceOffline.find({ choiceid: instance })),
            ignoreErrors(AddonModChoiceOffline.findRefused({ choiceid: instance })),
        ]);

        // The order counts. showOptions needs the choice and the two time flags that showChoice
        // sets, and the results need hasAnsweredOnline.
        return () => {
            this.hasAnsweredOnline = options.some(({ checked }) => checked);
            this.showChoice(choice);
            this.showOptions(choice, waiting ? mergeOfflineAnswer(options, waiting) : options, refused?.responses);
            this.dataRetrieved.emit(choice);
        };
    }

    /** Whether people who answer see the results by now. Teachers see them before. */
    private get arePublished(): boolean {
        return !!this.choice && AddonModChoice.canStudentSeeResults(this.choice, this.hasAnsweredOnline);
    }

    private showChoice(choice: ChoiceRecord): void {
        const now = CoreTimeUtils.now();
        // The site gives seconds and the device counts in milliseconds: 1700000000 becomes
        // 1700000000000. A missing time becomes 0.
        const timeopen = (choice.timeopen ?? 0) * 1000;
        const timeclose = (choice.timeclose ?? 0) * 1000;

        this.choice = { ...choice, timeopen, timeclose };
        this.description = choice.intro;
        this.choiceNotOpenYet = timeopen > now;
        // A closing time of 0 means that the choice does not close. At the very moment of closing
        // it counts as closed, while at the very moment of opening it counts as open.
        this.choiceClosed = !!timeclose && timeclose <= now;
    }

    /** What the user has chosen since the last time and not saved yet stays chosen. So does what the site has refused. */
    private showOptions(choice: ChoiceRecord, options: ChoiceOptionRecord[], refused = '[]'): void {
        // Has to be read before the options are replaced below, because the getter looks at the
        // options on the screen.
        const { answer } = this;
        // Lists are compared as text, [2, 3] as "2,3". On the first call both are empty, so
        // nothing counts as unsaved.
        const isUnsaved = String(answer) !== String(this.readAnswer);
        const chosen = options.filter(({ checked }) => checked).map(({ id }) => id);
        const isOpen = !this.choiceNotOpenYet && !this.choiceClosed;

        this.options = options;
        // An answer that waits on the device is already merged into the options, so it counts as
        // chosen here: without allowupdate it locks the form as one on the site does.
        this.canEdit = isOpen && (!!choice.allowupdate || !chosen.length);
        this.canDelete = isOpen && !!choice.allowupdate && chosen.length > 0;
        this.publishInfo = getPublishInfo(choice);
        this.showAnswer(chosen);
        // Has to stand between the two calls of showAnswer. Taken after the second, an unsaved
        // selection would pass for the one that was read, and the next refresh would drop it.
        this.readAnswer = this.answer;
        // The user's own selection wins over a refused one. If 1 was read, 3 is selected and "[2]"
        // was refused, 3 stays selected.
        const lastAnswer = isUnsaved ? answer : (JSON.parse(refused) as number[]);
        // An unsaved selection may be empty, when the user has unticked everything, and is then
        // shown as such. An empty refused list changes nothing.
        if (this.canEdit && (isUnsaved || lastAnswer.length)) {
            this.showAnswer(lastAnswer);
        }
    }

    private showAnswer(answer: number[]): void {
        if (this.choice?.allowmultiple) {
            this.options.forEach(option => (option.checked = answer.includes(option.id)));
        } else {
            // The teacher may have taken it out.
            const isThere = this.options.some(({ id }) => id === answer[0]);
            this.selectedOption = { id: isThere ? answer[0] : NOTHING_SELECTED };
        }
    }

    private showResults(results: ChoiceResultRecord[]): void {
        // While map runs, this.results is still the old list, so rows that the user has opened
        // stay open after a refresh.
        this.results = results.map(result => ({
            ...result,
            percentageamountfixed: formatFloat(result.percentageamount.toFixed(1)),
            expanded: this.results.some(({ id, expanded }) => id === result.id && expanded),
        }));
        this.data = results.map(({ numberofuser }) => numberofuser);
        // Needs `data` from the line before, since hasVotes looks at it. One vote in the results
        // is enough to show them, even if arePublished is false.
        this.canSeeResults = !this.choiceNotOpenYet && (this.hasVotes || this.arePublished);
    }

    /**
     * Common end of save and delete. `answer` is what the screen shows once the service has taken
     * the work, and is empty after a removal.
     */
    private async send(event: object, answer: number[], deliver: () => Promise<boolean>): Promise<void> {
        const isOnSite = await this.submit(async () => {
            // If this throws, the two steps below are skipped: the selection stays on the screen
            // and still counts as unsaved.
            const result = await deliver();
            this.showAnswer(answer);
            // Without this the next refresh would take the answer just sent for an unsaved one.
            this.readAnswer = answer;

            return result;
        }, 'addon.mod_choice.cannotsubmit');

        // False is logged too, so an answer that waits on the device counts like one that has
        // reached the site.
        if (isOnSite !== undefined) {
            this.analyticsLogEvent('mod_choice_view_choice', { data: { ...event } });
        }
    }
}

function getPublishInfo({ showresults, publish }: ChoiceRecord): string {
    // Becomes part of the key of the text: an anonymous choice with results after closing gives
    // addon.mod_choice.publishinfoanonclose. Whatever is not anonymous counts as full.
    const kind = publish === AddonModChoiceProvider.PUBLISH_ANONYMOUS ? 'anon' : 'full';

    switch (showresults) {
        case AddonModChoiceProvider.RESULTS_NOT:
            return 'addon.mod_choice.publishinfonever';
        case AddonModChoiceProvider.RESULTS_AFTER_ANSWER:
            return `addon.mod_choice.publishinfo${kind}after`;
        case AddonModChoiceProvider.RESULTS_AFTER_CLOSE:
            return `addon.mod_choice.publishinfo${kind}close`;
        default:
            return '';
    }
}

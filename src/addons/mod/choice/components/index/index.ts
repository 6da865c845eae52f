import { Component, type OnInit } from '@angular/core';
import { NgTemplateOutlet } from '@angular/common';
import { FormsModule } from '@angular/forms';
import { CoreChartComponent } from '@core/components/chart/chart';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS, FORM_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import {
    CoreCourseModuleMainActivityComponent,
    type WorkOfScreen,
} from '@core/features/course/classes/main-activity-component';
import { CoreCourseModuleInfoComponent } from '@core/features/course/components/module-info/module-info';
import { CoreSites } from '@core/services/sites';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreTimeUtils } from '@core/services/utils/time';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors, promiseWorks } from '@core/utils/promises';
import {
    AddonModChoice,
    type ChoiceOptionRecord,
    AddonModChoiceProvider,
    type ChoiceRecord,
    type ChoiceResultRecord,
} from '../../services/choice';
import { AddonModChoiceOffline } from '../../services/choice-offline';
import { AddonModChoiceSync } from '../../services/choice-sync';
import { mergeOfflineAnswer } from '../../services/merge-answer';

interface ChoiceResult extends ChoiceResultRecord {
    percentageamountfixed: string;
    expanded: boolean;
}

const NOTHING_SELECTED = -1;

/** Asks a question and shows what people have chosen. */
@Component({
    selector: 'addon-mod-choice-index',
    imports: [
        BASIC_PARTS,
        CoreChartComponent,
        CoreCourseModuleInfoComponent,
        CoreFormatTextDirective,
        CoreLoadingComponent,
        CoreUserAvatarComponent,
        FORM_PARTS,
        FormsModule,
        LIST_PARTS,
        NgTemplateOutlet,
    ],
    templateUrl: './index.html',
    styleUrl: './index.scss',
})
export class AddonModChoiceIndexComponent extends CoreCourseModuleMainActivityComponent implements OnInit {
    override component = AddonModChoiceProvider.COMPONENT;
    override pluginName = 'choice';

    choice?: ChoiceRecord;
    options: ChoiceOptionRecord[] = [];
    selectedOption = { id: NOTHING_SELECTED };
    choiceNotOpenYet = false;
    choiceClosed = false;
    openTimeReadable = '';
    closeTimeReadable = '';
    canEdit = false;
    canDelete = false;
    canSeeResults = false;
    publishInfo = '';
    results: ChoiceResult[] = [];

    /** For the chart of the results. */
    labels: string[] = [];
    data: number[] = [];

    protected hasAnsweredOnline = false;

    /** The answer as it was read. What differs from it the user has chosen since. */
    private readAnswer: number[] = [];
    private now = Date.now();

    constructor() {
        super('AddonModChoiceIndexComponent');
    }

    protected get hasVotes(): boolean {
        return this.data.some(count => count > 0);
    }

    get canSave(): boolean {
        return this.answer.length > 0;
    }

    /** Ids of the options that are chosen on the screen. */
    private get answer(): number[] {
        return this.choice?.allowmultiple
            ? this.options.filter(({ checked }) => checked).map(({ id }) => id)
            : [this.selectedOption.id].filter(id => id !== NOTHING_SELECTED);
    }

    override async ngOnInit(): Promise<void> {
        await super.ngOnInit();

        await this.loadContent(false, true);
    }

    async save(): Promise<void> {
        const { choice } = this;
        // The return key sends the form also while its button is disabled.
        if (!choice || !this.canSave) {
            return;
        }

        if (
            !choice.allowupdate &&
            !(await promiseWorks(CoreDomUtils.showConfirm(Translate.instant('core.areyousure'))))
        ) {
            return;
        }

        const isOnSite = await this.submit(async () => {
            const { answer } = this;
            const isSent = await AddonModChoice.submitResponse(choice.id, choice.name, this.courseId, answer);
            this.readAnswer = answer;

            return isSent;
        }, 'addon.mod_choice.cannotsubmit');

        if (isOnSite !== undefined) {
            this.analyticsLogEvent('mod_choice_view_choice', { data: { notify: 'choicesaved' } });
        }
    }

    async delete(): Promise<void> {
        const { choice } = this;
        if (!choice || !(await promiseWorks(CoreDomUtils.showDeleteConfirm('core.areyousure')))) {
            return;
        }

        const isOnSite = await this.submit(async () => {
            const isSent = await AddonModChoice.deleteResponses(choice.id, choice.name, this.courseId);
            this.showAnswer(choice, []);
            this.readAnswer = [];

            return isSent;
        }, 'addon.mod_choice.cannotsubmit');

        if (isOnSite !== undefined) {
            this.analyticsLogEvent('mod_choice_view_choice', { data: { action: 'delchoice' } });
        }
    }

    toggle(result: ChoiceResult): void {
        result.expanded = !result.expanded;
    }

    protected override async invalidateContent(): Promise<void> {
        await Promise.all([
            AddonModChoice.invalidateChoiceData(this.courseId),
            this.choice && AddonModChoice.invalidateOptions(this.choice.id),
            this.choice && AddonModChoice.invalidateResults(this.choice.id),
        ]);
    }

    protected override async fetchContent(): Promise<void> {
        this.now = Date.now();
        void ignoreErrors(this.askAhead());

        const choice = await AddonModChoice.getChoice(this.courseId, this.module.id);
        const timeopen = (choice.timeopen ?? 0) * 1000;
        const timeclose = (choice.timeclose ?? 0) * 1000;

        this.choice = { ...choice, timeopen, timeclose };
        this.openTimeReadable = timeopen ? CoreTimeUtils.userDate(timeopen) : '';
        this.closeTimeReadable = timeclose ? CoreTimeUtils.userDate(timeclose) : '';
        this.description = choice.intro;
        this.choiceNotOpenYet = timeopen > this.now;
        this.choiceClosed = !!timeclose && timeclose <= this.now;
        this.dataRetrieved.emit(choice);

        await this.fetchOptions(this.choice);
        await this.fetchResults(this.choice);
    }

    /** Asks for all at once: on a slow connection each answer takes its time. */
    private async askAhead(): Promise<void> {
        const { id: cmId, instance } = this.module;

        if (instance) {
            await Promise.all([
                AddonModChoice.getOptions(instance, { cmId }),
                AddonModChoice.getResults(instance, { cmId }),
            ]);
        }
    }

    protected override async logActivity(): Promise<void> {
        if (this.choice) {
            await AddonModChoice.logView(this.choice.id);
            this.analyticsLogEvent('mod_choice_view_choice');
        }
    }

    protected override getWork(): WorkOfScreen {
        const userId = CoreSites.getCurrentSite()?.getUserId() ?? 0;

        return {
            service: AddonModChoiceSync.instance,
            syncId: AddonModChoiceSync.getSyncId(this.module.instance ?? 0, userId),
        };
    }

    protected async fetchOptions(choice: ChoiceRecord): Promise<void> {
        const { now } = this;
        let options = await AddonModChoice.getOptions(choice.id, { cmId: this.module.id });

        // The user may have answered again since they were asked for. A newer load knows.
        if (now !== this.now) {
            return;
        }

        this.hasAnsweredOnline = options.some(({ checked }) => checked);
        if (this.hasOffline) {
            options = await this.getOfflineResponses(choice, options);
        }

        const { answer } = this;
        const isUnsaved = String(answer) !== String(this.readAnswer);
        const chosen = options.find(({ checked }) => checked);
        const isOpen = this.isChoiceOpen(choice);

        this.selectedOption = { id: (!choice.allowmultiple && chosen?.id) || NOTHING_SELECTED };
        this.canEdit = isOpen && (!!choice.allowupdate || !chosen);
        this.canDelete = isOpen && !!choice.allowupdate && !!chosen;
        this.options = options;
        this.readAnswer = this.answer;
        if (isUnsaved && this.canEdit) {
            this.showAnswer(choice, answer);
        }
        if (this.canEdit) {
            this.publishInfo = getPublishInfo(choice);
        }
    }

    private showAnswer({ allowmultiple }: ChoiceRecord, answer: number[]): void {
        if (allowmultiple) {
            this.options.forEach(option => (option.checked = answer.includes(option.id)));
        } else {
            this.selectedOption = { id: answer[0] ?? NOTHING_SELECTED };
        }
    }

    /** The options with the answer that waits to be sent. */
    protected async getOfflineResponses(
        choice: ChoiceRecord,
        options: ChoiceOptionRecord[],
    ): Promise<ChoiceOptionRecord[]> {
        return mergeOfflineAnswer(options, await AddonModChoiceOffline.getResponse(choice.id));
    }

    protected isChoiceOpen({ timeopen = 0, timeclose = 0 }: ChoiceRecord): boolean {
        return timeopen <= this.now && (!timeclose || timeclose > this.now);
    }

    protected async fetchResults(choice: ChoiceRecord): Promise<void> {
        if (this.choiceNotOpenYet) {
            this.canSeeResults = false;

            return;
        }

        const { now } = this;
        const results = await AddonModChoice.getResults(choice.id, { cmId: this.module.id });

        if (now !== this.now) {
            return;
        }

        this.results = results.map(result => ({
            ...result,
            percentageamountfixed: result.percentageamount.toFixed(1),
            expanded: this.results.some(({ id, expanded }) => id === result.id && expanded),
        }));
        this.labels = results.map(({ text }) => CoreTextUtils.cleanTags(text, { singleLine: true }));
        this.data = results.map(({ numberofuser }) => numberofuser);
        this.canSeeResults =
            results.some(({ numberofuser }) => numberofuser > 0) ||
            AddonModChoice.canStudentSeeResults(choice, this.hasAnsweredOnline);
    }
}

function getPublishInfo({ showresults, publish }: ChoiceRecord): string {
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

/*
 * Registers seven plug-ins that work inside activities, questions and profiles, each with one
 * handler and one method. The method returns a template and, where behaviour is needed, a script
 * whose value is an object of functions for the app to call. A componentInit among them prepares
 * what the template shows, mostly by setting fields on this. The rest turn the user's input into
 * answers, states or data to send, so names used in a template and in its script have to agree.
 */
import { definePlugin } from '../../kit/plug-ins';
import { SOURCE_BEHAVIOUR } from '../../kit/questions/question';

/** Asks for a promise before a quiz. */
definePlugin({
    component: 'quizaccess_honour',
    addon: 'quizaccess_honour',
    texts: { pluginname: 'Honour code', promise: 'This is my own work' },
    handlers: { honour: { delegate: 'AddonModQuizAccessRuleDelegate', method: 'form' } },
    methods: {
        // componentInit adds the control honour to the form, unticked at first. The checkbox looks
        // it up by that name, so both must change together. The round brackets about the script
        // make the braces an object literal; without them they would be read as a block.
        form: () => ({
            templates: `
                <ion-item lines="none" [formGroup]="form">
                    <ion-checkbox formControlName="honour">{{ 'plugin.quizaccess_honour.promise' | translate }}</ion-checkbox>
                </ion-item>`,
            javascript: `({
                componentInit() {
                    this.form.addControl('honour', this.FormBuilder.control(false));
                },
            })`,
        }),
    },
});

/** A number on a scale. */
definePlugin({
    component: 'qtype_slider',
    addon: 'qtype_slider',
    texts: { pluginname: 'Slider' },
    handlers: { slider: { delegate: 'CoreQuestionDelegate', method: 'question' } },
    methods: {
        // Takes the question apart from its HTML, which must contain an element of class qtext and
        // a range input, or componentInit throws. The input's own name is kept so that the answer
        // goes by the name the site gave it. With max="10" and value="4" the slider ends at 10 and
        // starts at the number 4. An answer that is missing or an empty string counts as
        // incomplete, but the string "0" is truthy and counts as complete. The standalone option
        // keeps ngModel from registering with a surrounding form.
        question: () => ({
            templates: `
                <core-format-text [text]="text" [component]="component" [componentId]="componentId" />
                <label class="ion-padding">
                    <input type="range" [attr.name]="name" min="0" [max]="max" [(ngModel)]="value" [ngModelOptions]="{ standalone: true }" [disabled]="review" />
                    {{ value }}
                </label>`,
            javascript: `({
                componentInit() {
                    const element = this.CoreDomUtils.convertToElement(this.question.html);
                    const input = element.querySelector('input[type=range]');
                    this.text = element.querySelector('.qtext').innerHTML;
                    Object.assign(this, { name: input.name, max: input.max, value: Number(input.value) });
                },
                isCompleteResponse: (question, answers) => (answers.answer ? 1 : 0),
                isGradableResponse: (question, answers) => (answers.answer ? 1 : 0),
            })`,
        }),
    },
});

/** Stars for the work of others. */
definePlugin({
    component: 'workshopform_stars',
    addon: 'workshopform_stars',
    texts: { pluginname: 'Stars', stars: 'Stars' },
    handlers: { stars: { delegate: 'AddonWorkshopAssessmentStrategyDelegate', method: 'form' } },
    methods: {
        // Answers and form.fields are matched by position alone, so their order must not change in
        // between. getOriginalValues makes one fresh object for each field, with 0 stars where
        // there is no grade yet, so moving a slider doesn't alter form.current.
        // prepareAssessmentData flattens the answers into one object: stars of 3 and 5 become
        // grade__idx_0: 3 and grade__idx_1: 5, each beside the dimensionid of its field.
        form: () => ({
            templates: `
                <label class="ion-padding" *ngFor="let answer of selectedValues">
                    {{ 'plugin.workshopform_stars.stars' | translate }}
                    <input type="range" min="0" max="5" [(ngModel)]="answer.stars" [ngModelOptions]="{ standalone: true }" [disabled]="!edit" />
                    {{ answer.stars }}
                </label>`,
            javascript: `({
                getOriginalValues: form => form.fields.map((_, index) => ({ stars: Number(form.current[index]?.grade ?? 0) })),
                prepareAssessmentData: (answers, form) =>
                    Object.fromEntries(
                        answers.flatMap(({ stars }, index) => [
                            ['dimensionid__idx_' + index, form.fields[index].dimensionid],
                            ['grade__idx_' + index, stars],
                        ]),
                    ),
            })`,
        }),
    },
});

/** A short word beside the grade. */
definePlugin({
    component: 'assignfeedback_stamp',
    addon: 'assignfeedback_stamp',
    texts: { pluginname: 'Stamp' },
    handlers: { stamp: { delegate: 'AddonModAssignFeedbackDelegate', method: 'view' } },
    methods: {
        // While editing, a draft goes before the saved text. An empty draft counts as well,
        // because ?? passes over only null and undefined, so a stamp that was cleared doesn't come
        // back. Otherwise the saved text is shown, and an empty one hides the whole item. Both
        // branches read editorfields[0], so the plug-in needs at least one editor field.
        view: () => ({
            templates: `
                <ion-input
                    *ngIf="edit"
                    name="stamp"
                    labelPlacement="stacked"
                    [label]="plugin.name"
                    [value]="draft.stamp ?? plugin.editorfields[0].text"
                ></ion-input>
                <ion-item *ngIf="!edit && plugin.editorfields[0].text">
                    <ion-label>
                        <h3>{{ plugin.name }}</h3>
                        <p>{{ plugin.editorfields[0].text }}</p>
                    </ion-label>
                </ion-item>`,
        }),
    },
});

/** A field of profiles. */
definePlugin({
    component: 'profilefield_colour',
    addon: 'profilefield_colour',
    texts: { pluginname: 'Colour' },
    handlers: { colour: { delegate: 'CoreUserProfileFieldDelegate', method: 'field' } },
    methods: {
        // The value serves as the colour of the dot and as the text beside it. If it isn't a valid
        // CSS colour, the browser ignores the style, and the dot keeps the colour of the text
        // around it.
        field: () => ({
            templates: `
                <ion-item>
                    <ion-label>
                        <p class="item-heading">{{ field.name }}</p>
                        <p><span [style.color]="field.value">●</span> {{ field.value }}</p>
                    </ion-label>
                </ion-item>`,
        }),
    },
});

/** Wants to know where an answer was looked up. */
definePlugin({
    component: `qbehaviour_${SOURCE_BEHAVIOUR}`,
    addon: `qbehaviour_${SOURCE_BEHAVIOUR}`,
    texts: { pluginname: 'With a source', source: 'Where did you look it up?' },
    handlers: { source: { delegate: 'CoreQuestionBehaviourDelegate', method: 'field' } },
    methods: {
        // The behaviour's name is filled in when this method runs, while the double braces are
        // left for the app to translate. componentInit finds the input whose name ends in -source
        // and keeps its full name, so that what is typed goes by the name the site chose; without
        // such an input the destructuring throws. determineNewState looks only at the answer
        // itself, so a blank source doesn't keep a question from being complete.
        field: () => ({
            templates: `
                <ion-input
                    [name]="name"
                    label="{{ 'plugin.qbehaviour_${SOURCE_BEHAVIOUR}.source' | translate }}"
                    labelPlacement="stacked"
                    [value]="source"
                    [readonly]="review"
                ></ion-input>`,
            javascript: `({
                componentInit() {
                    const { name, value } = this.CoreDomUtils.convertToElement(this.question.html)
                        .querySelector('input[name$="-source"]');
                    Object.assign(this, { name, source: value });
                },
                determineNewState: (component, attemptId, question) =>
                    ({ name: question.localAnswers.answer ? 'complete' : 'todo' }),
            })`,
        }),
    },
});

/** Asks where a submission was written. */
definePlugin({
    component: 'assignsubmission_place',
    addon: 'assignsubmission_place',
    texts: { pluginname: 'Place', label: 'Where were you?' },
    handlers: { place: { delegate: 'AddonModAssignSubmissionDelegate', method: 'view' } },
    methods: {
        // The input waits until place is defined, because componentInit has to look for an offline
        // submission first. getStart prefers what is stored offline, even an empty string, and
        // turns to the site's text if the lookup fails or holds no place. With Library on the site
        // and Train offline, editing starts at Train, and hasDataChanged compares against Train as
        // well. isEmpty looks at the site's text alone. Saving and syncing both write data.place,
        // the first from the input, the second from the offline data. The wrapping function keeps
        // the helpers shared between these functions.
        view: () => ({
            templates: `
                <ion-input
                    *ngIf="edit && place !== undefined"
                    name="place"
                    label="{{ 'plugin.assignsubmission_place.label' | translate }}"
                    labelPlacement="stacked"
                    [value]="place"
                ></ion-input>
                <ng-container *ngIf="!edit && place">
                    <h3>{{ plugin.name }}</h3>
                    <p>{{ place }}</p>
                </ng-container>`,
            javascript: `(() => {
                const { AddonModAssignOffline } = this;
                const getPlace = ({ editorfields: [field] = [] }) => field?.text ?? '';
                // What waits to be sent, or else what the site has.
                const getStart = (assign, submission, plugin) =>
                    AddonModAssignOffline.getSubmission(assign.id, submission.userid).then(
                        ({ plugindata }) => plugindata.place ?? getPlace(plugin),
                        () => getPlace(plugin),
                    );

                return {
                    async componentInit() {
                        this.place = await getStart(this.assign, this.submission, this.plugin);
                    },
                    isSupportedForEdit: () => true,
                    canEditOffline: () => true,
                    isEmpty: (assign, plugin) => !getPlace(plugin),
                    hasDataChanged: async (assign, submission, plugin, { place }) =>
                        place !== (await getStart(assign, submission, plugin)),
                    prepareSubmissionData(assign, submission, plugin, { place }, data) {
                        data.place = place;
                    },
                    prepareSyncData(assign, submission, plugin, { plugindata }, data) {
                        data.place = plugindata.place;
                    },
                };
            })()`,
        }),
    },
});

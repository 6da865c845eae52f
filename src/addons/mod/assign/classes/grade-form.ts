import { CoreError } from '@core/classes/errors/error';
import { completeStored, mergeForm } from '@core/classes/outbox/form-changes';
import type { ModuleGradeInfo } from '@core/features/course/services/types';
import type { GradeItemDisplay, GradeMenuOption } from '@core/features/grades/services/types';
import { ASSIGN_NO_GRADE } from '@core/site-protocol/assign';
import { Translate } from '@core/singletons/translate';
import { makeMenuFromList } from '@core/utils/menus';
import { formatFloat, unformatFloat } from '@core/utils/numbers';
import { getGivenFields, readGradeValue } from '../services/grade-fields';
import type { AssignGradeFields, AssignGradeStart, AssignOfflineGradeRow } from '../services/types';

export interface AssignOutcome {
    id: number;
    name: string;
    options: GradeMenuOption[];

    /** By it the site knows the outcome when it is graded. */
    itemNumber: number;

    /** 0 for none. */
    selectedId: number;

    /** Whether the student has had a value so far, which can be taken back. */
    hadValue: boolean;
}

interface GradeValues {
    /** As it was typed: an empty text is no 0. On a scale, the position of the chosen value from 1 on, or 0. */
    grade: string | number;

    /** By their item numbers. */
    outcomes: Record<number, number>;
    addAttempt: boolean;
    applyToAll: boolean;
    gradingStatus: string;

    /** What the grade is out of. Drafts of earlier versions of the app have none. */
    info?: AssignGradeStart['info'];
}

interface GradeOnSite {
    grade?: string | number;
    gradingStatus?: string;

    /** HTML. */
    comment?: string;

    /** Whether the next grade is for the whole team, unless the teacher says otherwise. */
    isForTeam?: boolean;

    /** A grade that waits to be sent. */
    waiting?: AssignOfflineGradeRow;
}

/** What a teacher enters beside the feedback, and what was there before. */
export class AssignGradeForm {
    grade: string | number = '';
    addAttempt = false;
    applyToAll = false;

    /** The next step of a marking workflow. */
    gradingStatus = '';

    readonly scale?: GradeMenuOption[];

    /** The highest grade; 0 when there is none. */
    readonly maxGrade: number;
    readonly outcomes: AssignOutcome[];
    private original: string;
    private hadGrade = false;

    /** The site's fields as the teacher has seen them. Unknown for a grade that an earlier version of the app has stored. */
    private began?: Partial<AssignGradeFields>;
    private readonly info: AssignGradeStart['info'];

    /** The grade of an earlier form. Since then, the assignment may have got another highest grade or scale. */
    private earlier?: { grade: string | number; info: AssignGradeStart['info'] };

    /** @param items What is graded in the activity: its outcomes among it. */
    constructor({ grade = 0, scale, outcomes = [] }: ModuleGradeInfo = {}, items: GradeItemDisplay[] = []) {
        this.info = { grade, scale };
        this.maxGrade = Math.max(0, grade);
        this.scale = scale && grade < 0 ? makeMenu(scale, 'core.grades.nograde') : undefined;
        this.outcomes = outcomes.flatMap(outcome => {
            const item = items.find(({ outcomeid }) => Number(outcomeid) === Number(outcome.id));
            const selectedId = Math.max(0, Number(item?.grade) || 0);

            return item?.itemnumber
                ? {
                      id: Number(outcome.id),
                      name: outcome.name,
                      options: makeMenu(outcome.scale, 'core.grades.nooutcome'),
                      itemNumber: item.itemnumber,
                      selectedId,
                      hadValue: selectedId > 0,
                  }
                : [];
        });
        this.setGrade(ASSIGN_NO_GRADE);
        this.original = this.serialize();
    }

    /** Shows what the site has, or what waits for it. From now on it counts as unchanged. */
    load({ comment = '', grade, gradingStatus = '', isForTeam = false, waiting }: GradeOnSite): void {
        const onSite: AssignGradeFields = {
            ...this.getChosen(),
            grade: readGradeValue(grade),
            workflowstate: gradingStatus,
            comment,
        };
        const { merged, began } = waiting
            ? mergeForm<AssignGradeFields>({ began: waiting.began?.fields ?? {}, own: getGivenFields(waiting), onSite })
            : { merged: onSite, began: onSite };

        this.began = waiting && !waiting.began ? undefined : began;
        this.setGrade(merged.grade);
        this.gradingStatus = merged.workflowstate;
        this.addAttempt = !!waiting?.addattempt;
        this.applyToAll = waiting ? !!waiting.applytoall : isForTeam;
        this.outcomes.forEach(outcome => (outcome.selectedId = merged[outcome.itemNumber] ?? outcome.selectedId));
        this.earlier = waiting?.began ? { grade: this.grade, info: waiting.began.info } : undefined;
        this.original = this.serialize();
        this.hadGrade = this.hasGrade;
    }

    /** What is sent is compared with it. */
    getStart(): AssignGradeStart | undefined {
        return this.began && { fields: this.began, info: this.enteredInfo };
    }

    hasChanged(): boolean {
        return this.serialize() !== this.original;
    }

    /** What is entered is on its way. */
    markAsSaved(): void {
        this.original = this.serialize();
    }

    /** Whether the student loses a grade. */
    takesGradeAway(): boolean {
        return this.hadGrade && !this.hasGrade;
    }

    /** A comment needs no grade. Throws when the user has to correct it. */
    getGrade(): number {
        const value = this.readGrade();
        // The site would refuse the others: perhaps much later, and the comment with them.
        if (value === undefined) {
            throw new CoreError(Translate.instant('core.grades.badgrade'));
        }

        return value;
    }

    /** A grade of the site, or one that was entered, as people write it. Empty without one. */
    describe(value?: string | number): string {
        const grade = value === 0 ? 0 : Number(value || ASSIGN_NO_GRADE);
        if (this.scale) {
            return grade > 0 ? (this.scale.find(option => option.value === grade)?.label ?? '') : '';
        }

        return value === undefined || grade < 0 ? '' : formatFloat(Number(value));
    }

    /** By their item numbers: those that the teacher has changed. The site keeps the values that it hears nothing of. */
    getOutcomes(): Record<number, number> {
        const { began } = this;

        return Object.fromEntries(
            this.outcomes
                .filter(({ hadValue, itemNumber, selectedId }) =>
                    began ? selectedId !== began[itemNumber] : selectedId || hadValue,
                )
                .map(({ itemNumber, selectedId }) => [itemNumber, selectedId]),
        );
    }

    /** All outcomes by their item numbers, 0 for those without a value. */
    getChosen(): Record<number, number> {
        return Object.fromEntries(this.outcomes.map(({ itemNumber, selectedId }) => [itemNumber, selectedId]));
    }

    /** The form as a text, to keep it on the device. */
    serialize(): string {
        const values: GradeValues = {
            grade: this.entered,
            outcomes: this.getChosen(),
            addAttempt: this.addAttempt,
            applyToAll: this.applyToAll,
            gradingStatus: this.gradingStatus,
            info: this.enteredInfo,
        };

        return JSON.stringify(values);
    }

    /** What `serialize` gave, as lines of plain text: the grade, the outcomes and the step of the workflow. */
    describeSerialized(text: string): string[] {
        const { grade, gradingStatus, outcomes } = JSON.parse(text) as GradeValues;

        return this.describeAll(this.scale ? this.describe(grade) : String(grade), gradingStatus, outcomes);
    }

    /** The same for what the site has, or what was given. */
    describeFields({ grade, workflowstate, ...outcomes }: Partial<AssignGradeFields>): string[] {
        return this.describeAll(this.describe(grade), workflowstate, outcomes as Record<number, number>);
    }

    /** What the assignment is graded with. */
    describeScale(): string {
        return (
            this.scale?.map(({ label }) => label).join(', ') ??
            Translate.instant('addon.mod_assign.gradeoutof', { $a: this.maxGrade })
        );
    }

    /**
     * Brings back what was changed in an earlier form. All else stays as it is.
     *
     * @param text From `serialize`.
     * @param original The same of what the earlier form began with. Without it, all fields count as changed.
     */
    restore(text: string, original = '{}'): void {
        const { info, ...own } = flatten(text);
        const { merged } = mergeForm({ began: flatten(original), own, onSite: flatten(this.serialize()) });
        const { grade, gradingStatus, addAttempt, applyToAll } = merged;

        if (info && grade === own.grade) {
            this.earlier = { grade, info };
        }
        Object.assign(this, { grade, gradingStatus, addAttempt, applyToAll });
        this.outcomes.forEach(outcome => (outcome.selectedId = merged[outcome.itemNumber] ?? outcome.selectedId));
    }

    /**
     * Takes the place of an earlier form in which the teacher has changed something.
     *
     * @param isSeen Whether the teacher knows what the site has now.
     */
    follow(form: AssignGradeForm, isSeen: boolean): void {
        const { began } = this;

        if (began && form.began && !isSeen) {
            const own = { ...form.getChosen(), grade: form.readGrade(), workflowstate: form.gradingStatus };
            this.began = mergeForm<Partial<AssignGradeFields>>({ began: form.began, own, onSite: began }).began;
        }
        this.restore(form.serialize(), form.original);
    }

    private describeAll(grade: string, gradingStatus = '', outcomes: Record<number, number>): string[] {
        const getLabel = ({ itemNumber, options }: AssignOutcome): string =>
            options.find(({ value }) => value === outcomes[itemNumber])?.label ?? '';

        return [
            grade || Translate.instant('core.grades.nograde'),
            ...this.outcomes
                .filter(({ itemNumber }) => itemNumber in outcomes)
                .map(outcome => `${outcome.name}: ${getLabel(outcome)}`),
            gradingStatus && Translate.instant(`addon.mod_assign.markingworkflowstate${gradingStatus}`),
        ].filter(Boolean);
    }

    private get entered(): string | number {
        return this.scale ? Number(this.grade) : String(this.grade ?? '').trim();
    }

    /** What the grade was out of when it was entered. */
    private get enteredInfo(): AssignGradeStart['info'] {
        return this.earlier?.grade === this.entered ? this.earlier.info : this.info;
    }

    private get hasGrade(): boolean {
        return this.scale ? Number(this.grade) > 0 : !!String(this.grade ?? '').trim();
    }

    private setGrade(grade: number): void {
        if (this.scale) {
            this.grade = Math.max(0, grade);
        } else {
            this.grade = grade < 0 ? '' : formatFloat(grade);
        }
    }

    /** Undefined for what is no valid grade. */
    private readGrade(): number | undefined {
        if (!this.hasGrade) {
            return ASSIGN_NO_GRADE;
        }
        if (this.scale) {
            return Number(this.grade);
        }

        const value = unformatFloat(this.grade, true);

        return value === false || Number(value) < 0 || (this.maxGrade && Number(value) > this.maxGrade)
            ? undefined
            : Number(value);
    }
}

/** Whether a form that was stored has the values of the present one. Both are from `serialize`. */
export function isSameGradeForm(stored: string, present: string): boolean {
    return (
        JSON.stringify(completeStored(JSON.parse(stored || '{}') as object, JSON.parse(present) as object)) === present
    );
}

/** The values of a form that was serialized. Outcomes have their item numbers. */
function flatten(text: string): Omit<GradeValues, 'outcomes'> & Record<number, number> {
    const { outcomes, ...values } = JSON.parse(text) as GradeValues;

    return { ...outcomes, ...values };
}

function makeMenu(list: string, emptyLabel: string): GradeMenuOption[] {
    return makeMenuFromList(list, Translate.instant(emptyLabel), ',', 0);
}

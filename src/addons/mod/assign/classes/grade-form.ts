import { CoreError } from '@core/classes/errors/error';
import type { ModuleGradeInfo } from '@core/features/course/services/types';
import type { GradeItemDisplay, GradeMenuOption } from '@core/features/grades/services/types';
import { ASSIGN_NO_GRADE } from '@core/site-protocol/assign';
import { Translate } from '@core/singletons/translate';
import { makeMenuFromList } from '@core/utils/menus';
import { formatFloat, unformatFloat } from '@core/utils/numbers';
import type { AssignOfflineGradeRow } from '../services/types';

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
}

interface GradeOnSite {
    grade?: string | number;
    gradingStatus?: string;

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

    /** @param items What is graded in the activity: its outcomes among it. */
    constructor({ grade = 0, scale, outcomes = [] }: ModuleGradeInfo = {}, items: GradeItemDisplay[] = []) {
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
        this.setGrade();
        this.original = this.serialize();
    }

    /** Shows what the site has, or what waits for it. From now on it counts as unchanged. */
    load({ grade, gradingStatus = '', isForTeam = false, waiting }: GradeOnSite): void {
        this.setGrade(waiting?.grade ?? grade);
        this.gradingStatus = waiting?.workflowstate ?? gradingStatus;
        this.addAttempt = !!waiting?.addattempt;
        this.applyToAll = waiting ? !!waiting.applytoall : isForTeam;
        this.outcomes.forEach(
            outcome => (outcome.selectedId = waiting?.outcomes[outcome.itemNumber] ?? outcome.selectedId),
        );
        this.original = this.serialize();
        this.hadGrade = this.hasGrade;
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
        if (!this.hasGrade) {
            return ASSIGN_NO_GRADE;
        }
        if (this.scale) {
            return Number(this.grade);
        }

        const value = unformatFloat(this.grade, true);
        // The site would refuse the others: perhaps much later, and the comment with them.
        if (value === false || Number(value) < 0 || (this.maxGrade && Number(value) > this.maxGrade)) {
            throw new CoreError(Translate.instant('core.grades.badgrade'));
        }

        return Number(value);
    }

    /** A grade of the site, or one that was entered, as people write it. Empty without one. */
    describe(value?: string | number): string {
        const grade = value === 0 ? 0 : Number(value || ASSIGN_NO_GRADE);
        if (this.scale) {
            return grade > 0 ? (this.scale.find(option => option.value === grade)?.label ?? '') : '';
        }

        return value === undefined || grade < 0 ? '' : formatFloat(Number(value));
    }

    /** By their item numbers. Those without a value are left out, unless it is taken back. */
    getOutcomes(): Record<number, number> {
        return Object.fromEntries(
            this.outcomes
                .filter(({ selectedId, hadValue }) => selectedId || hadValue)
                .map(({ itemNumber, selectedId }) => [itemNumber, selectedId]),
        );
    }

    /** The form as a text, to keep it on the device. */
    serialize(): string {
        const values: GradeValues = {
            grade: this.scale ? Number(this.grade) : String(this.grade ?? '').trim(),
            outcomes: Object.fromEntries(this.outcomes.map(outcome => [outcome.itemNumber, outcome.selectedId])),
            addAttempt: this.addAttempt,
            applyToAll: this.applyToAll,
            gradingStatus: this.gradingStatus,
        };

        return JSON.stringify(values);
    }

    /** What `serialize` gave, as lines of plain text: the grade, the outcomes and the step of the workflow. */
    describeSerialized(text: string): string[] {
        const { grade, gradingStatus, outcomes } = JSON.parse(text) as GradeValues;
        const getLabel = ({ itemNumber, options }: AssignOutcome): string =>
            options.find(({ value }) => value === outcomes[itemNumber])?.label ?? '';

        return [
            (this.scale ? this.describe(grade) : String(grade)) || Translate.instant('core.grades.nograde'),
            ...this.outcomes.map(outcome => `${outcome.name}: ${getLabel(outcome)}`),
            gradingStatus && Translate.instant(`addon.mod_assign.markingworkflowstate${gradingStatus}`),
        ].filter(Boolean);
    }

    /** Brings back what `serialize` gave. */
    restore(text: string): void {
        const { outcomes, ...values } = JSON.parse(text) as GradeValues;

        Object.assign(this, values);
        this.outcomes.forEach(outcome => (outcome.selectedId = outcomes[outcome.itemNumber] ?? outcome.selectedId));
    }

    private get hasGrade(): boolean {
        return this.scale ? Number(this.grade) > 0 : !!String(this.grade ?? '').trim();
    }

    private setGrade(value?: string | number): void {
        const grade = value === undefined || value === '' ? ASSIGN_NO_GRADE : Number(value);

        if (this.scale) {
            this.grade = Math.max(0, grade);
        } else {
            this.grade = grade < 0 ? '' : formatFloat(grade);
        }
    }
}

function makeMenu(list: string, emptyLabel: string): GradeMenuOption[] {
    return makeMenuFromList(list, Translate.instant(emptyLabel), ',', 0);
}

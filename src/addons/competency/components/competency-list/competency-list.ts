/*
 * Draws the competencies of a plan or of a course as one list of clickable rows, and leaves
 * loading and navigation to its parent. The parent hands in the items, the open one and a
 * callback; a click passes the same item object back through `select`. The open row is found by
 * comparing objects, not ids, so `selected` has to be an element of `competencies` itself. Rating
 * and outcome are worked out anew for each row, and a row without them leaves out the badge or the
 * line.
 */
import { Component, Input } from '@angular/core';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CorePlainNamePipe } from '@core/pipes/plain-name';
import type { CompetencyRating, CourseCompetencyItem, PlanCompetencyItem } from '../../services/types';

type ListedCompetency = PlanCompetencyItem | CourseCompetencyItem;

/** Competencies of a plan or a course, each with its rating. */
@Component({
    selector: 'addon-competency-list',
    imports: [BASIC_PARTS, CoreFormatTextDirective, CorePlainNamePipe, LIST_PARTS],
    template: `
        <ion-list class="core-card-list">
            @for (item of competencies; track item.competency.id) {
                <ion-item
                    button
                    detail
                    class="ion-text-wrap"
                    [attr.aria-current]="item === selected ? 'page' : null"
                    [core-action]="() => select(item)"
                >
                    <ion-label>
                        <core-format-text
                            [text]="item.competency.shortname"
                            [contextLevel]="contextLevel"
                            [contextInstanceId]="contextInstanceId"
                        />
                        @if (item.competency.idnumber) {
                            <p>{{ item.competency.idnumber }}</p>
                        }
                        @if (getOutcome(item); as outcome) {
                            <p>{{ 'addon.competency.uponcoursecompletion' | translate }} {{ outcome }}</p>
                        }
                        @if (getRating(item); as rating) {
                            <ion-badge [color]="rating.proficiency ? 'success' : 'medium'">
                                {{ rating.gradename | corePlainName }}
                            </ion-badge>
                        }
                    </ion-label>
                </ion-item>
            }
        </ion-list>
    `,
})
export class AddonCompetencyListComponent {
    @Input({ required: true }) competencies: ListedCompetency[] = [];
    @Input() selected?: ListedCompetency | null;

    /** What the names belong to. */
    @Input() contextLevel = 'system';
    @Input() contextInstanceId = 0;

    /** Whether completing the course does something that is worth telling. */
    @Input() showOutcome = false;

    /** Opens a competency. */
    @Input({ required: true }) select!: (item: ListedCompetency) => Promise<unknown>;

    protected getRating(item: ListedCompetency): CompetencyRating | undefined {
        // The cast only makes the fields of both kinds readable; an item still has those of its
        // own kind, and the others come out undefined.
        const { usercompetencycourse, usercompetencyplan, usercompetency } = item as CourseCompetencyItem &
            PlanCompetencyItem;
        // The narrowest rating wins: course, then plan, then the general one. Only null or
        // undefined moves on to the next, so a course rating with grade 0 is picked even if the
        // general one has grade 3, and the row then shows no badge.
        const rating = usercompetencycourse ?? usercompetencyplan ?? usercompetency;

        return rating?.grade ? rating : undefined;
    }

    /**
     * Only items with `ruleoutcomeoptions` can have an outcome. The first option marked as
     * selected gives the text; without one, undefined hides the line.
     */
    protected getOutcome(item: ListedCompetency): string | undefined {
        return this.showOutcome && 'ruleoutcomeoptions' in item
            ? item.ruleoutcomeoptions?.find(({ selected }) => selected)?.text
            : undefined;
    }
}

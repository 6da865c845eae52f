/*
 * Draws a card for each question it is given, and an empty box when there are none. The item's
 * template name decides between a chart, whose labels and numbers are repeated as a list below it,
 * and a plain list of answers. A long list is cut by getShown until its button puts the question's
 * id into the set of open ones. The component loads nothing itself: items come ready from the
 * parent.
 */
import { Component, Input } from '@angular/core';
import { CoreChartComponent } from '@core/components/chart/chart';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import type { FeedbackAnalysisItem } from '../../services/analysis';

/** How many answers in words a question shows at first. */
const FEW = 20;

/** What people have answered to each question: numbers as charts and as text, words as a list. */
@Component({
    selector: 'addon-mod-feedback-analysis',
    imports: [BASIC_PARTS, CoreChartComponent, CoreEmptyBoxComponent, CoreFormatTextDirective, LIST_PARTS],
    template: `
        @for (item of items; track item.id) {
            <ion-card>
                <ion-card-content>
                    <h2>
                        {{ item.num }}.
                        <core-format-text
                            [text]="item.name"
                            contextLevel="module"
                            [contextInstanceId]="module.id"
                            [courseId]="courseId"
                        />
                    </h2>
                    @switch (item.templateName) {
                        @case ('chart') {
                            <core-chart
                                [type]="item.chartType ?? 'bar'"
                                [labels]="item.labels ?? []"
                                [data]="item.chartData ?? []"
                                [height]="200"
                            />
                            <ul class="results">
                                @for (label of item.labels; track $index) {
                                    <li>
                                        <span dir="auto">{{ label }}</span>
                                        <strong>{{ item.chartData![$index] }}</strong>
                                    </li>
                                }
                            </ul>
                        }
                        @default {
                            <ul [class.numbers]="item.templateName === 'numeric'">
                                @for (answer of getShown(item); track $index) {
                                    <li dir="auto">{{ answer }}</li>
                                }
                            </ul>
                            @if (getShown(item).length < item.data.length) {
                                <ion-button fill="clear" [core-action]="() => open.add(item.id)">
                                    {{ 'addon.mod_feedback.showallanswers' | translate: { $a: item.data.length } }}
                                </ion-button>
                            }
                        }
                    }
                    @if (item.average) {
                        <p>
                            {{ 'addon.mod_feedback.average' | translate }}: <strong>{{ item.average }}</strong>
                        </p>
                    }
                </ion-card-content>
            </ion-card>
        } @empty {
            <core-empty-box icon="fas-chart-simple" [message]="'addon.mod_feedback.noanswers' | translate" />
        }
    `,
    styleUrl: './analysis.scss',
})
export class AddonModFeedbackAnalysisComponent {
    /**
     * Labels and chart data of an item belong together by position, so both need the same length
     * and order. An average that is empty or 0 isn't shown.
     */
    @Input({ required: true }) items!: FeedbackAnalysisItem[];
    /**
     * Its id is the context in which the questions' names are formatted.
     */
    @Input({ required: true }) module!: CourseModuleRecord;
    @Input({ required: true }) courseId!: number;

    /** The questions whose answers are all shown. */
    protected readonly open = new Set<number>();

    /**
     * The template calls this for the list and again to decide on the button. With 25 answers the
     * first call gives 20, and 20 < 25 brings up the button, which names all 25. After a tap the
     * whole list comes back, 25 < 25 fails and the button goes. Exactly 20 answers never have one.
     */
    protected getShown({ id, data }: FeedbackAnalysisItem): string[] {
        // Being open hangs on the question's id rather than on the item, so a question stays open
        // when fresh items replace the old ones.
        return this.open.has(id) ? data : data.slice(0, FEW);
    }
}

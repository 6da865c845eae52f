/*
 * Prepares a lesson's retakes overview for display, as a list of students and a list of labelled,
 * already formatted statistics. Both are derived from the input again on each change, and the
 * template reads them from there. Score figures are added only for lessons that are scored, times
 * whenever there is an overview. All percentages and times go through the two formatters at the
 * end, which show a missing figure as a dash.
 */
import { Component, Input, type OnChanges } from '@angular/core';
import { CoreEmptyBoxComponent } from '@core/components/empty-box/empty-box';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreUserAvatarComponent } from '@core/components/user-avatar/user-avatar';
import { CoreUtils } from '@core/services/utils/utils';
import { CoreTime } from '@core/singletons/time';
import { Translate } from '@core/singletons/translate';
import { round } from '../../judge/grade';
import { AddonModLessonHelper } from '../../services/lesson-helper';
import type { LessonRetakesOverview, LessonStudent } from '../../services/types';

interface Statistic {
    /** Language key. */
    label: string;
    value: string;
}

/** How the participants of a lesson have done, all together and one by one. */
@Component({
    selector: 'addon-mod-lesson-overview',
    imports: [BASIC_PARTS, CoreEmptyBoxComponent, CoreUserAvatarComponent, LIST_PARTS],
    templateUrl: './overview.html',
    styleUrl: './overview.scss',
})
export class AddonModLessonOverviewComponent implements OnChanges {
    /** Nothing before somebody has begun. */
    @Input() overview?: LessonRetakesOverview;

    /** Language key. */
    @Input({ required: true }) emptyText!: string;
    @Input({ required: true }) courseId!: number;
    @Input({ required: true }) openRetake!: (userId: number) => unknown;

    protected statistics: Statistic[] = [];
    protected students: LessonStudent[] = [];

    ngOnChanges(): void {
        const { overview } = this;

        // Without an overview both lists become empty, so nothing of an earlier one stays on the
        // screen.
        this.students = overview?.students ?? [];
        this.statistics = overview
            ? [
                  ...(overview.lessonscored
                      ? [
                            { label: 'averagescore', value: formatPercent(overview.avescore) },
                            { label: 'highscore', value: formatPercent(overview.highscore) },
                            { label: 'lowscore', value: formatPercent(overview.lowscore) },
                        ]
                      : []),
                  { label: 'averagetime', value: formatDuration(overview.avetime) },
                  { label: 'hightime', value: formatDuration(overview.hightime) },
                  { label: 'lowtime', value: formatDuration(overview.lowtime) },
              ]
            : [];
    }

    protected getLastRetake({ attempts }: LessonStudent): string {
        // The last entry is taken for the latest, without comparing times, so this relies on the
        // order of the list. A student without attempts gets an empty label.
        const last = attempts.at(-1);

        return last ? AddonModLessonHelper.getRetakeLabel(last, true) : '';
    }

    protected formatGrade(grade: number): string {
        return formatPercent(grade);
    }
}

/**
 * Only null becomes a dash; 0 is a real score and is formatted. 66.66667 is rounded to 66.67
 * before it is formatted. Being a constant below the class is fine, as it is called only from
 * methods, after the module has loaded.
 */
const formatPercent = (value: number | null): string =>
    value === null
        ? '–'
        : Translate.instant('core.percentagenumber', { $a: CoreUtils.formatFloat(round(Number(value), 2)) });

const formatDuration = (seconds: number | null): string => (seconds === null ? '–' : CoreTime.formatTime(seconds));

import type { SiteClock } from '@core/utils/site-clock';
import { AddonModQuiz, AddonModQuizProvider } from '../services/quiz';
import type { QuizAttempt } from '../services/types';
import { Alarm } from './alarm';

/** When the site has not decided, it is asked again so much later. Milliseconds. */
const ASK_AGAIN = 30_000;

/** The attempt whose end is watched. */
interface WatchedAttempt {
    attempt: QuizAttempt;

    /** In seconds. 0 for an attempt that never ends. */
    endTime: number;

    /** The names of the quiz's rules. They say when the time left is shown. */
    rules: readonly string[];
}

/** Watches the end of an attempt, which the site's clock decides. */
export class AttemptTimer {
    /** In seconds, while the time left is to be shown. */
    endTime?: number;

    private watched?: WatchedAttempt;
    private readonly endAlarm: Alarm;
    private readonly showAlarm: Alarm;

    /** @param timeUp The clock has reached the end, as far as it can be trusted. */
    constructor(
        readonly clock: SiteClock,
        timeUp: () => void,
    ) {
        this.endAlarm = new Alarm(clock, timeUp);
        this.showAlarm = new Alarm(clock, () => this.update());
    }

    /** True for an attempt that never ends. */
    get hasTimeLeft(): boolean {
        const { endTime = 0 } = this.watched ?? {};

        return endTime <= 0 || endTime * 1000 > this.clock.now();
    }

    watch(attempt: WatchedAttempt): void {
        this.watched = attempt;
        this.update();
    }

    /** Decides whether the time left is shown, and does so again when that may change. */
    update(): void {
        const { watched } = this;

        this.stop();
        if (!watched || watched.endTime <= 0) {
            return;
        }

        const { endTime } = watched;
        if (AddonModQuiz.shouldShowTimeLeft(watched.rules, watched.attempt, endTime)) {
            this.endTime = endTime;
            this.endAlarm.set(endTime * 1000);
        } else {
            const begin = (endTime - AddonModQuizProvider.QUIZ_SHOW_TIME_BEFORE_DEADLINE + 1) * 1000;
            this.showAlarm.set(begin > this.clock.now() ? begin : undefined);
        }
    }

    /** Calls back once more in a moment. */
    askAgain(): void {
        this.endAlarm.set(this.clock.now() + ASK_AGAIN);
    }

    stop(): void {
        this.endTime = undefined;
        this.endAlarm.set();
        this.showAlarm.set();
    }

    off(): void {
        this.endAlarm.off();
        this.showAlarm.off();
    }
}

/*
 * Runs three timers against the real clock: one past its end, one about to end and one with over
 * an hour left.
 */
import { useApp } from '../../../testing/unit/app';
import { render } from '../../../testing/unit/render';
import { CoreTimerComponent } from './timer';

const now = (): number => Math.floor(Date.now() / 1000);
const HOUR = 3600;

describe('timer', () => {
    const app = useApp();

    it('counts down, warns, and tells its end once', async () => {
        const log: string[] = [];
        const timers = [now() - 5, now() + 2, now() + HOUR + 125].map((endTime, position) => {
            const timer = render(app, CoreTimerComponent);
            timer.setInput('endTime', endTime);
            timer.setInput('timeUpText', 'Time is up');
            timer.instance.finished.subscribe(() => log.push(String(position)));

            return timer;
        });
        const [past, soon, later] = timers.map(timer => timer.location.nativeElement as HTMLElement);

        // 3725 seconds are 01:02:05; the range leaves three seconds for rendering.
        await vi.waitFor(() => expect(later.textContent).toMatch(/01:02:0[2-5]/));
        expect(later.className).not.toMatch(/under|ending/);
        // Two seconds are below the thresholds of both classes.
        expect([...soon.classList]).toEqual(expect.arrayContaining(['core-timer-under', 'core-timer-ending']));
        expect(soon.querySelector('[aria-live]')?.textContent).toMatch(/second/);

        await vi.waitFor(() => expect(soon.textContent).toContain('Time is up'));
        expect(past.textContent).toContain('Time is up');
        // The past timer ends at once, the other two seconds later; neither may report again at
        // its next rounds.
        expect(log).toEqual(['0', '1']);
    });
});

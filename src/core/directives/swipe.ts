import { Directive, EventEmitter, Output } from '@angular/core';

/** In pixels. Fingers that tap move a little. */
const SHORTEST_WAY = 30;

/** In milliseconds. Slower moves scroll or select. */
const LONGEST_TIME = 500;

/** Tells of quick moves of one finger over an element: `swipe` of all, the others of those in their direction. */
@Directive({
    selector: '[swipe], [swipeleft], [swiperight], [swipeup], [swipedown]',
    host: { '(touchstart)': 'start($event)', '(touchend)': 'end($event)' },
})
export class CoreSwipeDirective {
    @Output() readonly swipe = new EventEmitter<TouchEvent>();
    @Output() readonly swipeleft = new EventEmitter<TouchEvent>();
    @Output() readonly swiperight = new EventEmitter<TouchEvent>();
    @Output() readonly swipeup = new EventEmitter<TouchEvent>();
    @Output() readonly swipedown = new EventEmitter<TouchEvent>();

    private from?: { x: number; y: number; time: number };

    protected start({ touches: [touch, second], timeStamp }: TouchEvent): void {
        this.from = second ? undefined : { x: touch.clientX, y: touch.clientY, time: timeStamp };
    }

    protected end(event: TouchEvent): void {
        const { from } = this;
        this.from = undefined;
        if (!from || event.timeStamp - from.time > LONGEST_TIME) {
            return;
        }

        const [touch] = event.changedTouches;
        const [x, y] = [touch.clientX - from.x, touch.clientY - from.y];
        if (Math.hypot(x, y) < SHORTEST_WAY) {
            return;
        }

        this.swipe.emit(event);
        if (Math.abs(x) > Math.abs(y)) {
            (x < 0 ? this.swipeleft : this.swiperight).emit(event);
        } else {
            (y < 0 ? this.swipeup : this.swipedown).emit(event);
        }
    }
}

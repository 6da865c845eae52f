export class CoreMath {
    /** When the limits cross, the upper one wins. */
    static clamp(value: number, min: number, max: number): number {
        return Math.min(Math.max(value, min), max);
    }
}

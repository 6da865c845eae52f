/** Switches one element of a site's text on and off, and cleans up when the text goes. */
export abstract class ElementController {
    protected destroyed = false;

    constructor(protected enabled: boolean) {}

    enable(): void {
        if (!this.enabled) {
            this.enabled = true;
            this.onEnabled();
        }
    }

    disable(): void {
        if (this.enabled) {
            this.enabled = false;
            this.onDisabled();
        }
    }

    destroy(): void {
        if (!this.destroyed) {
            this.destroyed = true;
            this.onDestroy();
        }
    }

    protected abstract onEnabled(): void;
    protected abstract onDisabled(): void;

    protected onDestroy(): void {
        // Most hold nothing.
    }
}

import { LoadingController } from '@core/singletons/ionic';

/** One blocking overlay with a text. It can leave the screen for a while, as long as an alert needs it. */
export class CoreIonLoadingElement {
    private element?: HTMLIonLoadingElement;
    private isPaused = false;
    private isDismissed = false;
    private updating = Promise.resolve();
    private readonly dismissListeners: (() => void)[] = [];

    constructor(private text: string) {}

    /** Resolves when the overlay is on the screen. */
    present(): Promise<void> {
        return this.update();
    }

    /** Closes the overlay for good. */
    async dismiss(): Promise<void> {
        this.isDismissed = true;
        await this.update();
        this.dismissListeners.splice(0).forEach(listener => listener());
    }

    onDismiss(listener: () => void): void {
        this.dismissListeners.push(listener);
    }

    /** Resolves when the overlay is off the screen. */
    pause(): Promise<void> {
        this.isPaused = true;

        return this.update();
    }

    resume(): Promise<void> {
        this.isPaused = false;

        return this.update();
    }

    updateText(text: string): void {
        this.text = text;
        if (this.element) {
            this.element.message = text;
        }
    }

    /** One change after the other: an overlay that was forgotten would block the app for good. */
    private update(): Promise<void> {
        this.updating = this.updating.catch(() => undefined).then(() => this.showOrHide());

        return this.updating;
    }

    private async showOrHide(): Promise<void> {
        const isWanted = !this.isPaused && !this.isDismissed;

        if (isWanted && !this.element) {
            this.element = await LoadingController.create({ message: this.text });
            this.element.message = this.text;
            await this.element.present();
        } else if (!isWanted && this.element) {
            await this.element.dismiss();
            this.element = undefined;
        }
    }
}

/** The overlays that are open, in the order in which they were opened. */
export class LoadingModals {
    private readonly activeLoadingModals: CoreIonLoadingElement[] = [];

    /** The dialogs that need the screen. */
    private readonly dialogs = new Set<unknown>();

    async open(text: string): Promise<CoreIonLoadingElement> {
        const loading = new CoreIonLoadingElement(text);
        loading.onDismiss(() => {
            const position = this.activeLoadingModals.indexOf(loading);
            if (position >= 0) {
                this.activeLoadingModals.splice(position, 1);
            }
        });
        this.activeLoadingModals.push(loading);
        await loading.present();

        return loading;
    }

    /**
     * The newest goes first; what is opened later stays on screen. Resolves when all are gone: an alert that closes beside one
     * that is still leaving would leave the page hidden from screen readers.
     *
     * @param dialog Whatever needs the screen. They come back after `resume` for each.
     */
    async pause(dialog: unknown): Promise<void> {
        const arePaused = this.dialogs.size > 0;
        this.dialogs.add(dialog);
        if (arePaused) {
            return;
        }

        for (const loading of [...this.activeLoadingModals].reverse()) {
            await loading.pause();
        }
    }

    async resume(dialog: unknown): Promise<void> {
        this.dialogs.delete(dialog);
        for (const loading of [...this.activeLoadingModals]) {
            // Another dialog can have come meanwhile.
            if (this.dialogs.size) {
                return;
            }
            await loading.resume();
        }
    }
}

import { LoadingController } from '@core/singletons/ionic';

/** One blocking overlay with a text. It can leave the screen for a while, as long as an alert needs it. */
export class CoreIonLoadingElement {
    private element?: HTMLIonLoadingElement;
    private isPaused = false;
    private isDismissed = false;
    private leaving?: Promise<unknown>;
    private readonly dismissListeners: (() => void)[] = [];

    constructor(private text: string) {}

    async present(): Promise<void> {
        this.element = await LoadingController.create({ message: this.text });
        if (this.isDismissed || this.isPaused) {
            return;
        }

        await this.element.present();
    }

    /** Closes the overlay for good. */
    async dismiss(): Promise<void> {
        if (this.isDismissed) {
            return;
        }

        this.isDismissed = true;
        this.leaving = this.element?.dismiss();
        await this.leaving;
        this.dismissListeners.splice(0).forEach(listener => listener());
    }

    onDismiss(listener: () => void): void {
        this.dismissListeners.push(listener);
    }

    /** Resolves when the overlay is off the screen. */
    async pause(): Promise<void> {
        if (this.isDismissed || this.isPaused) {
            await this.leaving;

            return;
        }

        this.isPaused = true;
        await this.element?.dismiss();
    }

    async resume(): Promise<void> {
        if (this.isDismissed || !this.isPaused) {
            return;
        }

        this.isPaused = false;
        await this.present();
    }

    updateText(text: string): void {
        this.text = text;
        if (this.element) {
            this.element.message = text;
        }
    }
}

/** The overlays that are open, in the order in which they were opened. */
export class LoadingModals {
    private readonly active: CoreIonLoadingElement[] = [];
    private arePaused = false;

    async open(text: string): Promise<CoreIonLoadingElement> {
        const loading = new CoreIonLoadingElement(text);
        loading.onDismiss(() => {
            const position = this.active.indexOf(loading);
            if (position >= 0) {
                this.active.splice(position, 1);
            }
        });
        this.active.push(loading);
        await loading.present();

        return loading;
    }

    /**
     * The newest goes first; what is opened later stays on screen. Resolves when all are gone: an alert that closes beside one
     * that is still leaving would leave the page hidden from screen readers.
     */
    async pause(): Promise<void> {
        if (this.arePaused) {
            return;
        }

        this.arePaused = true;
        for (const loading of [...this.active].reverse()) {
            await loading.pause();
        }
    }

    async resume(): Promise<void> {
        this.arePaused = false;
        for (const loading of [...this.active]) {
            await loading.resume();
        }
    }
}

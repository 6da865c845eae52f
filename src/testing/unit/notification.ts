/** The browser's notifications: a new one closes the one with the same tag, as browsers do. */
export class FakeNotification extends EventTarget {
    /**
     * `permission` and `shown` are static, so they are shared by all tests in the same page until
     * something resets them.
     */
    static permission: NotificationPermission = 'granted';
    static requestPermission = async (): Promise<NotificationPermission> => 'granted';
    static shown: FakeNotification[] = [];

    readonly body?: string;
    readonly data?: unknown;
    readonly tag?: string;

    constructor(
        readonly title: string,
        options: NotificationOptions,
    ) {
        super();
        Object.assign(this, options);
        // Looked up before the push, or a notification with a new tag would find itself and close.
        // A missing tag matches nothing.
        const replaced = FakeNotification.shown.find(({ tag }) => tag && tag === this.tag);
        FakeNotification.shown.push(this);
        // Runs after the constructor has returned, so `shown` holds both notifications for a
        // moment.
        void Promise.resolve().then(() => replaced?.close());
    }

    close(): void {
        FakeNotification.shown = FakeNotification.shown.filter(other => other !== this);
        this.dispatchEvent(new Event('close'));
    }
}

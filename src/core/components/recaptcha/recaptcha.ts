import { type AfterViewInit, Component, ElementRef, EventEmitter, Input, Output, ViewChild } from '@angular/core';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreLang } from '@core/services/lang';
import { NgZone } from '@core/singletons/angular';
import { CorePromisedValue } from '@core/utils/promised-value';

/** What the service's script offers. */
interface Recaptcha {
    ready(callback: () => void): void;
    render(
        container: HTMLElement,
        options: { sitekey: string; theme: string; callback(answer: string): void; 'expired-callback'(): void },
    ): number;
    reset(widgetId: number): void;
}

const SCRIPT_URL = 'https://www.google.com/recaptcha/api.js?render=explicit';

/** The check of an outside service that a person fills in the form, for sites that ask for it. Loaded when it is shown. */
@Component({
    selector: 'core-recaptcha',
    imports: [BASIC_PARTS],
    template: `
        <div #container></div>
        @if (hasFailed) {
            <p role="alert">{{ 'core.errorrecaptcha' | translate }}</p>
            <ion-button fill="outline" [core-action]="() => load()">{{ 'core.tryagain' | translate }}</ion-button>
        }
    `,
})
export class CoreRecaptchaComponent implements AfterViewInit {
    /** The site's key for the service. */
    @Input({ required: true }) publicKey!: string;

    /** What to send to the site; an empty text once it is too old. */
    @Output() readonly answered = new EventEmitter<string>();

    @ViewChild('container', { static: true }) protected container!: ElementRef<HTMLElement>;

    protected hasFailed = false;
    private widgetId?: number;

    ngAfterViewInit(): void {
        void this.load();
    }

    /** An answer counts once: call this when the site has seen it. */
    reset(): void {
        if (this.widgetId !== undefined) {
            getRecaptcha()?.reset(this.widgetId);
            this.answered.emit('');
        }
    }

    protected async load(): Promise<void> {
        this.hasFailed = false;

        try {
            const recaptcha = await loadScript(await CoreLang.getCurrentLanguage());
            const answer = (text: string): void => NgZone.run(() => this.answered.emit(text));

            this.widgetId = recaptcha.render(this.container.nativeElement, {
                sitekey: this.publicKey,
                theme: document.documentElement.classList.contains('dark') ? 'dark' : 'light',
                callback: answer,
                'expired-callback': () => answer(''),
            });
        } catch {
            this.hasFailed = true;
        }
    }
}

function getRecaptcha(): Recaptcha | undefined {
    return (window as { grecaptcha?: Recaptcha }).grecaptcha;
}

async function loadScript(lang: string): Promise<Recaptcha> {
    if (!getRecaptcha()) {
        const loaded = new CorePromisedValue<void>();
        const script = document.createElement('script');
        script.src = `${SCRIPT_URL}&hl=${encodeURIComponent(lang)}`;
        script.onload = () => loaded.resolve();
        script.onerror = () => loaded.reject(new Error('The check can not be loaded'));
        document.head.append(script);

        try {
            await loaded;
        } finally {
            script.remove();
        }
    }

    const recaptcha = getRecaptcha();

    if (!recaptcha) {
        throw new Error('The check can not be loaded');
    }

    await new Promise<void>(resolve => recaptcha.ready(resolve));

    return recaptcha;
}

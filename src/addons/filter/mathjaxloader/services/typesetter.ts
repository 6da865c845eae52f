/** What the app uses of MathJax 2. */
interface MathJax {
    Hub: {
        /**
         * Milliseconds that the hub waits between sections of its work; typeset sets it to zero
         * for a moment.
         */
        processSectionDelay: number;
        Configured(): void;
        Queue(...jobs: unknown[]): void;
    };
    Localization: { setLocale(language: string): void };
}

/** The record that pages of the site have too, under the same name. */
export interface Typesetter {
    _lang: string;
    _configured: boolean;
    configure(params: { mathjaxconfig: string; lang: string }): void;
    _setLocale(): void;
    typeset(container: HTMLElement): void;
}

declare global {
    interface Window {
        MathJax?: MathJax;
        Q?: { filter_mathjaxloader?: Typesetter };
    }
}

export const EQUATION_CLASS = 'filter_mathjaxloader_equation';

/** MathJax waits for `Configured()`, so that the language is set before the first formula. */
const SCRIPT_URL = 'assets/lib/mathjax/MathJax.js?delayStartupUntil=configured';

export const DEFAULT_CONFIG = `
MathJax.Hub.Config({
    extensions: [
        "Safe.js", "tex2jax.js", "mml2jax.js", "MathEvents.js", "MathZoom.js", "MathMenu.js", "toMathML.js",
        "TeX/noErrors.js", "TeX/noUndefined.js", "TeX/AMSmath.js", "TeX/AMSsymbols.js", "fast-preview.js",
        "AssistiveMML.js", "[a11y]/accessibility-menu.js"
    ],
    jax: ["input/TeX", "input/MathML", "output/SVG"],
    showMathMenu: false,
    errorSettings: { message: ["!"] },
    skipStartupTypeset: true,
    messageStyle: "none"
});`;

/**
 * Shared by all callers, so that several texts asking at the same time add one script. It goes
 * back to undefined after a failure.
 */
let loading: Promise<void> | undefined;

/** Resolves also when the script can't be had; the next text with maths tries again. */
export function loadMathJax(): Promise<void> {
    loading ??= new Promise<void>(resolve => {
        const script = document.createElement('script');
        script.src = SCRIPT_URL;
        script.onload = () => resolve();
        script.onerror = () => {
            script.remove();
            // Cleared so that the next call adds a new script. As long as window.MathJax is
            // missing, typeset returns without queueing anything.
            loading = undefined;
            resolve();
        };
        document.head.append(script);
    });

    return loading;
}

export function createTypesetter(fixUseUrls: (element: Element) => void): Typesetter {
    return {
        _lang: '',
        _configured: false,

        configure({ mathjaxconfig, lang }) {
            const script = document.createElement('script');
            // The browser doesn't run a script of this type. MathJax reads it while starting up,
            // so configure has to come before the first typeset, which lets the startup go on.
            script.type = 'text/x-mathjax-config';
            script.text = mathjaxconfig;
            document.head.append(script);
            this._lang = lang;
        },

        _setLocale() {
            const { MathJax } = window;
            // Without MathJax the flag stays false, so a later typeset tries again. Once it is
            // true, this method does nothing more, even if configure has set another language.
            if (this._configured || !MathJax) {
                return;
            }

            MathJax.Hub.Queue(() => MathJax.Localization.setLocale(this._lang));
            MathJax.Hub.Configured();
            this._configured = true;
        },

        typeset(container) {
            this._setLocale();

            const hub = window.MathJax?.Hub;
            if (!hub) {
                return;
            }

            // The hub's own value is put back after the loop, so the zero doesn't outlast this
            // call.
            const delay = hub.processSectionDelay;
            hub.processSectionDelay = 0;
            for (const equation of container.querySelectorAll(`.${EQUATION_CLASS}`)) {
                // Two jobs for each equation, in this order: the queue calls hub.Typeset(equation)
                // and waits for it, so that fixUseUrls gets the element with its formula already
                // drawn.
                hub.Queue(['Typeset', hub, equation], [fixUseUrls, equation]);
            }
            hub.processSectionDelay = delay;
        },
    };
}

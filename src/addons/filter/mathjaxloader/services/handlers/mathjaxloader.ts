import { Injectable } from '@angular/core';
import type { CoreFilterFormatTextOptions, FilterData } from '@core/features/filter/services/filter';
import { CoreFilterDefaultHandler } from '@core/features/filter/services/handlers/default-filter';
import { CoreLang } from '@core/services/lang';
import { CoreSites } from '@core/services/sites';
import { NgZone } from '@core/singletons/angular';
import { CoreEvents } from '@core/singletons/events';
import { makeSingleton } from '@core/singletons/singletons';
import { wait } from '@core/utils/timing';
import { findLanguagePack } from '../languages';
import { createTypesetter, DEFAULT_CONFIG, EQUATION_CLASS, loadMathJax } from '../typesetter';

/** Since this version sites mark maths themselves. */
const SITE_MARKS_MATHS = '3.7';

const XLINK = 'http://www.w3.org/1999/xlink';
const SPAN_START = '<span class="nolink">';
const SPAN_END = '</span>';
const MAX_RETRIES = 20;
const RETRY_DELAY = 250;

/** Draws TeX and MathML formulas. The typesetter is big, so it's loaded with the first text that has any. */
@Injectable({ providedIn: 'root' })
export class AddonFilterMathJaxLoaderHandlerService extends CoreFilterDefaultHandler {
    override name = 'AddonFilterMathJaxLoaderHandler';
    override filterName = 'mathjaxloader';

    private initialized?: Promise<void>;

    /** Prepares the typesetter's settings, once. */
    initialize(): Promise<void> {
        return (this.initialized ??= this.configure());
    }

    override async filter(
        text: string,
        _filter?: FilterData,
        options: CoreFilterFormatTextOptions = {},
        siteId?: string,
    ): Promise<string> {
        const site = await CoreSites.getSite(siteId);

        if (
            (!options.wsNotFiltered && site.isVersionGreaterEqualThan(SITE_MARKS_MATHS)) ||
            text.includes(`class="${EQUATION_CLASS}"`) ||
            !/\\[[(]|\$\$/.test(text)
        ) {
            return text;
        }

        const wrapped = this.wrapMathInNoLink(text);

        return wrapped.changed ? `<span class="${EQUATION_CLASS}">${wrapped.text}</span>` : wrapped.text;
    }

    override async handleHtml(container: HTMLElement): Promise<void> {
        this.markFormulaScripts(container);
        if (!container.querySelector(`.${EQUATION_CLASS}`)) {
            return;
        }

        await this.initialize();
        // Its many timers change nothing that the app draws.
        await NgZone.runOutsideAngular(async () => {
            await loadMathJax();
            await this.waitForReady();
            window.Q?.filter_mathjaxloader?.typeset(container);
        });
    }

    /** Questions bring formulas the way that the typesetter itself keeps them. */
    private markFormulaScripts(container: HTMLElement): void {
        for (const formula of container.querySelectorAll('script[type^="math/"]')) {
            if (!formula.closest(`.${EQUATION_CLASS}`)) {
                const mark = document.createElement('span');
                mark.className = EQUATION_CLASS;
                formula.replaceWith(mark);
                mark.append(formula);
            }
        }
    }

    /** Makes the page's record of the typesetter, unless there is one. */
    loadJS(): void {
        window.Q ??= {};
        window.Q.filter_mathjaxloader ??= createTypesetter(element => this.fixUseUrls(element));
    }

    mapLanguageCode(language: string): string {
        return findLanguagePack(language) ?? CoreLang.getDefaultLanguage();
    }

    async waitForReady(retries = 0): Promise<void> {
        if (window.MathJax || retries >= MAX_RETRIES) {
            return;
        }

        await wait(RETRY_DELAY);
        await this.waitForReady(retries + 1);
    }

    /** Marks each formula, the outer one of nested ones, so that no other filter makes links in it. */
    protected wrapMathInNoLink(text: string): { text: string; changed: boolean } {
        let displayStart = -1;
        let displayEnd = '';
        let inlineStart = -1;
        let changed = false;

        for (let i = 1; i < text.length; i++) {
            const pair = text[i - 1] + text[i];
            let start = -1;

            if (displayStart >= 0) {
                if (pair === displayEnd) {
                    start = displayStart;
                    displayStart = -1;
                }
            } else if (pair === '\\[' || pair === '$$') {
                displayStart = i - 1;
                displayEnd = pair === '$$' ? '$$' : '\\]';
            } else if (pair === '\\(') {
                inlineStart = i - 1;
            } else if (pair === '\\)' && inlineStart >= 0) {
                start = inlineStart;
                inlineStart = -1;
            }

            if (start >= 0) {
                text = this.insertSpan(text, start, i);
                i += SPAN_START.length + SPAN_END.length;
                changed = true;
            }
        }

        return { text, changed };
    }

    /** @param end Index of the last character inside. */
    protected insertSpan(text: string, start: number, end: number): string {
        return text.slice(0, start) + SPAN_START + text.slice(start, end + 1) + SPAN_END + text.slice(end + 1);
    }

    /**
     * Formulas refer to the shapes of their letters by the address that the page had when the typesetter was loaded. The app
     * has moved on by then, and the letters would be looked for in another page.
     */
    protected fixUseUrls(element: Element): void {
        for (const use of element.querySelectorAll('use')) {
            const href = use.getAttributeNS(XLINK, 'href') ?? '';
            if (href.indexOf('#') > 0) {
                use.setAttributeNS(XLINK, 'href', href.slice(href.indexOf('#')));
            }
        }

        this.makeWideFormulasScroll(element);
    }

    /** Those inside a line. The others have a line of their own, which scrolls. */
    private makeWideFormulasScroll(element: Element): void {
        // What stands in a line has no width of this kind.
        let block = element.parentElement;
        while (block && !block.clientWidth) {
            block = block.parentElement;
        }

        for (const formula of element.querySelectorAll<HTMLElement>(':not(.MathJax_SVG_Display) > .MathJax_SVG')) {
            if (block && formula.offsetWidth > block.clientWidth) {
                Object.assign(formula.style, { display: 'block', overflow: 'auto hidden' });
            }
        }
    }

    private async configure(): Promise<void> {
        this.loadJS();

        CoreEvents.on(CoreEvents.LANGUAGE_CHANGED, language => {
            const { MathJax } = window;
            MathJax?.Hub.Queue(() => MathJax.Localization.setLocale(this.mapLanguageCode(language)));
        });

        window.Q?.filter_mathjaxloader?.configure({
            mathjaxconfig: DEFAULT_CONFIG,
            lang: this.mapLanguageCode(await CoreLang.getCurrentLanguage()),
        });
    }
}

export const AddonFilterMathJaxLoaderHandler = makeSingleton(AddonFilterMathJaxLoaderHandlerService);

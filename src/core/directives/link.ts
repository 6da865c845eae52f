/* eslint-disable @angular-eslint/prefer-inject -- links inside site texts get this directive by hand */
import { Directive, ElementRef, Input, type OnChanges, type OnInit, SecurityContext } from '@angular/core';
import type { SafeUrl } from '@angular/platform-browser';
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { CoreFileHelper } from '@core/services/file-helper';
import { CoreSites } from '@core/services/sites';
import { CoreCustomURLSchemes, type CoreCustomURLSchemesHandleError } from '@core/services/urlschemes';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreUrlUtils } from '@core/services/utils/url';
import { CoreUtils } from '@core/services/utils/utils';
import { DomSanitizer } from '@core/singletons/angular';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import { hiddenAddresses } from '@core/utils/hidden-addresses';
import { isTrueOrOne } from '@core/utils/values';
import { runAction } from './action';
import { CoreCollapsibleItemDirective } from './collapsible-item';

/** Opens a link the app's way: on a screen of its own where there is one, else outside. */
@Directive({ selector: '[core-link]' })
export class CoreLinkDirective implements OnChanges, OnInit {
    @Input() href?: string | SafeUrl;

    /** Lets the app open the address itself where it can. */
    @Input() capture?: boolean | string;
    @Input() autoLogin: boolean | string = true;
    @Input() showBrowserWarning: boolean | string = true;

    protected readonly element: HTMLElement;

    constructor(element: ElementRef<HTMLElement>) {
        this.element = element.nativeElement;
    }

    ngOnChanges(): void {
        // The address goes to this directive only. Without one the browser takes the element for no link: no key reaches it.
        if (this.href && this.element instanceof HTMLAnchorElement) {
            this.element.href = DomSanitizer.sanitize(SecurityContext.URL, this.href) ?? '';
        }
    }

    ngOnInit(): void {
        CoreDom.initializeClickableElementA11y(this.element, event =>
            runAction(this.element, event, () => this.performAction(event)),
        );
    }

    async performAction(event: Event): Promise<void> {
        // The event of a key is always cancelled here, so that the browser doesn't follow the link as well.
        if (event.defaultPrevented && !(event instanceof KeyboardEvent)) {
            return;
        }

        // The browser would take an empty address for the app's own, and restart the app.
        if (this.getAddress() || event.composedPath().some(part => CoreDom.closestLink(part))) {
            event.preventDefault();
            event.stopPropagation();
            await this.open();
        }
    }

    /** Opens the address, if there is one. */
    async open(): Promise<void> {
        const href = this.getAddress();
        if (!href || isScript(href)) {
            return;
        }

        const openIn = this.element.getAttribute('data-open-in');
        if (!isTrueOrOne(this.capture)) {
            return this.navigate(href, openIn);
        }

        const decoded = CoreTextUtils.decodeURI(href);
        // A script can hide behind escapes.
        if (isScript(decoded) || (await CoreContentLinksHelper.handleLink(decoded, undefined, true, true))) {
            return;
        }

        // An address inside of another one would lose its escapes.
        const isWebPage = CoreUrlUtils.isHttpURL(href) && !CoreUrlUtils.isLocalFileUrl(href);
        await (isWebPage ? this.openExternalLink(href, openIn) : this.navigate(decoded, openIn));
    }

    private getAddress(): string | null {
        const input = typeof this.href === 'object' ? DomSanitizer.sanitize(SecurityContext.URL, this.href) : this.href;

        return (
            input ||
            hiddenAddresses.get(this.element) ||
            this.element.getAttribute('href') ||
            this.element.getAttribute('xlink:href')
        );
    }

    protected async navigate(href: string, openIn?: string | null): Promise<void> {
        if (CoreUrlUtils.isLocalFileUrl(href)) {
            return this.openLocalFile(href);
        }

        if (href.startsWith('#')) {
            return this.scrollTo(CSS.escape(href.substring(1)));
        }

        if (CoreCustomURLSchemes.isCustomURL(href)) {
            try {
                return await CoreCustomURLSchemes.handleCustomURL(href);
            } catch (error) {
                return CoreCustomURLSchemes.treatHandleCustomURLError(error as CoreCustomURLSchemesHandleError);
            }
        }

        return this.openExternalLink(href, openIn);
    }

    /** Doesn't wait for a place that isn't there: the link would be busy for ever. */
    private async scrollTo(name: string): Promise<void> {
        const content = this.element.closest('ion-content');
        if (!name || !content) {
            return;
        }

        const selector = `#${name}, [name="${name}"]`;
        // Other chapters and posts of the page have footnotes of the same name.
        const text = this.element.closest('core-format-text');
        const target = text?.querySelector<HTMLElement>(selector) ?? content.querySelector<HTMLElement>(selector);
        if (!target) {
            return;
        }

        const folded = target.closest('.collapsible-collapsed');
        CoreDirectivesRegistry.resolve(folded, CoreCollapsibleItemDirective)?.toggleExpand(true);
        await CoreDom.scrollToElement(target);
    }

    protected async openLocalFile(path: string): Promise<void> {
        const filename = path.substring(path.lastIndexOf('/') + 1);

        if (!CoreFileHelper.isOpenableInApp({ filename })) {
            try {
                await CoreFileHelper.showConfirmOpenUnsupportedFile(false, { filename });
            } catch {
                return;
            }
        }

        try {
            await CoreUtils.openFile(path);
        } catch (error) {
            await CoreDomUtils.showErrorModal(error);
        }
    }

    protected async openExternalLink(href: string, openIn?: string | null): Promise<void> {
        const site = CoreSites.getCurrentSite();

        try {
            // Relative addresses in texts count from the site.
            const url = site && !CoreUrlUtils.getUrlScheme(href) ? new URL(href, `${site.getURL()}/`).href : href;
            const isWebPage = CoreUrlUtils.isHttpURL(url);
            const showBrowserWarning = isWebPage && isOn(this.showBrowserWarning);

            if (isWebPage && openIn === 'app') {
                await (site ? site.openInAppWithAutoLogin(url) : CoreUtils.openInApp(url));
            } else if (isWebPage && site && isOn(this.autoLogin)) {
                await site.openInBrowserWithAutoLogin(url, undefined, { showBrowserWarning });
            } else {
                await CoreUtils.openInBrowser(url, { showBrowserWarning });
            }
        } catch (error) {
            await CoreDomUtils.showErrorModal(error);
        }
    }
}

function isOn(value: boolean | string): boolean {
    return value !== false && value !== 'false';
}

function isScript(href: string): boolean {
    // Browsers pass over white space in the word.
    return /^(javascript|vbscript|data):/i.test(href.replace(/[\x00-\x20]/g, ''));
}

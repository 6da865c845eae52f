import {
    booleanAttribute,
    ChangeDetectorRef,
    Directive,
    ElementRef,
    EventEmitter,
    inject,
    Input,
    type OnChanges,
    type OnDestroy,
    Output,
    type SimpleChange,
    ViewContainerRef,
} from '@angular/core';
import type { ElementController } from '@core/classes/element-controllers/element-controller';
import type { CoreSite } from '@core/classes/site/site';
import { CoreCollapsibleItemDirective } from '@core/directives/collapsible-item';
import { CoreLinkDirective } from '@core/directives/link';
import { CoreFilter, type CoreFilterFormatTextOptions } from '@core/features/filter/services/filter';
import { CoreFilterDelegate } from '@core/features/filter/services/filter-delegate';
import { CoreFilterHelper } from '@core/features/filter/services/filter-helper';
import { CoreSites } from '@core/services/sites';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { CoreDom } from '@core/singletons/dom';
import { CoreSubscriptions } from '@core/singletons/subscriptions';
import type { SiteHtmlKind } from '@core/utils/clean-html';
import { CORE_REFRESH_CONTEXT } from '@core/utils/refresh-context';
import { completeAddresses } from '@core/utils/site-addresses';
import { nextTick } from '@core/utils/timing';
import { isTrueOrOne } from '@core/utils/values';
import { treatAppLinks } from './format-text/app-links';
import { createContent, createPlainContent, reachWideParts, showInParts } from './format-text/content';
import { addMagnifyingGlasses, getElementWidth } from './format-text/images';
import { SiteTextElements } from './format-text/elements';

const HEADINGS = 'h1, h2, h3, ion-header';

/**
 * Shows a text of the site: filtered, with its files from the device and its links opened by the app.
 *
 *     <core-format-text contextLevel="module" [contextInstanceId]="module.id" [text]="module.description" />
 */
@Directive({
    selector: 'core-format-text',
})
export class CoreFormatTextDirective implements OnChanges, OnDestroy {
    @Input() text?: string | null;
    @Input() siteId?: string = CoreSites.getCurrentSiteId();

    /** Whose files those of the text are. */
    @Input() component?: string;
    @Input() componentId?: string | number;

    /** Fits pictures to the screen. */
    @Input() adaptImg: boolean | string = true;

    /** Leaves out all tags. */
    @Input() clean?: boolean | string;

    /** With `clean`: everything in one line. */
    @Input() singleLine?: boolean | string;
    @Input() highlight?: string;

    /** Whether the site's filters apply; without it they do when there is a context. */
    @Input() filter?: boolean | string;
    @Input() contextLevel?: string;
    @Input() contextInstanceId?: number;
    @Input() courseId?: number;

    /** The site gave the text unfiltered. */
    @Input() wsNotFiltered?: boolean | string;

    /** What the text may hold. By default `notice` in headings and page headers, and `text` anywhere else. */
    @Input() kind?: SiteHtmlKind;

    /** A longer text is folded, in pixels. */
    @Input() maxHeight?: number;
    @Input({ transform: booleanAttribute }) hideIfEmpty = false;

    /** Stops its media and frames. */
    @Input({ transform: booleanAttribute }) disabled = false;

    @Output() readonly afterRender = new EventEmitter<void>();
    @Output() readonly onClick = new EventEmitter<void>();

    protected readonly element: HTMLElement = inject(ElementRef).nativeElement;
    protected elementControllers: ElementController[] = [];
    protected collapsible?: CoreCollapsibleItemDirective;
    private readonly viewContainerRef = inject(ViewContainerRef);
    private readonly changeDetector = inject(ChangeDetectorRef);
    private readonly refreshContext = inject(CORE_REFRESH_CONTEXT, { optional: true });
    private siteElements?: SiteTextElements;

    /** The newest text wins, however long the filters of an older one take. */
    private rendering = 0;

    /** The link of each click whose default action `holdLink` has prevented. */
    private readonly heldLinks = new WeakMap<Event, HTMLElement>();

    constructor() {
        CoreDirectivesRegistry.register(this.element, this);
        this.element.classList.add('core-loading');
        // Whoever wrote it may write from the right.
        this.element.dir ||= 'auto';
        this.element.innerHTML = '&nbsp;';
        // Here, not at each link: filters add some later.
        this.element.addEventListener('click', event => this.holdLink(event), { capture: true });
        this.element.addEventListener('click', event => this.elementClicked(event));
    }

    ngOnChanges(changes: Record<string, SimpleChange>): void {
        if (['text', 'highlight', 'filter', 'contextLevel', 'contextInstanceId'].some(input => changes[input])) {
            void this.formatAndRenderContents();

            return;
        }

        if (changes['disabled']) {
            this.elementControllers.forEach(controller => (this.disabled ? controller.disable() : controller.enable()));
        }
    }

    ngOnDestroy(): void {
        this.rendering++;
        this.release();
        this.collapsible?.ngOnDestroy();
        this.afterRender.complete();
    }

    /** Resolves once the text is shown, or has gone. */
    async ready(): Promise<void> {
        if (this.element.classList.contains('core-loading')) {
            await new Promise<void>(resolve => {
                CoreSubscriptions.once(this.afterRender, () => resolve(), undefined, resolve);
            });
        }
    }

    /** For what a filter puts into the text: it is switched off and cleaned up with the text's own elements. */
    addController(controller: ElementController): void {
        this.elementControllers.push(controller);
        if (this.disabled) {
            controller.disable();
        }
    }

    /**
     * Keeps the browser from following a link, before any element inside it can stop the click. The link is opened when the
     * click bubbles back, so that elements with an action of their own come first.
     */
    private holdLink(event: Event): void {
        const link = CoreDom.closestLink(event.target);
        if (link && !event.defaultPrevented) {
            event.preventDefault();
            this.heldLinks.set(event, link);
        }
    }

    elementClicked(event: Event): void {
        const link = this.heldLinks.get(event);
        if (link) {
            event.stopPropagation();
            const opener = new CoreLinkDirective(new ElementRef(link));
            opener.capture = true;
            void opener.open();

            return;
        }

        if (event.defaultPrevented) {
            return;
        }

        if (this.onClick.observed) {
            this.onClick.emit();
        } else if (this.text) {
            this.collapsible?.elementClicked(event);
        }
    }

    protected async formatAndRenderContents(): Promise<void> {
        const rendering = ++this.rendering;

        if (!this.text) {
            this.release();
            this.element.innerHTML = this.hideIfEmpty ? '' : '&nbsp;';
            void this.collapsible?.calculateHeight();

            return this.finishRender();
        }

        if (!this.element.getAttribute('singleLine')) {
            this.element.setAttribute('singleLine', String(isTrueOrOne(this.singleLine)));
        }

        this.text = this.text.trim();
        const site = await CoreSites.getSite(this.siteId).catch(() => undefined);
        this.fixContext(site);

        const { contextLevel = '', contextInstanceId = -1 } = this;
        const text = completeAddresses(this.text, site?.getURL());
        const options = this.getOptions();
        // Whoever has just signed out leaves texts behind that nothing filters any more.
        const filtering =
            !!site &&
            this.mustFilter() &&
            CoreFilterHelper.getFiltersAndFormatText(text, contextLevel, contextInstanceId, options, site.getId());

        // The site takes its time to tell which filters are on. Most are, so the text shows as if all were.
        const allFilters = filtering ? CoreFilterDelegate.getEnabledFilters(contextLevel, contextInstanceId) : [];
        let shown: string | undefined;
        if (!filtering || allFilters.length) {
            const guess = { ...this.getOptions(), contextLevel, filter: !!filtering };
            shown = await CoreFilter.formatText(text, guess, allFilters, site?.getId());
            await this.render(shown, guess, site, rendering);
        }

        const filtered = await filtering;
        if (!filtered) {
            return;
        }

        // Without a connection, the site may not be able to tell.
        const isKnown = options.filter !== undefined;
        if (shown === undefined || (isKnown && filtered.text !== shown && !isInUse(this.element))) {
            await this.render(filtered.text, options, site, rendering);
        }
        if (rendering === this.rendering && options.filter !== false) {
            void CoreFilterDelegate.handleHtml(
                this.element,
                isKnown ? filtered.filters : allFilters,
                this.viewContainerRef,
                options,
                [],
                this.component,
                this.componentId,
                site?.getId(),
            );
        }
    }

    private async render(
        text: string,
        options: CoreFilterFormatTextOptions,
        site: CoreSite | undefined,
        rendering: number,
    ): Promise<void> {
        const content = options.clean ? createPlainContent(text) : await createContent(text, this.getKind());
        if (rendering !== this.rendering) {
            return;
        }

        treatAppLinks(content, site, this.refreshContext ?? undefined);

        this.release();
        const siteElements = new SiteTextElements(content, {
            site,
            siteId: this.siteId,
            component: this.component,
            componentId: this.componentId,
            adaptImages: isTrueOrOne(this.adaptImg),
            isEnabled: !this.disabled,
        });
        this.siteElements = siteElements;
        this.elementControllers = siteElements.controllers;

        // Media that adapt themselves would disturb the measuring.
        this.element.classList.add('core-disable-media-adapt');
        if (!(await showInParts(this.element, content, () => this.siteElements === siteElements))) {
            return;
        }
        siteElements.start();
        if (!this.maxHeight) {
            // Long lists of names don't wait for a timer each.
            this.element.classList.remove('core-loading');
        }

        await nextTick();
        if (rendering !== this.rendering) {
            return;
        }

        if (this.collapsible) {
            void this.collapsible.calculateHeight();
        } else if (this.maxHeight) {
            this.collapsible = new CoreCollapsibleItemDirective(new ElementRef(this.element));
            this.collapsible.height = this.maxHeight;
            void this.collapsible.ngOnInit();
        }

        reachWideParts(this.element);
        void addMagnifyingGlasses(this.element, this.component, this.componentId);

        this.element.classList.remove('core-disable-media-adapt');
        await this.finishRender();
    }

    private getKind(): SiteHtmlKind {
        return this.kind ?? (this.element.closest(HEADINGS) ? 'notice' : 'text');
    }

    private getOptions(): CoreFilterFormatTextOptions {
        return {
            clean: isTrueOrOne(this.clean),
            singleLine: isTrueOrOne(this.singleLine),
            highlight: this.highlight,
            courseId: this.courseId,
            wsNotFiltered: isTrueOrOne(this.wsNotFiltered),
        };
    }

    private mustFilter(): boolean {
        return this.filter === undefined
            ? !!this.contextLevel && this.contextInstanceId !== undefined
            : isTrueOrOne(this.filter);
    }

    private fixContext(site?: CoreSite): void {
        if (this.contextLevel !== 'course') {
            return;
        }

        if (site && this.contextInstanceId !== undefined && this.contextInstanceId <= 0) {
            this.contextInstanceId = site.getSiteHomeId();
        }
        if (this.contextInstanceId === undefined && this.courseId !== undefined) {
            this.contextInstanceId = this.courseId;
        }
    }

    protected async finishRender(): Promise<void> {
        this.element.classList.remove('core-loading');
        this.changeDetector.markForCheck();
        await nextTick();
        this.afterRender.emit();
    }

    /** The width that the text has, measured also while it takes none. */
    protected getElementWidth(): Promise<number> {
        return getElementWidth(this.element);
    }

    private release(): void {
        this.elementControllers.forEach(controller => controller.destroy());
        this.elementControllers = [];
        this.siteElements?.destroy();
        this.siteElements = undefined;
    }
}

/** A text that somebody has begun to play, read out or fill in must not be taken away. */
function isInUse(element: HTMLElement): boolean {
    return (
        element.contains(document.activeElement) ||
        [...element.querySelectorAll<HTMLMediaElement>('audio, video')].some(({ played }) => played.length > 0) ||
        [...element.querySelectorAll<Field>('input, select, textarea')].some(isChanged)
    );
}

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/** Whether the field holds something else than the text gave it. */
function isChanged(field: Field): boolean {
    if (field instanceof HTMLSelectElement) {
        const first = [...field.options].find(({ defaultSelected }) => defaultSelected) ?? field.options[0];

        return !!first && !first.selected;
    }

    return field.value !== field.defaultValue || ('checked' in field && field.checked !== field.defaultChecked);
}

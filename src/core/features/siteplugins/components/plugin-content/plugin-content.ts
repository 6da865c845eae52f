import {
    booleanAttribute,
    Component,
    type DoCheck,
    EventEmitter,
    inject,
    Input,
    type KeyValueDiffer,
    KeyValueDiffers,
    type OnInit,
    Output,
    ViewChild,
} from '@angular/core';
import { Subject } from 'rxjs';
import { CoreWSError } from '@core/classes/errors/wserror';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreLoadErrorComponent } from '@core/components/load-error/load-error';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { BASIC_PARTS } from '@core/components/parts';
import { makeWayBack } from '@core/components/split-view/way-back';
import { CoreCompileHtmlComponent } from '@core/features/compile/components/compile-html/compile-html';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { CoreEvents } from '@core/singletons/events';
import { Translate } from '@core/singletons/translate';
import { openNewContent } from '../../directives/open-content';
import { untilSitePluginsLoaded } from '../../loading';
import { CoreSitePlugins, CoreSitePluginsProvider } from '../../services/siteplugins';
import type { ContentArguments, PluginContentResult } from '../../services/types';

type Data = Record<string, unknown>;

/**
 * Shows what a method of a plug-in answers: its first template, with its script. Both get the host's data, what the plug-in
 * has answered, and functions to load it again or to open something else.
 */
@Component({
    selector: 'core-site-plugins-plugin-content',
    imports: [BASIC_PARTS, CoreCompileHtmlComponent, CoreLoadErrorComponent, CoreLoadingComponent],
    template: `
        <core-loading [hideUntil]="dataLoaded" [fullscreen]="false">
            @if (error) {
                <core-load-error [inline]="isInline" [message]="error" [retry]="retry" />
            } @else {
                <core-compile-html
                    [text]="content"
                    [javascript]="javascript"
                    [jsData]="jsData"
                    [forceCompile]="forceCompile"
                />
            }
        </core-loading>
    `,
})
export class CoreSitePluginsPluginContentComponent implements OnInit, DoCheck {
    @Input({ required: true }) component!: string;
    @Input({ required: true }) method!: string;
    @Input() args?: ContentArguments;
    /** Of the plug-in's start; pages that are opened from here get it, too. */
    @Input() initResult?: PluginContentResult | null;
    /** Become members of the screen. What the plug-in answers is written into the same record. */
    @Input() data?: Data;
    @Input() preSets?: WSPreSets;
    /** The title of pages that are opened without one. */
    @Input() pageTitle?: string;
    /** Whether it is one of several things on its page: a failure then takes little room. */
    @Input({ transform: booleanAttribute }) isInline = false;

    /** Whether it loads again what was there. */
    @Output() readonly onLoadingContent = new EventEmitter<boolean | undefined>();
    @Output() readonly onContentLoaded = new EventEmitter<{ refresh: boolean; success: boolean }>();

    @ViewChild(CoreCompileHtmlComponent) compileComponent?: CoreCompileHtmlComponent;

    content?: string;
    javascript?: string;
    otherData?: Data;
    jsData?: Data;
    forceCompile = false;
    dataLoaded = false;
    /** For what is in the content, which may be drawn anew meanwhile. */
    readonly goBack = makeWayBack();
    /** Emits when what was read has to be forgotten. */
    readonly invalidateObservable = new Subject<void>();

    /** Why there is no content. */
    protected error = '';
    protected readonly retry = (): Promise<void> => this.refreshContent();

    private readonly differ: KeyValueDiffer<string, unknown> = inject(KeyValueDiffers).find({}).create();
    /** The newest question's answer is shown. */
    private latestFetch?: object;

    async ngOnInit(): Promise<void> {
        await this.fetchContent();
    }

    ngDoCheck(): void {
        if (this.data && this.jsData && this.differ.diff(this.data)) {
            Object.assign(this.jsData, this.data);
        }
    }

    /** Never rejects: a failure is shown. */
    async fetchContent(refresh?: boolean): Promise<void> {
        const fetch = (this.latestFetch = {});
        this.onLoadingContent.emit(refresh);
        this.forceCompile = false;

        const preSets = { ...this.preSets, component: this.preSets?.component ?? this.component };
        let success = false;

        try {
            if (this.content === undefined) {
                // A page can be opened by its address. The plug-in's texts, styles and `init` method come first.
                await untilSitePluginsLoaded();
                this.initResult = CoreSitePlugins.getInitResult(this.component, this.method, this.initResult);
            }

            const result = await CoreSitePlugins.getContent(this.component, this.method, this.args, preSets);
            if (this.latestFetch !== fetch) {
                return;
            }

            this.show(result);
            success = true;
        } catch (error) {
            if (this.latestFetch !== fetch) {
                return;
            }

            const message = error instanceof CoreWSError && CoreDomUtils.getErrorMessage(error);
            this.error = CoreTextUtils.cleanTags(message || Translate.instant('core.errorloadingcontent'));
        }

        this.dataLoaded = true;
        this.onContentLoaded.emit({ refresh: !!refresh, success });
    }

    /** Asks the site again. */
    async refreshContent(showSpinner = true): Promise<void> {
        if (showSpinner) {
            this.dataLoaded = false;
        }
        this.invalidateObservable.next();

        try {
            await CoreSitePlugins.invalidateContent(this.component, this.method, this.args);
        } finally {
            await this.fetchContent(true);
        }
    }

    /** Shows something else in this place. */
    updateContent(
        args?: ContentArguments,
        component?: string,
        method?: string,
        jsData?: Data,
        preSets?: WSPreSets,
    ): void {
        this.component = component || this.component;
        this.method = method || this.method;
        this.args = args;
        this.preSets = preSets ?? this.preSets;
        this.dataLoaded = false;
        if (jsData) {
            this.data = Object.assign(this.data ?? {}, jsData);
        }

        void this.fetchContent();
    }

    /** @param jsData True hands this screen's own data on. */
    openContent(
        title?: string,
        args: ContentArguments = {},
        component = this.component,
        method = this.method,
        jsData?: Data | true,
        preSets?: WSPreSets,
        ptrEnabled?: unknown,
    ): void {
        openNewContent(this, { title, args, component, method, jsData, preSets, ptrEnabled });
    }

    /** Has the row of an activity in its course show what the plug-in says now. */
    updateModuleCourseContent(cmId: number, alreadyFetched?: boolean): void {
        CoreEvents.trigger(CoreSitePluginsProvider.UPDATE_COURSE_CONTENT, { cmId, alreadyFetched });
    }

    /** Calls a function of the screen. Unless told otherwise, the call waits for the screen. */
    callComponentFunction(name: string, params?: unknown[], callWhenCreated?: boolean): unknown {
        return this.compileComponent?.callComponentFunction(name, params, callWhenCreated);
    }

    private show(result: PluginContentResult): void {
        this.error = '';
        this.content = result.templates[0]?.html ?? '';
        this.javascript = result.javascript;
        this.otherData = result.otherdata;
        this.forceCompile = true;
        this.data ??= {};
        this.jsData = Object.assign(this.data, CoreSitePlugins.createDataForJS(this.initResult, result), {
            fetchContent: this.fetchContent.bind(this),
            openContent: this.openContent.bind(this),
            refreshContent: this.refreshContent.bind(this),
            updateContent: this.updateContent.bind(this),
            updateModuleCourseContent: this.updateModuleCourseContent.bind(this),
        });
    }
}

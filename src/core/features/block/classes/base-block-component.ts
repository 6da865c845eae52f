import { Directive, Input, type OnChanges, type OnInit, type SimpleChanges } from '@angular/core';
import type { Params } from '@angular/router';
import { CoreLoader, type ShowContent } from '@core/classes/loader/loader';
import type { CourseBlock } from '@core/features/course/services/types';
import type { NavigationOptions } from '@core/services/navigator';
import { CoreLogger } from '@core/singletons/logger';

/**
 * Base of the components that show blocks. Override `fetchContent` to load what the block shows, and `invalidateContent` to
 * forget what is stored of it. What people choose in the block, if anything, is in `loader.choice`.
 */
@Directive()
export abstract class CoreBlockBaseComponent<Choice extends object = object> implements OnInit, OnChanges {
    /** A language key or a text. */
    @Input() title = '';
    @Input() block!: CourseBlock;

    /** "course" on the pages of courses, another one on the dashboard. */
    @Input() contextLevel = '';
    @Input() instanceId = 0;
    @Input() link?: string;
    @Input() linkParams?: Params;
    @Input() navOptions?: NavigationOptions;

    protected fetchContentDefaultError = 'core.errorloadingcontent';
    protected readonly logger: CoreLogger;
    protected readonly loader = new CoreLoader<Choice>({
        read: choice => this.fetchContent(choice),
        forget: () => this.invalidateContent(),
    });

    constructor(loggerName = 'CoreBlockBaseComponent') {
        this.logger = CoreLogger.getInstance(loggerName);
    }

    get loaded(): boolean {
        return !this.loader.isWaiting;
    }

    /** There is nothing to show: not even what was read before. */
    get loadFailed(): boolean {
        return this.loader.hasFailed && !this.loader.isLoaded;
    }

    async ngOnInit(): Promise<void> {
        await this.loadContent();
    }

    ngOnChanges(changes: SimpleChanges): void {
        // The page has read its blocks again.
        if (changes['block'] && !changes['block'].firstChange) {
            void this.loadContent();
        }
    }

    /** Forgets the stored data, which pages do before they read their blocks again. */
    async invalidateContent(): Promise<void> {
        // Most blocks have no data but what the page gives them.
    }

    /** Resolves with what puts the content on the screen. */
    protected async fetchContent(_choice: Choice): Promise<ShowContent | void> {
        // As above.
    }

    protected async refreshContent(showLoading = false): Promise<void> {
        this.loader.isWaiting ||= showLoading;
        await this.loader.refresh();
    }

    protected async loadContent(): Promise<void> {
        this.loader.errorText = this.fetchContentDefaultError;
        await this.loader.load();
    }
}

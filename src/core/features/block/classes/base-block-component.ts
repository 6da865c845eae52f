import { Directive, Input, type OnChanges, type OnInit, type SimpleChanges } from '@angular/core';
import type { Params } from '@angular/router';
import type { CourseBlock } from '@core/features/course/services/types';
import type { NavigationOptions } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreLogger } from '@core/singletons/logger';
import { ignoreErrors } from '@core/utils/promises';

/**
 * Base of the components that show blocks. Override `fetchContent` to load what the block shows, and `invalidateContent` to
 * forget what is stored of it.
 */
@Directive()
export abstract class CoreBlockBaseComponent implements OnInit, OnChanges {
    /** A language key or a text. */
    @Input() title = '';
    @Input() block!: CourseBlock;

    /** "course" on the pages of courses, another one on the dashboard. */
    @Input() contextLevel = '';
    @Input() instanceId = 0;
    @Input() link?: string;
    @Input() linkParams?: Params;
    @Input() navOptions?: NavigationOptions;

    loaded = false;

    /** There is nothing to show: not even what was read before. */
    loadFailed?: boolean;
    protected fetchContentDefaultError = 'Error getting block data.';
    protected readonly logger: CoreLogger;

    constructor(loggerName = 'CoreBlockBaseComponent') {
        this.logger = CoreLogger.getInstance(loggerName);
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

    protected async fetchContent(): Promise<void> {
        // As above.
    }

    protected async refreshContent(showLoading = false): Promise<void> {
        if (showLoading) {
            this.loaded = false;
        }

        await ignoreErrors(this.invalidateContent());
        await this.loadContent();
    }

    protected async loadContent(): Promise<void> {
        try {
            await this.fetchContent();
            this.loadFailed = false;
        } catch (error) {
            this.loadFailed ??= true;
            void CoreDomUtils.showErrorModalDefault(error, this.fetchContentDefaultError);
        }

        this.loaded = true;
    }
}

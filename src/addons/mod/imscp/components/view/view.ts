/*
 * Chooses a page of the package, finds an address for it and puts it in a frame. A load tries the
 * route's parameter, the page on show, the one viewed last and then the first entry with an
 * `href`. A choice from the table of contents goes through `loadItemHref`; like a load, it ends in
 * `showItem`, which makes a new frame and marks the entry. `followPage` is for moves inside of the
 * frame: it marks the entry and leaves the frame alone.
 */
import { Component, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { CoreError } from '@core/classes/errors/error';
import { CoreIframeComponent } from '@core/components/iframe/iframe';
import { CoreLoadingComponent } from '@core/components/loading/loading';
import { CoreNoticeComponent } from '@core/components/notice/notice';
import { CoreNavBarButtonsComponent } from '@core/components/navbar-buttons/navbar-buttons';
import { CoreNavigationBarComponent, type NavigationBarItem } from '@core/components/navigation-bar/navigation-bar';
import { BASIC_PARTS } from '@core/components/parts';
import { CoreCollapsibleFooterDirective } from '@core/directives/collapsible-footer';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import {
    CoreCourseModuleMainResourceComponent,
    type ShowContent,
} from '@core/features/course/classes/main-resource-component';
import type { TocEntry } from '@core/features/course/components/table-of-contents/table-of-contents';
import { CoreCourseTocPanelComponent } from '@core/features/course/components/table-of-contents/toc-panel';
import { CoreDomUtils } from '@core/services/utils/dom';
import { CoreTextUtils } from '@core/services/utils/text';
import { Translate } from '@core/singletons/translate';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModImscp } from '../../services/imscp';
import { createItemList, findPackageFile } from '../../services/package-contents';

/** Shows the pages of a content package one at a time. */
@Component({
    selector: 'addon-mod-imscp-view',
    imports: [
        BASIC_PARTS,
        CoreCollapsibleFooterDirective,
        CoreFormatTextDirective,
        CoreIframeComponent,
        CoreLoadingComponent,
        CoreNoticeComponent,
        CoreNavBarButtonsComponent,
        CoreNavigationBarComponent,
    ],
    templateUrl: './view.html',
    styleUrl: './view.scss',
})
export class AddonModImscpViewComponent extends CoreCourseModuleMainResourceComponent {
    protected override readonly service = AddonModImscp;

    /** The page before has told the site. */
    protected override logsView = false;
    protected items: TocEntry<string>[] = [];
    protected navigationItems: NavigationBarItem<TocEntry<string>>[] = [];
    protected currentHref?: string;

    /** A new one for each page: in an old frame, the way back would lead through all that it has shown. */
    protected frame = { src: '' };
    /**
     * Read once, when the component is made. Without the parameter it is undefined and is passed
     * over in the choice of a page.
     */
    private readonly initialHref = inject(ActivatedRoute).snapshot.queryParamMap.get('initialHref') ?? undefined;
    /**
     * Stays 0 until the first load is shown. `markItem` stores the last page under this id.
     */
    private packageId = 0;

    protected async showToc(): Promise<void> {
        const href = await CoreDomUtils.openSideModal<string>({
            component: CoreCourseTocPanelComponent,
            componentProps: { title: 'addon.mod_imscp.toc', entries: this.items, selected: this.currentHref },
        });

        // Without a chosen page, the one on show stays.
        if (href) {
            await this.loadItemHref(href);
        }
    }

    protected async loadItemHref(href: string): Promise<void> {
        try {
            // The address is awaited before anything changes. If there is none, the old page keeps
            // its frame and its mark.
            this.showItem(href, await this.getSrc(href));
        } catch (error) {
            void CoreDomUtils.showErrorModal(error);
        }
    }

    protected override async fetchContent(refresh = false): Promise<ShowContent> {
        const [download, imscp] = await Promise.all([
            this.downloadResourceIfNeeded(refresh),
            AddonModImscp.getActivity(this.courseId, this.module.id),
        ]);
        // Read after the download step has ended, not beside it.
        const items = createItemList(this.module.contents);
        // A page may have left the package since.
        const wanted = [this.initialHref, this.currentHref, await AddonModImscp.getLastItemViewed(imscp.id)];
        // The first candidate that is still in the list wins. Take a heading, 'a.html' and
        // 'b.html', with 'b.html' viewed last and nothing else wanted: the result is 'b.html'. Had
        // 'b.html' left the package, it would be 'a.html', because a heading has no id. A list of
        // headings alone gives undefined, and so the error below.
        const href = [...wanted, items.find(({ id }) => id)?.id].find(id => id && items.some(item => item.id === id));
        if (!href) {
            throw new CoreError('Empty TOC');
        }

        // Done before the function is handed back: a page without an address fails the load while
        // the fields still hold their old values.
        const src = await this.getSrc(href);

        return () => {
            // The id and the items must be set before `showItem`, which builds the navigation bar
            // from the items and stores the page under the id. Called first, it would make an
            // empty bar and store under 0 on the first load.
            this.packageId = imscp.id;
            this.items = items;
            this.showDownload(download);
            this.showItem(href, src);
            this.dataRetrieved.emit(imscp);
        };
    }

    private async getSrc(href: string): Promise<string> {
        try {
            return await AddonModImscp.getIframeSrc(this.module, href);
        } catch {
            // Whatever the cause was, the user gets this one message.
            throw new CoreError(Translate.instant('addon.mod_imscp.deploymenterror'));
        }
    }

    /** A link inside of a page may have led to another one. */
    protected followPage(path: string): void {
        // Gives the encoded path, such as 'sub/my%20page.html', or undefined for a heading or a
        // page that has no file.
        const findPath = (href?: string): string | undefined =>
            href && findPackageFile(this.module.contents, href)?.address;
        // Both sides are decoded before they are compared, so 'my%20page.html' and 'my page.html'
        // count as the same page.
        const shown = CoreTextUtils.decodeURIComponent(path);
        const isShown = (href?: string): boolean => CoreTextUtils.decodeURIComponent(findPath(href) ?? '') === shown;
        const item = this.items.find(({ id }) => isShown(id));

        // Two entries may lead to the same address, and the search gives the first of them. Asking
        // about the current entry too keeps the mark on the second if that was the one chosen. A
        // page that no entry names leaves the mark where it was.
        if (item?.id && !isShown(this.currentHref)) {
            this.markItem(item.id);
        }
    }

    private showItem(href: string, src: string): void {
        this.frame = { src };
        this.markItem(href);
    }

    private markItem(href: string): void {
        this.currentHref = href;
        // Made anew at each move, as `current` is part of every item. Headings stay in the bar but
        // are not enabled.
        this.navigationItems = this.items.map(item => ({
            item,
            title: item.title,
            current: item.id === href,
            enabled: !!item.id,
        }));
        // Neither awaited nor reported: if storing fails, the page is shown all the same.
        void ignoreErrors(AddonModImscp.storeLastItemViewed(this.packageId, href, this.courseId));
    }
}

/*
 * Takes its settings from the route once, at the start, and hands them to the list component,
 * which does the listing itself. The title follows the folder: it is worked out from the starting
 * path, and again whenever the list reports that another folder was opened.
 */
import { Component, type OnInit } from '@angular/core';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreNavigator } from '@core/services/navigator';
import { CoreSharedFilesListComponent } from '../../components/list/list';
import { getListTitle } from '../../title';

/** The shared files of an account, for looking at them and tidying up. */
@Component({
    selector: 'page-core-shared-files-list',
    imports: [CoreSharedFilesListComponent, PAGE_PARTS],
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start">
                    <ion-back-button [text]="'core.back' | translate" />
                </ion-buttons>
                <ion-title>
                    <h1>{{ title }}</h1>
                </ion-title>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            @if (title) {
                <core-shared-files-list
                    [siteId]="siteId"
                    [mimetypes]="mimetypes"
                    [manage]="manage"
                    [path]="path"
                    [showSitePicker]="showSitePicker"
                    (onPathChanged)="calculateTitle($event)"
                />
            }
        </ion-content>
    `,
})
export class CoreSharedFilesListPage implements OnInit {
    siteId?: string;
    mimetypes?: string[];
    manage = false;
    showSitePicker = false;
    path = '';
    title = '';

    ngOnInit(): void {
        this.siteId = CoreNavigator.getRouteParam('siteId');
        this.mimetypes = CoreNavigator.getRouteObjectParam('mimetypes');
        // Without the parameter the list is only for looking, as an absent value becomes false.
        this.manage = !!CoreNavigator.getRouteBooleanParam('manage');
        this.path = CoreNavigator.getRouteParam('path') ?? '';
        // The route speaks of hiding and the list of showing, hence the negation: without the
        // parameter the picker is there.
        this.showSitePicker = !CoreNavigator.getRouteParam('hideSitePicker');
        // Has to come after the path is read. The template draws the list only once there is a
        // title.
        this.calculateTitle(this.path);
    }

    /**
     * An empty or missing path stands for the top folder and gets the general title.
     */
    calculateTitle(path?: string): void {
        this.title = getListTitle(path);
    }
}

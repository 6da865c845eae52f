/*
 * Holds the screen of an activity type that has no page of its own. The route's data gives a
 * function that loads the screen's class, and this runs side by side with the reading of the
 * activity. Once both are there, the screen is created in the template's container, gets the
 * module and the course's id, and reports back through dataRetrieved. Enter and leave hooks are
 * tracked, because the page may be entered before its screen exists.
 */
import { Component, type ComponentRef, type Type, ViewChild, ViewContainerRef } from '@angular/core';
import type { ShowContent } from '@core/classes/loader/loader';
import { CoreLoadFailureComponent } from '@core/components/load-error/load-failure';
import { CoreLoadedComponent } from '@core/components/loaded/loaded';
import { PAGE_PARTS } from '@core/components/parts';
import { CoreCollapsibleFooterDirective } from '@core/directives/collapsible-footer';
import { CoreCollapsibleHeaderDirective } from '@core/directives/collapsible-header';
import { CoreContentDirective } from '@core/directives/content';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import { CoreCourseModuleMainActivityPage } from '../../classes/main-activity-page';
import type { CoreCourseModuleMainResourceComponent } from '../../classes/main-resource-component';
import { CoreCourseModuleNavigationComponent } from '../../components/module-navigation/module-navigation';
import { CoreCourseModuleDelegate } from '../../services/module-delegate';

/** Loads the screen of an activity type. */
export type LoadActivityScreen = () => Promise<Type<CoreCourseModuleMainResourceComponent>>;

/** The page of the activity types that have none of their own. Its route says which screen it holds. */
@Component({
    selector: 'page-core-course-activity',
    imports: [
        CoreCollapsibleFooterDirective,
        CoreCollapsibleHeaderDirective,
        CoreContentDirective,
        CoreCourseModuleNavigationComponent,
        CoreFormatTextDirective,
        CoreLoadFailureComponent,
        CoreLoadedComponent,
        PAGE_PARTS,
    ],
    templateUrl: './activity.html',
})
export class CoreCourseActivityPage extends CoreCourseModuleMainActivityPage {
    /**
     * Being static, it is resolved before the first change detection, so a screen can be created
     * at any time after that. In the template it must stay outside conditional blocks, where a
     * static query finds nothing.
     */
    @ViewChild('screen', { read: ViewContainerRef, static: true }) protected container!: ViewContainerRef;

    /**
     * Read once from the snapshot: it belongs to the route and doesn't change while the page
     * lives.
     */
    protected readonly ownsNavigation = !!this.route.snapshot.data['ownsNavigation'];

    /** Lists that stand beside what they lead to scroll by themselves, with a refresher and errors of their own. */
    protected ownsContent = false;
    private screen?: ComponentRef<CoreCourseModuleMainResourceComponent>;
    /**
     * Whether the page is in view now, for a screen that arrives late.
     */
    private isEntered = false;

    protected override async readActivity(): Promise<ShowContent> {
        // Neither waits for the other. If one fails the whole reading fails, and no screen is
        // created.
        const [show, screenClass] = await Promise.all([
            super.readActivity(),
            (this.route.snapshot.data['loadScreen'] as LoadActivityScreen)(),
        ]);

        // Nothing is shown yet: the caller gets a function to run when it is ready. The parent's
        // part runs first, as showScreen reads the module and the course's id.
        return () => {
            show();
            this.showScreen(screenClass);
        };
    }

    override ionViewDidEnter(): void {
        // Set before the parent's hook, so the flag is already right for whatever that hook does.
        this.isEntered = true;
        super.ionViewDidEnter();
    }

    override ionViewDidLeave(): void {
        // A screen that finishes loading after the user has left must not be told that it was
        // entered.
        this.isEntered = false;
        super.ionViewDidLeave();
    }

    private showScreen(screenClass: Type<CoreCourseModuleMainResourceComponent>): void {
        // A type without the page's refresher is one that looks after its own content.
        this.ownsContent = !CoreCourseModuleDelegate.displayRefresherInSingleActivity(this.module.modname);
        this.screen = this.container.createComponent(screenClass);
        // The inputs are set before the new component's first change detection, so its ngOnInit
        // already finds them.
        this.screen.setInput('module', this.module);
        this.screen.setInput('courseId', this.courseId);
        this.activityComponent = this.screen.instance;
        // Subscribed before the hooks below are called, so data that they bring about isn't
        // missed.
        this.activityComponent.dataRetrieved.subscribe(data => this.updateData(data));
        // If the page was entered during loading, its hooks passed before there was a screen to
        // receive them. They are made up for here, in Ionic's order.
        if (this.isEntered) {
            this.activityComponent.ionViewWillEnter();
            this.activityComponent.ionViewDidEnter();
        }
    }
}

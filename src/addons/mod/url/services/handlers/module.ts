import { Injectable, type Type } from '@angular/core';
import { CoreConstants } from '@core/constants';
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { CoreModuleHandlerBase, READING_FEATURES } from '@core/features/course/classes/module-base-handler';
import { CoreCourse } from '@core/features/course/services/course';
import type { ActivityTypeHandler, ModuleDisplayData } from '@core/features/course/services/module-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreAnalytics, CoreAnalyticsEventType } from '@core/services/analytics';
import type { NavigationOptions } from '@core/services/navigator';
import { CoreDomUtils } from '@core/services/utils/dom';
import { makeSingleton } from '@core/singletons/singletons';
import { ignoreErrors } from '@core/utils/promises';
import { AddonModUrl } from '../url';
import { AddonModUrlHelper } from '../url-helper';

/** Milliseconds within which a link that opens by itself has been opened by the link before it. */
const CHAIN_PAUSE = 10_000;

/** Links in a course. Most of them open at once; the others show their page first. */
@Injectable({ providedIn: 'root' })
export class AddonModUrlModuleHandlerService extends CoreModuleHandlerBase implements ActivityTypeHandler {
    static readonly PAGE_NAME = 'mod_url';

    readonly name = 'AddonModUrl';
    readonly modName = 'url';
    protected override readonly pageName = AddonModUrlModuleHandlerService.PAGE_NAME;

    readonly supportedFeatures = READING_FEATURES;

    /** Links that have led to one another since the user's last tap. */
    private readonly chain = new Set<number>();
    private chainTime = 0;

    override getData(module: CourseModuleRecord): ModuleDisplayData {
        const getIcon = (): string => {
            const typeIcon = AddonModUrl.guessIcon(module.contents?.[0]?.fileurl);

            return CoreCourse.getModuleIconSrc(module.modname, module.modicon, typeIcon || undefined);
        };
        const button = {
            hidden: true,
            icon: 'fas-link',
            label: 'core.openmodinbrowser',
            action: (_: Event, opened: CourseModuleRecord, courseId: number) => this.openAddress(opened, courseId),
        };
        const data: ModuleDisplayData = {
            icon: getIcon(),
            title: module.name,
            class: 'addon-mod_url-handler',
            showDownloadButton: false,
            action: (event, opened, _, options) => this.tap(event, opened, options),
            buttons: [button],
        };

        // The course is shown before the site has told where its links lead.
        void this.hideLinkButton(module).then(isHidden => {
            button.hidden = isHidden;
            data.icon = getIcon();
        });

        return data;
    }

    async getMainComponent(): Promise<Type<unknown>> {
        return (await import('../../components/index/index')).AddonModUrlIndexComponent;
    }

    /** Whether a tap leads to the address, and not to the page about it. */
    async shouldOpenLink(module: CourseModuleRecord): Promise<boolean> {
        try {
            const [{ fileurl }] = await this.getContents(module);

            if (fileurl && (await CoreContentLinksHelper.canHandleLink(fileurl, undefined, undefined, true))) {
                return true;
            }
        } catch {
            return false;
        }

        const url = await ignoreErrors(AddonModUrl.getActivity(module.course ?? 0, module.id));
        const display = AddonModUrl.getFinalDisplayType(url);

        return (
            display === CoreConstants.RESOURCELIB_DISPLAY_OPEN || display === CoreConstants.RESOURCELIB_DISPLAY_POPUP
        );
    }

    async hideLinkButton(module: CourseModuleRecord): Promise<boolean> {
        const contents = await ignoreErrors(this.getContents(module));

        return !contents?.[0]?.fileurl;
    }

    /** Who never sees its page couldn't tick it off there. */
    manualCompletionAlwaysShown(module: CourseModuleRecord): Promise<boolean> {
        return this.shouldOpenLink(module);
    }

    iconIsShape(module?: CourseModuleRecord, modicon?: string): boolean {
        return !(module?.modicon ?? modicon)?.startsWith('assets/img/files/');
    }

    async logView(module: CourseModuleRecord): Promise<void> {
        const { instance, course, completiondata } = module;

        if (instance) {
            await ignoreErrors(
                AddonModUrl.logView(instance).then(() => CoreCourse.checkModuleCompletion(course ?? 0, completiondata)),
            );
        }

        void CoreAnalytics.logEvent({
            type: CoreAnalyticsEventType.VIEW_ITEM,
            ws: 'mod_url_view_url',
            name: module.name,
            data: { id: instance, category: 'url' },
            url: `/mod/url/view.php?id=${module.id}`,
        });
    }

    private async tap(event: Event, module: CourseModuleRecord, options?: NavigationOptions): Promise<void> {
        const modal = await CoreDomUtils.showModalLoading();
        let opensLink: boolean;

        try {
            opensLink = await this.shouldOpenLink(module);
        } finally {
            await modal.dismiss();
        }

        // One that leads back to itself, perhaps through another one, would go on for ever.
        if (event.isTrusted || Date.now() - this.chainTime > CHAIN_PAUSE) {
            this.chain.clear();
        }
        if (!opensLink || this.chain.has(module.id)) {
            this.chain.clear();
            await this.openActivityPage(module, module.course ?? 0, options);

            return;
        }

        this.chain.add(module.id);
        await this.openAddress(module, module.course ?? 0);
    }

    private async openAddress(module: CourseModuleRecord, courseId: number): Promise<void> {
        // It is on the device before it is sent. On a slow network the address would open late, and browsers refuse that.
        void this.logView(module);
        void ignoreErrors(CoreCourse.storeModuleViewed(courseId, module.id));

        const contents = await ignoreErrors(this.getContents(module));
        if (contents?.[0]?.fileurl) {
            this.chainTime = Date.now();
            await AddonModUrlHelper.open(contents[0].fileurl);
        }
    }

    /** One request for all links of the course. */
    private getContents(module: CourseModuleRecord): ReturnType<typeof CoreCourse.getModuleContents> {
        return CoreCourse.getModuleContents(module, undefined, undefined, false, false, undefined, 'url');
    }
}

export const AddonModUrlModuleHandler = makeSingleton(AddonModUrlModuleHandlerService);

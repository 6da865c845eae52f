/*
 * Adds an entry for reports to the user menu, for people who have at least one to read. The checks
 * look at different things: whether reports are on at all, whether the place that asks is the user
 * menu, and whether the user's list has anything in it. A tap on the entry stops the event and
 * goes to the reports page of the site.
 */
import { Injectable } from '@angular/core';
import {
    CoreUserDelegateContext,
    CoreUserDelegateService,
    type ProfileHandler,
    type ProfileHandlerData,
} from '@core/features/user/services/user-delegate';
import { CoreNavigator } from '@core/services/navigator';
import { makeSingleton } from '@core/singletons/singletons';
import { areReportsEnabled } from '../../enabled';
import { REPORTS_PAGE_NAME } from '../../constants';

/** Leads from the user menu to the site's reports. */
@Injectable({ providedIn: 'root' })
export class CoreReportBuilderUserHandlerService implements ProfileHandler {
    readonly name = 'CoreReportBuilder';
    readonly priority = 100;
    readonly type = CoreUserDelegateService.TYPE_NEW_PAGE;
    readonly cacheEnabled = true;

    isEnabled(): boolean {
        return areReportsEnabled();
    }

    async isEnabledForContext(context: CoreUserDelegateContext): Promise<boolean> {
        return context === CoreUserDelegateContext.USER_MENU;
    }

    /** Most people have none. */
    async isEnabledForUser(): Promise<boolean> {
        // Imported on demand, so that registering this handler doesn't load the reports service.
        const { CoreReportBuilder } = await import('../reportbuilder');

        // The first page of the list is enough to tell, as it is empty only if there are no
        // reports.
        return (await CoreReportBuilder.getReports()).length > 0;
    }

    getDisplayData(): ProfileHandlerData {
        return {
            icon: 'fas-table-list',
            title: 'core.reportbuilder.reports',
            class: 'core-report-builder-user-handler',
            action: async event => {
                event.preventDefault();
                event.stopPropagation();
                await CoreNavigator.navigateToSitePath(REPORTS_PAGE_NAME);
            },
        };
    }
}

export const CoreReportBuilderUserHandler = makeSingleton(CoreReportBuilderUserHandlerService);

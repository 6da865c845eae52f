import { isTrueOrOne } from '@core/utils/values';
import { Md5 } from 'ts-md5';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreNavigator } from '@core/services/navigator';
import type { CoreSitePluginsPluginContentComponent } from '../components/plugin-content/plugin-content';
import type { ContentArguments } from '../services/types';

/** What an element of a template opens. What is missing is that of the content around it. */
export interface NewContent {
    component?: string;
    method?: string;
    args: ContentArguments;
    title?: string;
    /** True hands on what the screen has. */
    jsData?: Record<string, unknown> | true;
    samePage?: unknown;
    preSets?: WSPreSets;
    ptrEnabled?: unknown;
}

/** Opens other content of a plug-in: in a page of its own, or in place of what is there. */
export function openNewContent(content: CoreSitePluginsPluginContentComponent | null, target: NewContent): void {
    const { args, preSets, ptrEnabled, samePage } = target;
    const component = target.component || content?.component;
    const method = target.method || content?.method;
    const jsData = (target.jsData === true ? content?.data : target.jsData) ?? {};

    if (isTrueOrOne(samePage)) {
        content?.updateContent(args, component, method, jsData, preSets);
    } else if (component && method) {
        const path = `siteplugins/content/${component}/${method}/${Md5.hashStr(JSON.stringify(args))}`;
        const title = target.title || content?.pageTitle;

        void CoreNavigator.navigateToSitePath(path, {
            params: { title, args, initResult: content?.initResult, jsData, preSets, ptrEnabled },
        });
    }
}

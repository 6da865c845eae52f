import { Component, inject, type OnInit, ViewChild } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { WSPreSets } from '@core/classes/site/types';
import { PAGE_PARTS } from '@core/components/parts';
import { CorePlainNamePipe } from '@core/pipes/plain-name';
import { CoreNavigator } from '@core/services/navigator';
import { isFalseOrZero } from '@core/utils/values';
import { CoreSitePluginsPage } from '../../classes/plugin-page';
import { CoreSitePluginsPluginContentComponent } from '../../components/plugin-content/plugin-content';
import { untilSitePluginsLoaded } from '../../loading';
import type { ContentArguments, PluginContentResult } from '../../services/types';

/** A page that a plug-in fills as a whole. */
@Component({
    selector: 'page-core-site-plugins-content',
    imports: [CorePlainNamePipe, CoreSitePluginsPluginContentComponent, PAGE_PARTS],
    templateUrl: './content.html',
})
export class CoreSitePluginsContentPage extends CoreSitePluginsPage implements OnInit {
    @ViewChild(CoreSitePluginsPluginContentComponent) content?: CoreSitePluginsPluginContentComponent;

    protected readonly component = CoreNavigator.getRouteParam<string>('component') ?? '';
    protected readonly method = CoreNavigator.getRouteParam<string>('method') ?? '';
    /** A text, or the key of one of the plug-in's own. */
    protected readonly title = CoreNavigator.getRouteParam<string>('title') ?? '';
    protected readonly args = CoreNavigator.getRouteObjectParam<ContentArguments>('args');
    protected readonly initResult = CoreNavigator.getRouteObjectParam<PluginContentResult>('initResult');
    protected readonly preSets = CoreNavigator.getRouteObjectParam<WSPreSets>('preSets');
    protected readonly canRefresh = !isFalseOrZero(CoreNavigator.getRouteParam('ptrEnabled'));
    /** A copy: the page that opened this one may have given its own, and goes on with it. */
    protected readonly data = { ...CoreNavigator.getRouteObjectParam<Record<string, unknown>>('jsData') };
    protected isTitleKnown = false;
    /** The tabs of the home page stand below its header. */
    protected readonly hasOwnHeader = !inject(ActivatedRoute).snapshot.data['isTab'];

    async ngOnInit(): Promise<void> {
        await untilSitePluginsLoaded();
        this.isTitleKnown = true;
    }
}

import { Directive, ElementRef, inject, Input, type OnInit } from '@angular/core';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreDom } from '@core/singletons/dom';
import { CoreSitePluginsPluginContentComponent } from '../components/plugin-content/plugin-content';
import type { ContentArguments } from '../services/types';
import { collectData } from './form-data';
import { openNewContent } from './open-content';

/** Opens other content of the plug-in when the element is tapped. */
@Directive({ selector: '[core-site-plugins-new-content]' })
export class CoreSitePluginsNewContentDirective implements OnInit {
    @Input() component?: string;
    @Input() method?: string;
    @Input() args?: ContentArguments;
    @Input() title?: string;
    /** What the plug-in has answered joins the arguments: the names in a list, or with any other value all. */
    @Input() useOtherData?: unknown;
    /** Name or id of a form whose values join the arguments. */
    @Input() form?: string;
    @Input() jsData?: Record<string, unknown> | true;
    @Input() samePage?: unknown;
    @Input() preSets?: WSPreSets;
    @Input() ptrEnabled?: unknown;

    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly parentContent = inject(CoreSitePluginsPluginContentComponent, { optional: true });

    ngOnInit(): void {
        CoreDom.initializeClickableElementA11y(this.element, event => this.open(event));
    }

    private open(event: Event): void {
        event.preventDefault();
        event.stopPropagation();

        openNewContent(this.parentContent, {
            ...this.getTarget(),
            args: collectData(this.element, this.parentContent, this.args, this.useOtherData, this.form),
        });
    }

    private getTarget(): Omit<Parameters<typeof openNewContent>[1], 'args'> {
        const { component, method, title, jsData, samePage, preSets, ptrEnabled } = this;

        return { component, method, title, jsData, samePage, preSets, ptrEnabled };
    }
}

import { Directive, ElementRef, EventEmitter, inject, Input, type OnDestroy, type OnInit, Output } from '@angular/core';
import type { Subscription } from 'rxjs';
import type { WSPreSets } from '@core/classes/site/types';
import { CoreLogger } from '@core/singletons/logger';
import { ignoreErrors } from '@core/utils/promises';
import { CoreSitePluginsPluginContentComponent } from '../components/plugin-content/plugin-content';
import { collectData } from '../directives/form-data';
import { CoreSitePlugins } from '../services/siteplugins';
import type { ContentArguments } from '../services/types';

/** Base of the attributes with which a template calls functions of the site. */
@Directive()
export class CoreSitePluginsCallWSBaseDirective implements OnInit, OnDestroy {
    @Input() name!: string;
    @Input() params?: ContentArguments;
    @Input() preSets?: WSPreSets;
    /** What the plug-in has answered joins the parameters: the names in a list, or with any other value all. */
    @Input() useOtherDataForWS?: unknown;
    /** Name or id of a form whose values join the parameters. */
    @Input() form?: string;

    @Output() readonly onSuccess = new EventEmitter<unknown>();
    @Output() readonly onError = new EventEmitter<unknown>();
    @Output() readonly onDone = new EventEmitter<void>();

    protected readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    protected readonly parentContent = inject(CoreSitePluginsPluginContentComponent, { optional: true });
    protected readonly logger = CoreLogger.getInstance('CoreSitePluginsCallWS');
    private refreshes?: Subscription;

    ngOnInit(): void {
        this.refreshes = this.parentContent?.invalidateObservable.subscribe(() => void ignoreErrors(this.invalidate()));
    }

    ngOnDestroy(): void {
        this.refreshes?.unsubscribe();
    }

    async callWS(): Promise<void> {
        try {
            const result = await CoreSitePlugins.callWS(this.name, this.getParamsForWS(), this.getPreSets());

            this.onSuccess.emit(result);
            void this.wsCallSuccess(result);
        } catch (error) {
            this.onError.emit(error);
            this.logger.error(`Error calling WS ${this.name}`, error);

            throw error;
        } finally {
            this.onDone.emit();
        }
    }

    /** Forgets the stored answers, also those that a download has fetched with other parameters. */
    async invalidate(): Promise<void> {
        await Promise.all([
            CoreSitePlugins.invalidateCallWS(this.name, this.getParamsForWS(), this.preSets),
            CoreSitePlugins.invalidateAllCallWSForMethod(this.name),
        ]);
    }

    protected getPreSets(): WSPreSets | undefined {
        return this.preSets;
    }

    protected getParamsForWS(): ContentArguments {
        return collectData(this.element, this.parentContent, this.params, this.useOtherDataForWS, this.form);
    }

    /** What follows when the site has answered. */
    protected wsCallSuccess(_result: unknown): void | Promise<void> {
        // Up to the attribute.
    }
}

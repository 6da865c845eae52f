import { Directive, ElementRef, inject, Input, type OnInit, type Type, ViewChild } from '@angular/core';
import { CoreDynamicComponent } from '@core/components/dynamic-component/dynamic-component';
import { BASIC_PARTS, LIST_PARTS } from '@core/components/parts';
import { CoreFileComponent } from '@core/components/file/file';
import { CoreFormatTextDirective } from '@core/directives/format-text';
import type { RemoteFileInfo } from '@core/services/file-helper';
import { CoreDirectivesRegistry } from '@core/singletons/directives-registry';
import { nextTick } from '@core/utils/timing';
import { ASSIGN_COMPONENT } from '../../component';
import { AddonModAssign } from '../../services/assign';
import { AddonModAssignHelper } from '../../services/assign-helper';
import type { AssignPluginRecord, AssignRecord, AssignSubmissionRecord } from '../../services/types';

/** For the `imports` of the hosts, which share a template. */
export const PLUGIN_HOST_PARTS = [
    BASIC_PARTS,
    CoreDynamicComponent,
    CoreFileComponent,
    CoreFormatTextDirective,
    LIST_PARTS,
] as const;

/** What the delegates of both kinds of plug-ins can tell. */
interface PluginDelegate {
    getPluginName(plugin: AssignPluginRecord): string;
    isPluginSupported(type: string): boolean;
}

/**
 * Base of the hosts of plug-ins. It decides once how a part is shown: by the plug-in's own component or, without one, as text
 * and files. Who reads the part anew makes a new host.
 */
@Directive()
export abstract class AddonModAssignPluginHost implements OnInit {
    @Input() assign?: AssignRecord;
    @Input() submission?: AssignSubmissionRecord;
    @Input() plugin?: AssignPluginRecord;
    @Input() edit = false;

    @ViewChild(CoreDynamicComponent) protected dynamicComponent?: CoreDynamicComponent;

    readonly component = ASSIGN_COMPONENT;
    pluginComponent?: Type<object>;

    /** The inputs of the plug-in's own component. */
    data?: Record<string, unknown>;
    text = '';
    files: RemoteFileInfo[] = [];
    notSupported = false;

    /** There is nothing to wait for. */
    pluginLoaded = false;

    protected abstract readonly delegate: PluginDelegate;
    protected abstract readonly subtype: string;

    private deciding?: Promise<void>;

    constructor() {
        CoreDirectivesRegistry.register(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement, this);
    }

    ngOnInit(): void {
        this.deciding = this.decide();
    }

    /** Resolves when the part is complete. */
    async ready(): Promise<void> {
        await this.deciding;
        // Its component is there after this round of drawing.
        await nextTick();
        await this.dynamicComponent?.callComponentMethod('ready');
    }

    /** Has the plug-in forget what it has read. */
    async invalidate(): Promise<void> {
        await this.dynamicComponent?.callComponentMethod('invalidate');
    }

    protected abstract getComponent(plugin: AssignPluginRecord): Promise<Type<unknown> | undefined>;

    /** Inputs that only plug-ins of this kind have. */
    protected abstract getOwnData(): Record<string, unknown>;

    private async decide(): Promise<void> {
        const { assign, delegate, edit, plugin, submission } = this;
        const name = plugin && delegate.getPluginName(plugin);
        if (!assign || !plugin || !name) {
            this.pluginLoaded = true;

            return;
        }

        plugin.name = name;
        this.pluginComponent = (await this.getComponent(plugin)) as Type<object> | undefined;
        if (this.pluginComponent) {
            const configs = AddonModAssignHelper.getPluginConfig(assign, this.subtype, plugin.type);
            this.data = { assign, submission, plugin, configs, edit, ...this.getOwnData() };

            return;
        }

        this.text = AddonModAssign.getSubmissionPluginText(plugin);
        this.files = AddonModAssign.getSubmissionPluginAttachments(plugin);
        this.notSupported = !delegate.isPluginSupported(plugin.type);
        this.pluginLoaded = true;
    }
}

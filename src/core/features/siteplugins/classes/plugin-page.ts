import { Directive } from '@angular/core';
import type { CanLeave } from '@core/guards/can-leave';

/** What a page holds of a plug-in. */
interface PluginScreen {
    callComponentFunction(name: string, params?: unknown[]): unknown;
}

/** Base of pages that a plug-in fills: its script hears of what happens to the page, and can refuse to let the user leave. */
@Directive()
export abstract class CoreSitePluginsPage implements CanLeave {
    abstract content?: PluginScreen;

    ionViewWillEnter(): void {
        this.tell('ionViewWillEnter');
    }

    ionViewDidEnter(): void {
        this.tell('ionViewDidEnter');
    }

    ionViewWillLeave(): void {
        this.tell('ionViewWillLeave');
    }

    ionViewDidLeave(): void {
        this.tell('ionViewDidLeave');
    }

    ionViewWillUnload(): void {
        this.tell('ionViewWillUnload');
    }

    async canLeave(): Promise<boolean> {
        return !!((await this.content?.callComponentFunction('canLeave')) ?? true);
    }

    private tell(event: string): void {
        this.content?.callComponentFunction(event);
    }
}

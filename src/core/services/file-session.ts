import { Injectable } from '@angular/core';
import { makeSingleton } from '@core/singletons/singletons';
import type { FileItem } from './file-helper';
import { CoreSites } from './sites';

/** Holds the files chosen in a form, in their order, until the form's feature has taken care of them. */
@Injectable({ providedIn: 'root' })
export class CoreFileSessionProvider {
    private readonly files = new Map<string, FileItem[]>();

    getFiles(component: string, id: string | number, siteId?: string): FileItem[] {
        return this.files.get(this.getKey(component, id, siteId)) ?? [];
    }

    /** Whether a form has told its files, be it that there are none. */
    hasFiles(component: string, id: string | number, siteId?: string): boolean {
        return this.files.has(this.getKey(component, id, siteId));
    }

    setFiles(component: string, id: string | number, files: FileItem[], siteId?: string): void {
        this.files.set(this.getKey(component, id, siteId), files);
    }

    clearFiles(component: string, id: string | number, siteId?: string): void {
        this.files.delete(this.getKey(component, id, siteId));
    }

    private getKey(component: string, id: string | number, siteId = CoreSites.getCurrentSiteId()): string {
        return JSON.stringify([siteId, component, String(id)]);
    }
}

export const CoreFileSession = makeSingleton(CoreFileSessionProvider);

import { completeStored } from '@core/classes/outbox/form-changes';
import { TextDraft } from '@core/features/editor/classes/text-draft';
import { CoreSites } from '@core/services/sites';
import { CoreSync } from '@core/services/sync';
import { CoreTextUtils } from '@core/services/utils/text';
import { WORKSHOP_COMPONENT } from '../component';

/** What a form began with. */
export interface Beginning<Values> {
    values: Values;

    /** The state of the site that it was made of. */
    version: string;
}

/**
 * What somebody enters into a form. It is on the device within a second, and back in the form when the app was closed. As long
 * as the form is being changed, what waits of the same thing isn't sent.
 */
export class FormDraft<Values extends object> {
    values!: Values;

    private beginning?: Beginning<Values>;
    private isShown = true;
    private last = '';
    private readonly release: () => void;
    private readonly draft: TextDraft;
    private readonly siteId = CoreSites.getCurrentSiteId();

    /**
     * @param blockId Under which the outbox knows the thing.
     * @param hasOtherFiles Whether somebody has changed the form's files, which it keeps itself. Those that wait to be sent are
     * gone afterwards, and the form may hold some of them among its own.
     */
    constructor(cmId: number, blockId: string, hasOtherFiles = () => false) {
        const isBusy = (): boolean => !this.beginning || hasOtherFiles() || (this.isShown && this.hasChanged());

        this.draft = new TextDraft(['module', cmId, blockId, undefined], this.siteId);
        this.release = CoreSync.hold(WORKSHOP_COMPONENT, blockId, this.siteId, isBusy);
    }

    get version(): string {
        return this.beginning?.version ?? '';
    }

    get original(): Values {
        return this.beginning!.values;
    }

    /** Whoever goes to another tab of the menu counts on it that what they have saved is handed in. */
    setShown(isShown: boolean): void {
        this.isShown = isShown;
        if (!isShown) {
            CoreSync.released.next();
        }
    }

    /** Fills the form, unless somebody has changed it. Resolves with whether it did. */
    async load(values: Values, version: string): Promise<boolean> {
        await this.draft.load();
        if (this.hasChanged()) {
            if (!isSame(this.values, values)) {
                if (isSame(this.original, values) && version !== this.version) {
                    // What it was made of has been sent meanwhile.
                    this.beginning = { values, version };
                    this.last = '';
                }

                return false;
            }
            this.drop();
        }

        let stored = CoreTextUtils.parseJSON<(Beginning<Values> & { current: Values }) | null>(this.draft.text, null);
        if (stored) {
            stored.values = completeStored(stored.values, values);
            stored.current = completeStored(stored.current, values);
        }
        if (stored && isSame(stored.current, values)) {
            // It has been handed over.
            this.drop();
            stored = null;
        }

        // What has changed on the site since is found when the form is sent.
        this.beginning = stored ? { values: stored.values, version: stored.version } : { values, version };
        this.values = structuredClone(stored?.current ?? values);
        this.last = JSON.stringify(this.values);

        return true;
    }

    /** @param differ Compares the values in place of the default comparison, unless it returns nothing. */
    hasChanged(differ?: (original: Values, current: Values) => boolean | undefined): boolean {
        const { beginning, values } = this;

        return !!beginning && (differ?.(beginning.values, values) ?? !isSame(values, beginning.values));
    }

    /** Keeps what is new. Cheap enough for each redraw. */
    check(): void {
        const current = this.beginning ? JSON.stringify(this.values) : '';

        if (current !== this.last) {
            this.last = current;
            if (this.hasChanged()) {
                this.draft.change(JSON.stringify({ ...this.beginning, current: this.values }));
            } else {
                this.draft.replace('');
            }
        }
    }

    /** The user leaves the form as it is. It goes on should they come back to it after all. */
    giveUp(): void {
        this.draft.replace('');
    }

    /** The form was handed over. */
    drop(): void {
        this.beginning = undefined;
        this.last = '';
        this.draft.replace('');
    }

    /** The form is closed. */
    close(): void {
        this.draft.save();
        this.release();
    }
}

const isSame = (one: object, other: object): boolean => JSON.stringify(one) === JSON.stringify(other);

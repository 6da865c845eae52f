/*
 * Lets site plug-ins take part in assignments, once for feedback and once for submissions. Both
 * handlers load their component when it is asked for and take their name from the plug-in's texts,
 * and leave the rest to the default handlers. The feedback handler also holds drafts: saveDraft
 * stores the fields, hasDataChanged reports that they exist, prepareFeedbackData copies them into
 * what is sent, and discardDraft removes them.
 */
import type { Type } from '@angular/core';
import type { AssignFeedbackDraft } from '@addons/mod/assign/services/feedback-delegate';
import { AddonModAssignDefaultFeedbackHandler } from '@addons/mod/assign/services/handlers/default-feedback';
import { AddonModAssignDefaultSubmissionHandler } from '@addons/mod/assign/services/handlers/default-submission';
import type {
    AssignInputData,
    AssignPluginData,
    AssignPluginRecord,
    AssignRecord,
    AssignSubmissionRecord,
} from '@addons/mod/assign/services/types';
import { Translate } from '@core/singletons/translate';

/** Keeps the named fields of the plug-in's template as a draft, and sends them with the grade. */
export class CoreSitePluginsAssignFeedbackHandler extends AddonModAssignDefaultFeedbackHandler {
    /**
     * Held in memory by this handler alone, with one draft for each assignment and user.
     */
    private readonly drafts = new Map<string, AssignFeedbackDraft>();

    /**
     * The fields get their values after super() has returned, so the default handler's constructor
     * can't read them yet.
     */
    constructor(
        public override name: string,
        public override type: string,
        protected readonly prefix: string,
    ) {
        super();
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../../components/init/assign-plugin')).CoreSitePluginsAssignFeedbackComponent;
    }

    override getPluginName(plugin: AssignPluginRecord): string {
        return getName(this.prefix, plugin);
    }

    override hasDataChanged(
        assign: AssignRecord,
        _submission: AssignSubmissionRecord,
        _plugin: AssignPluginRecord,
        _inputData: AssignInputData,
        userId: number,
    ): boolean | Promise<boolean> {
        // A stored draft is itself the change; its values aren't compared with the submission or
        // the input.
        return this.hasDraftData(assign.id, userId);
    }

    override prepareFeedbackData(
        assignId: number,
        userId: number,
        _plugin: AssignPluginRecord,
        pluginData: AssignPluginData,
    ): void | Promise<void> {
        // Each field goes in under its own name and replaces a value already there. true becomes 1
        // and false becomes 0, other values stay as they are, and without a draft nothing is
        // added.
        for (const [name, value] of Object.entries(this.getDraft(assignId, userId) ?? {})) {
            // As browsers send check boxes of the site's own form.
            pluginData[name] = typeof value === 'boolean' ? Number(value) : value;
        }
    }

    override hasDraftData(assignId: number, userId: number): boolean | Promise<boolean> {
        return this.drafts.has(getDraftKey(assignId, userId));
    }

    override getDraft(assignId: number, userId: number): AssignFeedbackDraft | undefined {
        // This is the stored object and not a copy, so changes to it change the draft.
        return this.drafts.get(getDraftKey(assignId, userId));
    }

    override saveDraft(assignId: number, userId: number, draft: AssignFeedbackDraft): void | Promise<void> {
        // Replaces the whole draft; fields missing from the new one are not carried over.
        this.drafts.set(getDraftKey(assignId, userId), draft);
    }

    override discardDraft(assignId: number, userId: number): void | Promise<void> {
        this.drafts.delete(getDraftKey(assignId, userId));
    }
}

/**
 * Has no drafts or data handling of its own: all but the component and the name comes from the
 * default submission handler.
 */
export class CoreSitePluginsAssignSubmissionHandler extends AddonModAssignDefaultSubmissionHandler {
    constructor(
        public override name: string,
        public override type: string,
        protected readonly prefix: string,
    ) {
        super();
    }

    override async getComponent(): Promise<Type<unknown>> {
        return (await import('../../components/init/assign-plugin')).CoreSitePluginsAssignSubmissionComponent;
    }

    override getPluginName(plugin: AssignPluginRecord): string {
        return getName(this.prefix, plugin);
    }
}

/** Plug-ins belong to the current site only. */
function getDraftKey(assignId: number, userId: number): string {
    // The separator keeps pairs apart: 1 and 23 give "1#23", 12 and 3 give "12#3", where plain
    // joining would give "123" for both.
    return `${assignId}#${userId}`;
}

/** The plug-in's own text, or what the site calls it. */
function getName(prefix: string, plugin: AssignPluginRecord): string {
    // Nothing is put between the two parts, so the prefix has to end with its own separator.
    const key = `${prefix}pluginname`;
    const name = Translate.instant(key);

    // A key without a translation comes back unchanged, which is how a missing text is recognised.
    return name === key ? plugin.name : name;
}

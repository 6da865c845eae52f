/*
 * Checks that a plug-in handler that throws does not spoil the display of a submission, while its
 * failure to prepare data for saving still reaches the caller. One handler whose functions nearly
 * all throw is registered, and the delegate is then asked through its public methods.
 */
import { useAccounts } from '../../../../testing/unit/account';
import { AddonModAssignSubmissionDelegate } from './submission-delegate';
import type { AssignPluginRecord, AssignRecord, AssignSubmissionRecord } from './types';

describe('A plug-in of the site whose functions fail', () => {
    const { signIn } = useAccounts();
    // Throws at once instead of returning a rejected promise, so the delegate has to guard the
    // call itself, not just await its result.
    const fail = (): never => {
        throw new Error('A mistake in its script');
    };
    // Empty records are enough, since `fail` throws without reading its arguments.
    const assign = {} as AssignRecord;
    const submission = {} as AssignSubmissionRecord;
    const plugin: AssignPluginRecord = {
        ...{ type: 'voice', name: 'Voice message' },
        editorfields: [{ name: 'voice', description: '', text: 'Hello', format: 1 }],
    };

    it('shows what was handed in, and leaves the rest of the submission alone', async () => {
        await signIn();
        AddonModAssignSubmissionDelegate.registerHandler({
            ...{ name: 'voice', type: 'voice', isEnabled: () => true },
            ...{ getPluginName: fail, getComponent: fail, isEmpty: fail, clearTmpData: fail },
            ...{ isSupportedForEdit: fail, canEditOffline: fail, prepareSubmissionData: fail },
        });
        await AddonModAssignSubmissionDelegate.updateHandlers();

        expect(AddonModAssignSubmissionDelegate.getPluginName(plugin)).toBe('Voice message');
        expect(await AddonModAssignSubmissionDelegate.getComponentForPlugin(plugin)).toBeUndefined();
        // Not empty is the careful answer: the content still counts as there.
        expect(AddonModAssignSubmissionDelegate.isPluginEmpty(assign, plugin)).toBe(false);
        expect(await AddonModAssignSubmissionDelegate.isPluginSupportedForEdit('voice')).toBe(false);
        expect(await AddonModAssignSubmissionDelegate.canPluginEditOffline(assign, submission, plugin)).toBe(false);
        // Wrapped in a function because this method is synchronous: a throw would otherwise end
        // the test before `expect` could see it.
        expect(() => AddonModAssignSubmissionDelegate.clearTmpData(assign, submission, plugin, {})).not.toThrow();

        // What somebody has written mustn't count as sent.
        await expect(
            AddonModAssignSubmissionDelegate.preparePluginSubmissionData(assign, submission, plugin, {}, {}),
        ).rejects.toThrow('mistake');
    });
});

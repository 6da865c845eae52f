/*
 * Checks that a block which leads into a feature disappears when the site switches that feature
 * off. Each case signs in to a test server with one disabled feature, updates the handlers and
 * collects the block names that the delegate no longer supports.
 */
import { AddonBlockCalendarMonthModule } from '@addons/block/calendarmonth/calendarmonth.feature';
import { AddonBlockCommentsModule } from '@addons/block/comments/comments.feature';
import { AddonBlockCompletionStatusModule } from '@addons/block/completionstatus/completionstatus.feature';
import { AddonBlockCourseListModule } from '@addons/block/courselist/courselist.feature';
import { AddonBlockPrivateFilesModule } from '@addons/block/privatefiles/privatefiles.feature';
import { LOAD_FEATURES } from '@core/utils/feature';
import { useAccounts } from '../../../testing/unit/account';
import { CoreBlockDelegate } from './services/block-delegate';

describe('a block that leads into a feature', () => {
    const blocks = [
        AddonBlockCalendarMonthModule,
        AddonBlockCommentsModule,
        AddonBlockCompletionStatusModule,
        AddonBlockCourseListModule,
        AddonBlockPrivateFilesModule,
    ];
    // Only these five modules are loaded as features, so their handlers are what the cases judge.
    const { server, signIn } = useAccounts([{ provide: LOAD_FEATURES, useValue: async () => blocks }]);
    const names = ['calendar_month', 'comments', 'completionstatus', 'course_list', 'private_files'];

    test.each([
        { feature: '', missing: [] },
        { feature: 'CoreMainMenuDelegate_AddonCalendar', missing: ['calendar_month'] },
        { feature: 'NoDelegate_CoreComments', missing: ['comments'] },
        { feature: 'CoreCourseOptionsDelegate_AddonCourseCompletion', missing: ['completionstatus'] },
        { feature: 'AddonPrivateFilesPrivateFiles', missing: ['private_files'] },
    ])('With "$feature" off, $missing is left out', async ({ feature, missing }) => {
        // Has to be set before the sign-in and the update, because the handlers are judged by the
        // settings of the current site.
        server.settings = { tool_mobile_disabledfeatures: feature };
        await signIn();
        await CoreBlockDelegate.updateHandlers();

        // With "NoDelegate_CoreComments" off, the other four names are supported and filtered out,
        // which leaves "comments".
        expect(names.filter(name => !CoreBlockDelegate.isBlockSupported(name))).toEqual(missing);
    });
});

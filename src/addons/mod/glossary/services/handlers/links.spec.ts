/*
 * Registers the general glossary index handler beside the entry handler and checks that the entry
 * handler gets the link. In each case the entry and module lookups are stubbed, a link goes
 * through the content links helper, and the path handed to the navigator is compared. The sign-in
 * comes first, since the links are built from the address of the test server.
 */
import { CoreContentLinksModuleIndexHandler } from '@core/features/contentlinks/classes/module-index-handler';
import { CoreContentLinksDelegate } from '@core/features/contentlinks/services/contentlinks-delegate';
import { CoreContentLinksHelper } from '@core/features/contentlinks/services/contentlinks-helper';
import { CoreCourse } from '@core/features/course/services/course';
import { CoreNavigator } from '@core/services/navigator';
import { useAccounts } from '../../../../../testing/unit/account';
import { AddonModGlossary } from '../glossary';
import { AddonModGlossaryEntryLinkHandler } from './links';

const { server, signIn } = useAccounts();

beforeAll(async () => {
    await signIn();
    CoreContentLinksDelegate.registerHandler(
        new CoreContentLinksModuleIndexHandler('AddonModGlossary', 'glossary', 'g'),
    );
    CoreContentLinksDelegate.registerHandler(AddonModGlossaryEntryLinkHandler);
});

test.each(['view.php?id=5&mode=entry&hook=7', 'view.php?g=3&mode=entry&hook=7', 'showentry.php?eid=7'])(
    'The link "%s" leads to the entry, not to its glossary',
    async link => {
        // Entry 7 gives glossary 3, which gives course 2 and module 5, hence the path
        // mod_glossary/2/5/entry/7.
        vi.spyOn(AddonModGlossary.instance, 'getEntry').mockResolvedValue({ entry: { glossaryid: 3 } } as never);
        vi.spyOn(CoreCourse.instance, 'getModuleBasicInfoByInstance').mockResolvedValue({ course: 2, id: 5 } as never);
        const navigate = vi.spyOn(CoreNavigator.instance, 'navigateToSitePath').mockResolvedValue(true);

        await CoreContentLinksHelper.handleLink(`${server.url}/mod/glossary/${link}`);
        // Polls, so the check holds even if the navigation comes after handleLink has resolved.
        await vi.waitFor(() => expect(navigate.mock.lastCall?.[0]).toBe('mod_glossary/2/5/entry/7'));
    },
);

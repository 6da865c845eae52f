/*
 * Takes the handler through its states: a site that can't tell about meetings, first without and
 * then with a registered plug-in, and at last a site that can. The handler keeps what isEnabled
 * found, so each change of the set-up is followed by a call of isEnabled before the name, title or
 * page is looked at.
 */
import { pluginActivityTypes } from '@core/features/siteplugins/loading';
import type { ActivityTypeHandler } from '@core/features/course/services/module-delegate';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { useApp } from '../../../../../testing/unit/app';
import { AddonModBBB } from '../bigbluebuttonbn';
import { AddonModBBBModuleHandler } from './module';

describe('AddonModBBBModuleHandler', () => {
    useApp();

    test("leaves meetings to the site's own plug-in where the site has them no other way", async () => {
        const isOnSite = vi.spyOn(AddonModBBB.instance, 'isPluginEnabled').mockResolvedValue(false);
        const module = { id: 5, name: 'Tutorial', modname: 'bigbluebuttonbn' } as CourseModuleRecord;
        const getTitle = async () => (await AddonModBBBModuleHandler.getData(module, 2)).title;

        expect(await AddonModBBBModuleHandler.isEnabled()).toBe(false);

        const openActivityPage = vi.fn(async () => undefined);
        const plugin: Partial<ActivityTypeHandler> = {
            name: 'sitePlugin_meet',
            getData: () => ({ title: 'Meet' }),
            openActivityPage,
        };
        // The map is shared beyond this test, hence the clearing at the end.
        pluginActivityTypes.set('bigbluebuttonbn', plugin as ActivityTypeHandler);
        expect(await AddonModBBBModuleHandler.isEnabled()).toBe(true);
        expect([AddonModBBBModuleHandler.name, await getTitle()]).toEqual(['sitePlugin_meet', 'Meet']);
        // Of the buttons that lead from one activity to the next.
        await AddonModBBBModuleHandler.openActivityPage(module, 2, { replace: true });
        expect(openActivityPage).toHaveBeenCalledWith(module, 2, { replace: true });

        // The plug-in is still registered at this point, which shows that the site's own support
        // wins over it.
        isOnSite.mockResolvedValue(true);
        expect(await AddonModBBBModuleHandler.isEnabled()).toBe(true);
        expect([AddonModBBBModuleHandler.name, await getTitle()]).toEqual(['AddonModBBB', 'Tutorial']);
        pluginActivityTypes.clear();
    });
});

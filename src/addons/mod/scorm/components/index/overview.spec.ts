/*
 * Checks that a package past its closing time still offers its doors while online, and offline
 * keeps them just for users who may view reports. Each case reads the same package twice, first
 * connected and then not, and compares the door texts.
 */
import { CORE_SITE_SCHEMAS } from '@core/services/sites/schemas';
import { useAccounts } from '../../../../../testing/unit/account';
import { offline } from '../../../../../testing/unit/offline';
import { SITE_SCHEMA } from '../../services/database/offline';
import type { ScormRecord } from '../../services/types';
import { readOverview } from './overview';

describe('A learning package on the device', () => {
    const { server, signIn } = useAccounts([{ provide: CORE_SITE_SCHEMAS, useValue: [SITE_SCHEMA], multi: true }]);

    test.each([
        { user: 'a learner', canviewreport: false, doors: [] },
        { user: 'a teacher', canviewreport: true, doors: ['startattempt', 'preview'] },
    ])('has closed while there is no connection: $user finds $doors', async ({ canviewreport, doors }) => {
        server.functions = {
            mod_scorm_get_scorm_access_information: () => ({ canviewreport }),
            mod_scorm_get_scorm_attempt_count: () => ({ attemptscount: 0 }),
            mod_scorm_get_scorm_scoes: () => ({ scoes: [] }),
            mod_scorm_get_scorm_user_data: () => ({ data: [] }),
        };
        const siteId = (await signIn()).getId();
        // Without `hidebrowse`, `findDoors` adds the preview; with no attempt made, it starts from
        // `startattempt`.
        const scorm = { id: 7, course: 3, coursemodule: 50, timeclose: 1000 } as ScormRecord;
        const read = async () => (await readOverview(scorm, siteId)).doors.map(({ text }) => text);

        expect(await read()).toEqual(['addon.mod_scorm.startattempt', 'addon.mod_scorm.preview']);
        // The teacher's doors depend on `canviewreport` still being known offline: `readOverview`
        // turns a failed access request into an empty object, which counts as a learner.
        expect(await offline(read)).toEqual(doors.map(name => `addon.mod_scorm.${name}`));
    });
});

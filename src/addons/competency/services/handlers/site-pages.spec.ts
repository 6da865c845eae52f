/*
 * Checks the translation of site addresses into app paths, with parameters extracted the same way
 * as for a clicked notification. Rows with an undefined path have ids that are missing or not
 * numeric.
 */
import { CoreUrlUtils } from '@core/services/utils/url';
import { useApp } from '../../../../testing/unit/app';
import { getPathOfPage } from './site-pages';

describe('Pages of the site about competencies', () => {
    useApp();

    it.each([
        ['plans.php?userid=8', 'competency-of/8', undefined],
        ['plans.php', 'competency', undefined],
        ['plan.php?id=4', 'competency/4', undefined],
        ['plan.php?id=x', undefined, undefined],
        ['user_competency.php?id=7', 'competency/7/summary', undefined],
        ['user_competency_in_plan.php?planid=4&userid=8&competencyid=7', 'competency/4/competencies/7', undefined],
        [
            'user_competency_in_course.php?courseid=5&competencyid=7&userid=8',
            'course/5/competency/competencies/7',
            { userId: 8 },
        ],
        ['user_competency_in_course.php?courseid=5', undefined, undefined],
    ])('open in the app: %s', (page, path, params) => {
        const url = `https://campus.example/admin/tool/lp/${page}`;
        const found = getPathOfPage(url, CoreUrlUtils.extractUrlParams(url));

        // Optional chaining turns a missing result into two undefined values, so one comparison
        // covers found and unfound pages.
        expect([found?.path, found?.params]).toEqual([path, params]);
    });
});

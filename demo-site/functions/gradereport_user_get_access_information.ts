/*
 * Tells what the user may see of the grades in a course: their own follow the course's showgrades,
 * those of everyone depend on being a teacher there.
 */
import { getCourseFor, isTeacher } from '../kit/access';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { courseid: int() },
    answer: {
        canviewusergradereport: bool(),
        canviewmygrades: bool(),
        canviewallgrades: bool(),
        warnings: warnings(),
    },
    run({ courseid }, { site, user }) {
        const { showgrades } = getCourseFor(site, user, courseid);

        // Whoever gets past the course lookup may view the report, so only the other two flags
        // vary.
        return {
            canviewusergradereport: true,
            canviewmygrades: showgrades,
            canviewallgrades: isTeacher(site, user, courseid),
            warnings: [],
        };
    },
});

/*
 * Enrols the calling user in a course that offers self-enrolment, after checking the enrolment key
 * if the course has one. Both refusals are answers with a status of false and one warning, whose
 * code tells them apart.
 */
import { courses } from '../content/courses';
import { enrol } from '../kit/enrolment';
import { defineFunction } from '../kit/function';
import { bool, int, text, warnings, type Warning } from '../kit/types';

/** Codes of the reasons for staying outside. */
const CANNOT_ENROL = '1';
const WRONG_KEY = '4';

export default defineFunction({
    parameters: { courseid: int(), password: text().default(''), instanceid: int().default(0) },
    answer: { status: bool(), warnings: warnings() },
    run({ courseid, password, instanceid }, { site, user }) {
        const { selfEnrolment } = site.rows(courses).get(courseid);
        // The itemid echoes the instanceid that was sent, which is 0 when the caller left it out.
        const refuse = (warningcode: string, message: string): { status: boolean; warnings: Warning[] } => ({
            status: false,
            warnings: [{ item: 'instance', itemid: instanceid, warningcode, message }],
        });

        if (!selfEnrolment) {
            return refuse(CANNOT_ENROL, 'Enrolment is disabled or inactive');
        }
        // A course without a key skips this check, whatever password was sent.
        if (selfEnrolment.key && selfEnrolment.key !== password) {
            return refuse(WRONG_KEY, 'Incorrect enrolment key, please try again');
        }
        // Has to stay below both checks, as nothing here undoes an enrolment.
        enrol(site, user.id, courseid);

        return { status: true, warnings: [] };
    },
});

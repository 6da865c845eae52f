import { isTeacher } from '../kit/access';
import { now } from '../kit/clock';
import { getFeedbackFor, getFinished } from '../kit/feedback';
import { defineFunction } from '../kit/function';
import { bool, int, warnings } from '../kit/types';

export default defineFunction({
    parameters: { feedbackid: int(), courseid: int().optional() },
    answer: {
        canviewanalysis: bool(),
        cancomplete: bool(),
        cansubmit: bool(),
        candeletesubmissions: bool(),
        canviewreports: bool(),
        canedititems: bool(),
        isempty: bool(),
        isopen: bool(),
        isalreadysubmitted: bool(),
        isanonymous: bool(),
        warnings: warnings(),
    },
    run({ feedbackid }, call) {
        const { site, user } = call;
        const feedback = getFeedbackFor(call, feedbackid);
        const teaches = isTeacher(site, user, feedback.course);
        const hasAnswered = !!getFinished(site, feedback, user);
        const { timeopen = 0, timeclose = 0 } = feedback;

        return {
            canviewanalysis: teaches || (!!feedback.publishstats && hasAnswered),
            cancomplete: !teaches,
            cansubmit: !teaches && (!!feedback.multiple || !hasAnswered),
            candeletesubmissions: teaches,
            canviewreports: teaches,
            canedititems: teaches,
            isempty: !feedback.items.length,
            isopen: timeopen <= now() && (!timeclose || timeclose >= now()),
            isalreadysubmitted: hasAnswered,
            isanonymous: !!feedback.anonymous,
            warnings: [],
        };
    },
});

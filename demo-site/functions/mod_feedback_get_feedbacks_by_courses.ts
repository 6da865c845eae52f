import { feedbacks } from '../content/activities/feedback';
import { defineInstancesFunction } from '../kit/instances-function';
import { bool, file, int, list, text } from '../kit/types';

export default defineInstancesFunction(
    feedbacks,
    'feedbacks',
    {
        anonymous: int(),
        email_notification: bool(),
        multiple_submit: bool(),
        autonumbering: bool(),
        site_after_submit: text(),
        page_after_submit: text(),
        page_after_submitformat: int(),
        pageaftersubmitfiles: list(file).optional(),
        publish_stats: bool(),
        timeopen: int(),
        timeclose: int(),
        timemodified: int(),
        completionsubmit: bool(),
    },
    (feedback, call) => ({
        anonymous: feedback.anonymous ? 1 : 2,
        email_notification: false,
        multiple_submit: !!feedback.multiple,
        autonumbering: true,
        site_after_submit: feedback.siteaftersubmit ?? '',
        page_after_submit: call.html(feedback.pageaftersubmit ?? ''),
        page_after_submitformat: 1,
        pageaftersubmitfiles: [],
        publish_stats: !!feedback.publishstats,
        timeopen: feedback.timeopen ?? 0,
        timeclose: feedback.timeclose ?? 0,
        timemodified: feedback.timemodified ?? 0,
        completionsubmit: true,
    }),
);

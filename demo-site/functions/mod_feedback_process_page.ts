/*
 * Takes the answers of one feedback page, stores them and says where to go next. New answers are
 * merged over the stored ones, checked when going forward, and used to find the next page. Until
 * the end they live in one unfinished response per user; the last step replaces it with a finished
 * one.
 */
import { feedbackResponses } from '../content/activities/feedback';
import { now } from '../kit/clock';
import {
    findPage,
    getFeedbackFor,
    getFinished,
    getShownItems,
    getUnfinished,
    readValues,
    requireOpen,
    requirePerson,
    requireValid,
} from '../kit/feedback';
import { defineFunction } from '../kit/function';
import { bool, int, list, text, warnings } from '../kit/types';

export default defineFunction({
    parameters: {
        feedbackid: int(),
        page: int(),
        responses: list({ name: text(), value: text() }).default([]),
        goprevious: bool().default(false),
        courseid: int().optional(),
    },
    answer: {
        jumpto: int(),
        completed: bool(),
        completionpagecontents: text(),
        siteaftersubmit: text(),
        warnings: warnings(),
    },
    run({ feedbackid, page, responses, goprevious }, call) {
        const { site, user } = call;
        const feedback = getFeedbackFor(call, feedbackid);
        requireOpen(call, feedback);

        // An unfinished response wins over a finished one, so answers from an earlier submission
        // only fill in when a new round begins.
        const before = getUnfinished(site, feedback, user) ?? getFinished(site, feedback, user);
        const values = { ...before?.values, ...readValues(feedback, responses) };
        // Going back skips both checks, so a half-filled page can be left backwards without losing
        // its answers.
        if (!goprevious) {
            const items = getShownItems(feedback, page, values);
            requirePerson(site, items, responses);
            requireValid(feedback, items, values);
        }

        const rows = site.rows(feedbackResponses);
        // The merged values are passed in, so the answers just given can affect which page comes
        // next.
        const next = findPage(feedback, page, goprevious ? -1 : 1, values);
        const isFinished = !goprevious && next === undefined;
        const response = { feedback: feedbackid, user: user.id, timemodified: now(), values };

        // The unfinished row goes away as the finished one is added; if it stayed, the next launch
        // would resume a response that is already submitted.
        if (isFinished) {
            rows.remove({ feedback: feedbackid, user: user.id, isFinished: false });
            rows.add({ ...response, isFinished, page });
        } else {
            rows.put(
                { feedback: feedbackid, user: user.id, isFinished: false },
                // Who went back goes on at the page that was left.
                { ...response, isFinished, page: goprevious ? page - 1 : page },
            );
        }

        // Where no page is found, the current one is returned: that happens on finishing, and on
        // going back with nothing before this page.
        return {
            jumpto: next ?? page,
            completed: isFinished,
            completionpagecontents: isFinished ? call.html(feedback.pageaftersubmit ?? '') : '',
            siteaftersubmit: isFinished ? (feedback.siteaftersubmit ?? '') : '',
            warnings: [],
        };
    },
});

/*
 * Turns a lesson and its pages into the answers of web service calls, next to the field
 * descriptions that give those answers their shape. A lesson is described in two steps: a small
 * part that is open to anybody, and the rest once the password or the role of teacher has been
 * checked. Pages take their ids and kinds from the helpers in pages.ts, so numbers given here
 * match those that jumps lead to.
 */
import { TYPE_QUESTION, TYPE_STRUCTURE } from '../../../src/core/site-protocol/lesson';
import type { Lesson, LessonPage } from '../../content/activities/lesson';
import { isTeacher } from '../access';
import { describeFile } from '../assign';
import { getModuleId } from '../activities';
import type { Call } from '../call';
import { contextId } from '../contexts';
import { bool, file, float, int, list, text } from '../types';
import { getPageId, isQuestion, PAGE_KINDS } from './pages';

/** What people see of a lesson who don't know its password. */
const basics = { introfiles: list(file).optional(), allowofflineattempts: bool().optional() };

/**
 * Optional throughout, because describeLesson leaves out everything but the basics when the
 * password is missing or wrong.
 */
export const lessonFields = {
    ...basics,
    practice: bool().optional(),
    modattempts: bool().optional(),
    usepassword: bool().optional(),
    grade: int().optional(),
    custom: bool().optional(),
    ongoing: bool().optional(),
    usemaxgrade: int().optional(),
    maxattempts: int().optional(),
    review: bool().optional(),
    feedback: bool().optional(),
    minquestions: int().optional(),
    timelimit: int().optional(),
    retake: bool().optional(),
    mediafiles: list(file).optional(),
    displayleft: bool().optional(),
    progressbar: bool().optional(),
    available: int().optional(),
    deadline: int().optional(),
};

export function describeLesson(lesson: Lesson, call: Call, password?: string) {
    const { site, user } = call;
    const basic = { introfiles: [], allowofflineattempts: !lesson.onlineonly };
    // A lesson without a password passes at once, and a teacher of the course needs none. The
    // comparison is exact, so a call that sends no password gets the basics only.
    if (lesson.password && password !== lesson.password && !isTeacher(site, user, lesson.course)) {
        return basic;
    }

    // Settings that the content leaves out become false or 0. Two are kept the other way round:
    // without "once" a retake is allowed, and without "onlineonly" offline attempts are.
    return {
        ...basic,
        practice: !!lesson.practice,
        modattempts: !!lesson.modattempts,
        usepassword: !!lesson.password,
        grade: lesson.grade ?? 0,
        custom: !!lesson.custom,
        ongoing: !!lesson.ongoing,
        usemaxgrade: 1,
        maxattempts: lesson.maxattempts ?? 0,
        review: !!lesson.review,
        feedback: !!lesson.feedback,
        minquestions: lesson.minquestions ?? 0,
        timelimit: lesson.timelimit ?? 0,
        retake: !lesson.once,
        mediafiles: site.files
            .where({ contextid: contextId('module', getModuleId('lesson', lesson.id)), filearea: 'mediafile' })
            .map(stored => describeFile(call, stored)),
        displayleft: !!lesson.displayleft,
        progressbar: !!lesson.progressbar,
        available: lesson.available ?? 0,
        deadline: lesson.deadline ?? 0,
    };
}

export const getLessonArea = ({ id }: Lesson): string =>
    `${contextId('module', getModuleId('lesson', id))}/mod_lesson/page_contents/0`;

export const pageRecord = {
    id: int(),
    lessonid: int(),
    prevpageid: int(),
    nextpageid: int(),
    qtype: int(),
    qoption: bool(),
    type: int(),
    typeid: int(),
    typestring: text(),
    title: text(),
    contents: text().optional(),
    contentsformat: int().optional(),
    displayinmenublock: bool(),
};

/**
 * The page must be the very object in lesson.pages, since its place is found by identity.
 */
export function describePage(call: Call, lesson: Lesson, page: LessonPage) {
    const id = getPageId(lesson, page);
    const place = lesson.pages.indexOf(page);
    const { name, qtype } = PAGE_KINDS[page.kind];

    // Neighbours are reckoned from the id, as ids run on without gaps within a lesson. In lesson 3
    // with three pages, the second has id 3002, with 3001 before and 3003 after it. 0 marks that
    // there is none, as before the first page and after the last.
    return {
        id,
        lessonid: lesson.id,
        prevpageid: place ? id - 1 : 0,
        nextpageid: place < lesson.pages.length - 1 ? id + 1 : 0,
        qtype,
        qoption: !!page.option,
        type: isQuestion(page) ? TYPE_QUESTION : TYPE_STRUCTURE,
        typeid: qtype,
        typestring: name,
        title: call.html(page.title),
        contents: call.html(page.contents ?? '', getLessonArea(lesson)),
        contentsformat: 1,
        displayinmenublock: page.kind === 'content',
    };
}

export const messages = () => list({ message: text(), type: text() });
export const score = () => float().nullable();

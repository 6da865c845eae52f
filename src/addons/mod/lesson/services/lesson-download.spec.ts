/*
 * Downloads a lesson from a simulated site to check when its password is asked for, when an
 * attempt is begun and when the lesson is offered for download at all. The simulated functions
 * close over variables that the tests change, which is how the site's answers change midway. The
 * steps within a test build on each other, as the stored password and the cached answers carry
 * over.
 */
import { CoreConstants } from '@core/constants';
import type { CourseModuleRecord } from '@core/features/course/services/types';
import { CoreFilepool } from '@core/services/filepool';
import { CoreDomUtils } from '@core/services/utils/dom';
import { LESSON_ACCESS_REASONS } from '@core/site-protocol/lesson';
import { COURSE_ID, useCourse } from '../../../../testing/unit/course';
import { LESSON_COMPONENT } from '../component';
import { AddonModLessonPrefetchHandler } from './handlers/prefetch';
import { AddonModLesson } from './lesson';

const PASSWORD = 'wading boots';
const LESSON = 5;

describe('Downloads of lessons with a password', () => {
    const { network, server, enter, setSections } = useCourse();
    const module = { id: 50, instance: LESSON, modname: 'lesson', name: 'River' } as CourseModuleRecord;
    const basics = { id: LESSON, course: COURSE_ID, coursemodule: module.id, intro: '', allowofflineattempts: true };
    let siteId: string;
    // What the site reports as the number of attempts; raised to make it look as if one had been
    // made.
    let finished = 0;
    // Counts the attempts that a download has launched on the site.
    let begun = 0;

    beforeAll(async () => {
        Object.assign(server.functions, {
            mod_lesson_get_lessons_by_courses: () => ({ lessons: [basics] }),
            mod_lesson_get_lesson_access_information: () => ({
                attemptscount: finished,
                preventaccessreasons: [{ reason: LESSON_ACCESS_REASONS.PASSWORD, message: 'Locked' }],
            }),
            // The right password yields a record with `ongoing` in it, any other the basics alone,
            // without an error from the site.
            mod_lesson_get_lesson: ({ password }: Record<string, string>) => ({
                lesson: password === PASSWORD ? { ...basics, ongoing: false } : basics,
            }),
            mod_lesson_launch_attempt: () => ({ messages: [], begun: ++begun }),
            mod_lesson_get_pages: () => ({ pages: [] }),
            mod_lesson_get_pages_possible_jumps: () => ({ jumps: [] }),
            mod_lesson_get_user_timers: () => ({ timers: [] }),
            mod_lesson_get_content_pages_viewed: () => ({ pages: [] }),
            mod_lesson_get_questions_attempts: () => ({ attempts: [] }),
        });
        siteId = await enter();
        await setSections({ id: 1, name: 'Week 1', summary: '', summaryformat: 1, modules: [module] });
    });

    /** Finds out the size and downloads, as a course does, or somebody who wants only this lesson. */
    const download = async (single: boolean): Promise<string> => {
        // The size comes first and may already ask for the password; the download after it has to
        // manage with what was stored then.
        await AddonModLessonPrefetchHandler.getDownloadSize(module, COURSE_ID, single);
        await AddonModLessonPrefetchHandler.prefetch(module, COURSE_ID, single);

        return CoreFilepool.getPackageStatus(siteId, LESSON_COMPONENT, module.id);
    };

    test('ask for it once, and never with a whole course, which isn’t held up and begins no second attempt', async () => {
        // Stands for one dialog in which somebody types a wrong password and then the right one.
        // Both go through the validator, yet the prompt counts as called once.
        const prompt = vi
            .spyOn(CoreDomUtils.instance, 'promptPassword')
            .mockImplementation(async ({ validator } = {}) => {
                expect(await validator!('sandals')).toMatchObject({ validated: false });

                return validator!(PASSWORD);
            });

        expect(await AddonModLessonPrefetchHandler.getDownloadSize(module, COURSE_ID)).toEqual({
            size: 0,
            total: true,
        });
        // While the password is unknown, the size of 0 lets the course go on, but downloading the
        // lesson itself fails with the site's reason.
        await expect(download(false)).rejects.toThrow('Locked');
        expect(prompt).not.toHaveBeenCalled();

        expect(await download(true)).toBe(CoreConstants.DOWNLOADED);
        // The password is stored by now, so a download that may not ask works as well.
        expect(await download(false)).toBe(CoreConstants.DOWNLOADED);
        expect(prompt).toHaveBeenCalledOnce();

        // Nobody types it again because the site can't say whether it still holds.
        network.answer = request =>
            request.body['wsfunction'] === 'mod_lesson_get_lesson' ? { status: 503 } : server.answer(request);
        // Just the request that checks the password fails here. The download has to fail with it
        // and must not open a second dialog.
        await expect(download(true)).rejects.toThrow();
        expect(prompt).toHaveBeenCalledOnce();
        network.answer = server.answer;

        // With one attempt reported and nobody to ask, `prefetchLesson` sees no wish for another.
        // The counter is set back first, as the downloads above have launched attempts.
        finished++;
        begun = 0;
        await download(false);
        expect(begun).toBe(0);

        // The teacher has changed it.
        await expect(AddonModLesson.getLessonWithPassword(LESSON, { password: 'old', siteId })).rejects.toThrow(
            'password is wrong',
        );
        // A password that the site turns down also removes the stored one, so it isn't tried
        // again.
        expect(await AddonModLesson.getStoredPassword(LESSON, siteId)).toBeUndefined();
    });

    test('are offered for a lesson that has just opened once its course is refreshed', async () => {
        // The simulated function reads this variable at each call, so assigning a new list changes
        // the site's next answer.
        let preventaccessreasons = [{ reason: LESSON_ACCESS_REASONS.NOT_YET_OPEN, message: 'Opens on Monday' }];
        server.functions['mod_lesson_get_lesson_access_information'] = () => ({ preventaccessreasons });
        await AddonModLesson.invalidateLesson(LESSON);
        expect(await AddonModLessonPrefetchHandler.isDownloadable(module, COURSE_ID)).toBe(false);

        preventaccessreasons = [];
        // The refusal is cached from the check above. If refreshing the module left the access
        // information alone, the lesson would still count as closed.
        await AddonModLessonPrefetchHandler.invalidateModule(module, COURSE_ID);
        expect(await AddonModLessonPrefetchHandler.isDownloadable(module, COURSE_ID)).toBe(true);
    });
});
